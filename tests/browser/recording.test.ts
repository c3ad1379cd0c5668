import { expect, it } from 'vitest'
import { appUrl, openSignedIn, see, tap } from './phone'

it('records speech as MP3 of 128000 bit/s at 44100 Hz, plays it and stores it', async () => {
  const phone = await openSignedIn('/addon/cjszr/pages/clone/voice_submit')
  await phone.getByLabel('开始录音').tap()
  await see(phone, '00:02')
  await phone.getByLabel('停止录音').tap()

  // Play the recording to its end. The play button then appears again.
  await phone.getByLabel('播放录音').tap()
  await phone.getByLabel('停止播放').waitFor()
  await phone.getByLabel('播放录音').waitFor()

  const uploadResponse = phone.waitForResponse('**/voice_upload')
  await tap(phone, '完成')
  await see(phone, '重新上传音频')
  const { data } = await (await uploadResponse).json()
  const storedFile = await phone.request.get(`${new URL(appUrl).origin}/${data.url}`)
  const sound = await storedFile.body()

  // Header of the first MP3 frame. The third byte contains the bit rate and the sampling rate; its
  // last two bits do not matter.
  const header = [sound[0], sound[1], sound[2] & 0b11111100]
  expect(header).toEqual([0xff, 0xfb, 0x90])
  const bytesPerSecond = 128000 / 8
  const almostTwoSeconds = 1.8
  expect(sound.length / bytesPerSecond).toBeGreaterThan(almostTwoSeconds)
})

/** Opens the code scanner. `readCameraStates` returns `live` or `ended` for each used camera. */
async function openScanner() {
  const phone = await openSignedIn('/addon/shop/pages/member/index')
  await phone.getByLabel('扫一扫').tap()
  const video = phone.getByRole('dialog', { name: '扫一扫' }).locator('video')
  const readCamera = () => video.evaluateHandle((element: HTMLVideoElement) => element.srcObject)
  await expect.poll(async () => (await readCamera()).jsonValue()).not.toBeNull()
  const camera = await readCamera()
  const readCameraStates = () =>
    camera.evaluate(stream => (stream as MediaStream).getTracks().map(track => track.readyState))
  return { phone, readCameraStates }
}

it('keeps the code scanner open after an unreadable picture, and turns the camera off on closing', async () => {
  const { phone, readCameraStates } = await openScanner()
  expect(await readCameraStates()).toEqual(['live'])

  const [chooser] = await Promise.all([phone.waitForEvent('filechooser'), tap(phone, '从相册选择')])
  await chooser.setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: Buffer.from('no picture'),
  })
  await see(phone, '图片无法读取')
  expect(await readCameraStates()).toEqual(['live'])

  await phone.getByLabel('关闭').tap()
  await expect.poll(readCameraStates).toEqual(['ended'])
})
