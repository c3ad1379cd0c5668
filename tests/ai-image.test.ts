import { expect, it, vi } from 'vitest'
import { ai } from '../sandbox/state/ai'
import { accounts } from '../sandbox/state/members'
import {
  goBack,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  delayRequest,
} from './app'

const tab = (at: number) => document.querySelectorAll('[role=tab]')[at]
const pickPicture = () =>
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', {
      value: [new File(['picture'], 'me.png', { type: 'image/png' })],
    })
    this.onchange?.(new Event('change'))
  })

it('generates a picture from a prompt and an uploaded picture', async () => {
  await openApp('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await tap('点击生成')
  await see('请输入描述后再生成')
  await type('雨后的江南小镇', '橘猫看雨')
  await tap('AI润色消耗（活动免费中）')
  await vi.waitFor(() =>
    expect(document.querySelector('textarea')!.value).toContain('橘猫看雨，柔和的自然光'),
  )
  await tap('AI润色消耗（活动免费中）')
  await type('雨后的江南小镇', '橘猫看雨，在窗边')
  await tap('保留现有文字')
  expect(document.querySelector('textarea')!.value).toBe('橘猫看雨，在窗边')
  await goBack()
  await tap('继续填写')
  pickPicture()
  await tap('0/3')
  await see('1/3')
  await tap('点击生成')
  await see('生成成功')
  expect(ai.pictures[0]).toMatchObject({
    prompt: expect.stringContaining('橘猫看雨'),
    image_urls: [expect.any(String)],
    model_id_name: '文生图',
  })
  // After it was sent, the form can be left without a dialog. While its text is being polished
  // again, leaving must open the dialog.
  await tap('取消')
  const release = delayRequest('橘猫看雨')
  await tap('AI润色消耗')
  await goBack()
  await tap('继续填写')
  release()
})

it.each([
  ['isShow=1&model_id=13&key=zv_sy', false],
  ['isShow=0&model_id=13&key=zv_sy', true],
  ['', true],
])('requires an uploaded picture for a model that edits pictures: %s', async (query, hasRatio) => {
  await openApp(`/addon/ai_image/pages/picture/index?${query}`)
  await type('', '白色连衣裙')
  await tap('点击生成')
  await see('请上传图片后再生成')
  await (hasRatio ? see : waitUntilGone)('图片比例')
})

it('reports more pictures than the model accepts', async () => {
  const release = delayRequest('aiimagemodel/11')
  await openApp('/addon/ai_image/pages/picture/index?isShow=1&model_id=11&key=zv_zj')
  await type('', '蓝底')
  for (const count of ['0/3', '1/3']) {
    pickPicture()
    await tap(count)
  }
  await see('2/3')
  release()
  await waitUntilGone('2/3')
  await tap('点击生成')
  await see('此模型最多使用1张图片')
})

it('shows why a picture failed and refunds the points, and then generates only one new picture', async () => {
  const [member] = accounts.members
  member.voucher = '0.00'
  ai.freeUses = {}
  const { point } = member
  await openApp('/addon/ai_image/pages/create')
  await tap('文生图')
  await waitForPage('/addon/ai_image/pages/create?model_id=10')
  await type('雨后的江南小镇', '失败的霓虹')
  await tap('一键生成(消耗5积分)')
  await see('失败原因：提示词未通过审核，积分已退回')
  expect(member.point).toBe(point)
  await tap('关闭')
  await type('雨后的江南小镇', '霓虹')
  await goBack()
  await tap('继续填写')

  refuseOnce('aiimagecreate', '系统繁忙')
  await tap('一键生成')
  await see('系统繁忙')
  const release = delayRequest('aiimagecreate')
  const before = ai.pictures.length
  const button = await see('一键生成')
  await tap(button)
  await tap(button)
  await see('AI 生成中')
  release()
  await see('生成成功')
  expect(ai.pictures).toHaveLength(before + 1)
  expect(member.point).toBe(point - 5)

  await tap('关闭')
  await goBack()
  await waitForPage('/addon/ai_image/pages/model')
})

it('lists pictures by status, refreshes one on demand and deletes it', async () => {
  const [running] = ai.pictures
  await openApp('/addon/ai_image/pages/list')
  await see('刷新')
  await tap(tab(1))
  await waitUntilGone('查看')
  await see('刷新')
  running.due!.time = 0
  await tap('刷新')
  await see('生成完成')
  await see('还没数据')
  await tap(tab(0))
  await tap('查看')
  await see('查看图片')
  refuseOnce(`aiimagecreate/`, '作品使用中')
  const remove = async () => {
    await tap('删除')
    await tap('确定')
  }
  await remove()
  await see('作品使用中')
  const before = ai.pictures.length
  await remove()
  await see('删除成功')
  await waitUntilGone('查看图片')
  expect(ai.pictures).toHaveLength(before - 1)
})
