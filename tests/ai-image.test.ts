import { expect, it, vi } from 'vitest'
import { ai } from '../sandbox/state/ai'
import { endpoints } from '@/config/endpoints'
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
  finishAiWork,
  navigateTo,
} from './app'

const pictureForm = '/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg'
const prompt = () => document.querySelector('textarea')!.value
/** Placeholder of the prompt field: the model's sample prompt. */
const promptField = '雨后的江南小镇'
/**
 * `type` searches for a part of the placeholder. An empty text matches every placeholder, so it
 * finds the prompt field of any model, even before the model has loaded.
 */
const anyPromptField = ''

it('requires a prompt for a picture', async () => {
  await openApp(pictureForm)
  await tap('点击生成')
  await see('请输入描述后再生成')
})

it('generates a picture from a prompt and an uploaded picture, and then lets the member leave without a question', async () => {
  await openApp('/addon/shop/pages/ai/home/index')
  await navigateTo(pictureForm)
  await type(promptField, '橘猫看雨')
  pickFileOnce('me.png')
  const uploadButton = '0/3'
  await tap(uploadButton)
  await see('1/3')
  await tap('点击生成')
  await see('生成成功')
  expect(ai.pictures[0]).toMatchObject({
    prompt: '橘猫看雨',
    image_urls: [expect.any(String)],
    model_id_name: '文生图',
  })

  const closeResult = () => tap('取消')
  await closeResult()
  await goBack()
  await waitForPage('/addon/shop/pages/ai/home/index')
})

it('replaces a prompt by its polished text', async () => {
  await openApp(pictureForm)
  await type(promptField, '橘猫看雨')
  await tap('AI润色消耗（活动免费中）')
  await vi.waitFor(() => expect(prompt()).toContain('橘猫看雨，柔和的自然光'))
})

it('asks before a polished prompt replaces the text that the member has typed in the meantime', async () => {
  await openApp(pictureForm)
  await type(promptField, '橘猫看雨')
  const releasePolishedText = delayRequest(endpoints.imagePolish)
  await tap('AI润色消耗（活动免费中）')
  await type(promptField, '橘猫看雨，在窗边')
  releasePolishedText()
  await tap('保留现有文字')
  expect(prompt()).toBe('橘猫看雨，在窗边')
})

it('asks before the member leaves a form with a prompt, even while the text is being polished', async () => {
  await openApp(pictureForm)
  await type(promptField, '橘猫看雨')
  await goBack()
  await tap('继续填写')

  delayRequest(endpoints.imagePolish)
  await tap('AI润色消耗')
  await goBack()
  await tap('继续填写')
})

const editingForm = '/addon/ai_image/pages/picture/index'
it.each([
  { form: 'for trying on clothes', query: '?isShow=0&model_id=13&key=zv_sy' },
  { form: 'of a link without a query', query: '' },
])('requires an uploaded picture in the form $form', async ({ query }) => {
  await openApp(editingForm + query)
  await type(anyPromptField, '白色连衣裙')
  await tap('点击生成')
  await see('请上传图片后再生成')
})

it('requires only the input that the model uses: a prompt for a wallpaper, a picture to restore a photo', async () => {
  await openApp(`${editingForm}?isShow=1&model_id=17&key=zv_bz`)
  await type('极光下的雪山', '雪山')
  await tap('点击生成')
  await see('生成成功')

  await openApp(`${editingForm}?isShow=1&model_id=12&key=zv_lzp`)
  pickFileOnce('old.png')
  await tap('0/1')
  await waitUntilGone('0/1')
  await tap('点击生成')
  await see('生成成功')
})

// `isShow=1` selects the layout that begins with the reference pictures.
it.each([
  { layout: 'that begins with the pictures', query: '?isShow=1', offersRatios: false },
  { layout: 'that begins with the prompt', query: '?isShow=0', offersRatios: true },
  { layout: 'of a link without a query', query: '', offersRatios: true },
])(
  'shows the aspect ratios unless the form begins with the pictures: layout $layout',
  async ({ query, offersRatios }) => {
    await openApp(editingForm + query)
    await see('点击生成')
    expect(document.body.textContent!.includes('图片比例')).toBe(offersRatios)
  },
)

it('rejects more pictures than the model accepts, even if its limit loads only after the uploads', async () => {
  const modelForOnePicture = 11
  const releaseLimit = delayRequest(`aiimagemodel/${modelForOnePicture}`)
  await openApp(
    `/addon/ai_image/pages/picture/index?isShow=1&model_id=${modelForOnePicture}&key=zv_zj`,
  )
  await type(anyPromptField, '蓝底')
  for (const uploadButton of ['0/3', '1/3']) {
    pickFileOnce('me.png')
    await tap(uploadButton)
  }
  await see('2/3')
  releaseLimit()
  await waitUntilGone('2/3')
  await tap('点击生成')
  await see('此模型最多使用1张图片')
})

const price = 5
/** Opens the form for pictures, for a member who has to pay with points. */
async function openFormWithoutVouchers() {
  demoMember().voucher = '0.00'
  ai.freeUses = {}
  await openApp('/addon/ai_image/pages/model')
  await navigateTo('/addon/ai_image/pages/create?model_id=10')
}

it('refunds the points of a picture that failed', async () => {
  const { point: pointsBefore } = demoMember()
  await openFormWithoutVouchers()
  // The sandbox fails all pictures whose prompt contains "失败".
  await type(promptField, '失败的霓虹')
  await tap(`一键生成(消耗${price}积分)`)
  await see('失败原因：提示词未通过审核，积分已退回')
  expect(demoMember().point).toBe(pointsBefore)
})

it('generates and charges only one picture if the button is tapped twice', async () => {
  const { point: pointsBefore } = demoMember()
  const { length: picturesBefore } = ai.pictures
  await openFormWithoutVouchers()
  await type(promptField, '霓虹')
  const releasePicture = delayRequest('aiimagecreate')
  const generateButton = await see(`一键生成(消耗${price}积分)`)
  await tap(generateButton)
  await tap(generateButton)
  await see('AI 生成中')
  releasePicture()
  await see('生成成功')
  expect(ai.pictures).toHaveLength(picturesBefore + 1)
  expect(demoMember().point).toBe(pointsBefore - price)
})

it('asks before the member leaves a new prompt, even after the server has refused it', async () => {
  await openFormWithoutVouchers()
  await type(promptField, '霓虹')
  await goBack()
  await tap('继续填写')

  refuseOnce('aiimagecreate', '系统繁忙')
  await tap('一键生成')
  await see('系统繁忙')
  await goBack()
  await tap('继续填写')
})

it('lets the member leave without a question once the picture of the prompt has been generated', async () => {
  await openFormWithoutVouchers()
  await type(promptField, '霓虹')
  await tap('一键生成')
  await see('生成成功')
  await tap('关闭')
  await goBack()
  await waitForPage('/addon/ai_image/pages/model')
})

it('opens the form for pictures with the selected model', async () => {
  await openApp('/addon/ai_image/pages/create')
  await tap('文生图')
  await waitForPage('/addon/ai_image/pages/create?model_id=10')
})

it('removes a picture from the list of unfinished pictures once a refresh shows that it is finished', async () => {
  const [unfinished] = ai.pictures
  await openApp('/addon/ai_image/pages/list')
  await see('刷新')
  const unfinishedTab = document.querySelectorAll('[role=tab]')[1]
  await tap(unfinishedTab)
  const buttonOfFinishedPictures = '查看'
  await waitUntilGone(buttonOfFinishedPictures)
  await see('刷新')

  finishAiWork(unfinished)
  await tap('刷新')
  await see('生成完成')
  const emptyList = '还没数据'
  await see(emptyList)
})

it('deletes a picture only if the server agrees', async () => {
  const { length: picturesBefore } = ai.pictures
  await openApp('/addon/ai_image/pages/list')
  await tap('查看')
  await see('查看图片')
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
