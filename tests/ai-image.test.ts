import { expect, it, vi } from 'vitest'
import { ai } from '../sandbox/state/ai'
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
  demoMember,
  pickFileOnce,
} from './app'

it('generates a picture from a prompt and an uploaded picture, and protects changes to the form', async () => {
  await openApp('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await tap('点击生成')
  await see('请输入描述后再生成')

  const prompt = () => document.querySelector('textarea')!.value
  await type('雨后的江南小镇', '橘猫看雨')
  await tap('AI润色消耗（活动免费中）')
  await vi.waitFor(() => expect(prompt()).toContain('橘猫看雨，柔和的自然光'))

  // Text that was changed during the request is not replaced without a confirmation.
  await tap('AI润色消耗（活动免费中）')
  await type('雨后的江南小镇', '橘猫看雨，在窗边')
  await tap('保留现有文字')
  expect(prompt()).toBe('橘猫看雨，在窗边')

  await goBack()
  await tap('继续填写')
  pickFileOnce('me.png')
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
  const releasePolishedText = delayRequest('橘猫看雨')
  await tap('AI润色消耗')
  await goBack()
  await tap('继续填写')
  releasePolishedText()
})

it.each([
  { query: 'isShow=1&model_id=13&key=zv_sy', hasRatio: false },
  { query: 'isShow=0&model_id=13&key=zv_sy', hasRatio: true },
  { query: '', hasRatio: true },
])(
  'requires an uploaded picture for a model that edits pictures, and lets the member choose its ratio: $hasRatio ("$query")',
  async ({ query, hasRatio }) => {
    await openApp(`/addon/ai_image/pages/picture/index?${query}`)
    await type('', '白色连衣裙')
    await tap('点击生成')
    await see('请上传图片后再生成')
    await (hasRatio ? see('图片比例') : waitUntilGone('图片比例'))
  },
)

it('refuses to send more pictures than the model accepts, which the app may learn after the uploads', async () => {
  const releaseModel = delayRequest('aiimagemodel/11')
  await openApp('/addon/ai_image/pages/picture/index?isShow=1&model_id=11&key=zv_zj')
  await type('', '蓝底')
  for (const uploadButton of ['0/3', '1/3']) {
    pickFileOnce('me.png')
    await tap(uploadButton)
  }
  await see('2/3')
  releaseModel()
  await waitUntilGone('2/3')
  await tap('点击生成')
  await see('此模型最多使用1张图片')
})

it('refunds the points of a picture that failed, and generates only one picture if the button is tapped twice', async () => {
  const member = demoMember()
  const price = 5
  // Without vouchers and free uses, the member pays with points.
  member.voucher = '0.00'
  ai.freeUses = {}
  const { point: pointsBefore } = member
  await openApp('/addon/ai_image/pages/create')
  await tap('文生图')
  await waitForPage('/addon/ai_image/pages/create?model_id=10')
  // The sandbox fails all pictures whose prompt contains "失败".
  await type('雨后的江南小镇', '失败的霓虹')
  await tap(`一键生成(消耗${price}积分)`)
  await see('失败原因：提示词未通过审核，积分已退回')
  expect(member.point).toBe(pointsBefore)
  await tap('关闭')
  await type('雨后的江南小镇', '霓虹')
  await goBack()
  await tap('继续填写')

  refuseOnce('aiimagecreate', '系统繁忙')
  await tap('一键生成')
  await see('系统繁忙')

  const releasePicture = delayRequest('aiimagecreate')
  const { length: picturesBefore } = ai.pictures
  const generateButton = await see('一键生成')
  await tap(generateButton)
  await tap(generateButton)
  await see('AI 生成中')
  releasePicture()
  await see('生成成功')
  expect(ai.pictures).toHaveLength(picturesBefore + 1)
  expect(member.point).toBe(pointsBefore - price)

  // The form is unchanged since it was sent, so it closes without a dialog.
  await tap('关闭')
  await goBack()
  await waitForPage('/addon/ai_image/pages/model')
})

it('lists pictures by status, refreshes one on demand, and deletes one unless the server refuses', async () => {
  const [allPictures, unfinishedPictures] = [0, 1]
  const tapTab = (index: number) => tap(document.querySelectorAll('[role=tab]')[index])
  const [unfinished] = ai.pictures
  await openApp('/addon/ai_image/pages/list')
  await see('刷新')
  await tapTab(unfinishedPictures)
  await waitUntilGone('查看')
  await see('刷新')

  // A finished picture leaves the list of unfinished ones.
  unfinished.due!.time = 0
  await tap('刷新')
  await see('生成完成')
  await see('还没数据')

  await tapTab(allPictures)
  await tap('查看')
  await see('查看图片')
  const { length: picturesBefore } = ai.pictures
  refuseOnce('aiimagecreate/', '作品使用中')
  await tap('删除')
  await tap('确定')
  await see('作品使用中')
  expect(ai.pictures).toHaveLength(picturesBefore)

  await tap('删除')
  await tap('确定')
  await see('删除成功')
  await waitUntilGone('查看图片')
  expect(ai.pictures).toHaveLength(picturesBefore - 1)
})
