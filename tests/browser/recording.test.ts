import { expect, it } from 'vitest'
import { openPhone, openSignedIn, see, tap } from './phone'

it('records speech as MP3 of 128000 bit/s at 44100 Hz, plays it and stores it', async () => {
  const phone = await openPhone()
  await phone.evaluate(() => localStorage.setItem('app:wapToken', '"demo-1001-test"'))
  await phone.goto(phone.url().replace(/wap\/.*/, 'wap/addon/cjszr/pages/clone/voice_submit'))
  await phone.getByLabel('开始录音').tap()
  await see(phone, '00:02')
  await phone.getByLabel('停止录音').tap()
  await phone.getByLabel('播放录音').tap()
  await phone.getByLabel('停止播放').waitFor()
  await phone.getByLabel('播放录音').waitFor()
  const stored = phone.waitForResponse('**/voice_upload')
  await tap(phone, '完成')
  await see(phone, '重新上传音频')
  const { url } = (await (await stored).json()).data
  const sound = await (await phone.request.get(new URL(`/${url}`, phone.url()).href)).body()
  expect([...sound.subarray(0, 2), sound[2] & 0xfc]).toEqual([0xff, 0xfb, 0x90])
  expect(sound.length / 16000).toBeGreaterThan(1.8)
})

it('turns the camera off when the code scanner is closed', async () => {
  const phone = await openSignedIn('/addon/shop/pages/member/index')
  await phone.getByLabel('扫一扫').tap()
  const video = phone.getByRole('dialog', { name: '扫一扫' }).locator('video')
  const readCamera = () => video.evaluateHandle((element: HTMLVideoElement) => element.srcObject)
  await expect.poll(async () => (await readCamera()).jsonValue()).not.toBeNull()
  const camera = await readCamera()
  const readStates = () =>
    camera.evaluate(stream => (stream as MediaStream).getTracks().map(track => track.readyState))
  expect(await readStates()).toEqual(['live'])
  await phone.getByLabel('关闭').tap()
  await expect.poll(readStates).toEqual(['ended'])
})
