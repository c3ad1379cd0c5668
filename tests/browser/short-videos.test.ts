import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { openPhone, tap } from './phone'

/** Opens the short videos, and waits until only the first one plays, with sound. */
async function openVideos() {
  const phone = await openPhone('/addon/sow_community/pages/index')
  await tap(phone, '精选')
  const playingVideos = () =>
    phone.evaluate(() =>
      [...document.querySelectorAll('video')]
        .filter(video => !video.paused)
        .map(({ src, muted, currentTime, duration }) => ({
          src,
          muted,
          progress: currentTime / duration,
        })),
    )
  await expect.poll(playingVideos).toMatchObject([{ muted: false }])
  return { phone, playingVideos }
}
async function swipeUp(phone: Page) {
  const devtools = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: touchPoints.map(({ y }) => ({ x: 100, y })),
    })
  await touch('touchStart', { y: 700 })
  for (let y = 650; y > 150; y -= 50) await touch('touchMove', { y })
  await touch('touchEnd')
}

it('plays only the next video after a swipe', async () => {
  const { phone, playingVideos } = await openVideos()
  const [firstVideo] = await playingVideos()
  await swipeUp(phone)
  await expect
    .poll(playingVideos)
    .toMatchObject([{ muted: false, src: expect.not.stringContaining(firstVideo.src) }])
})

it('seeks to the tapped position of the progress bar', async () => {
  const { phone, playingVideos } = await openVideos()
  const progressBar = phone.getByRole('slider')
  const { width, height } = (await progressBar.boundingBox())!
  await progressBar.tap({ position: { x: width * 0.8, y: height / 2 } })
  const progress = async () => (await playingVideos())[0]?.progress
  await expect.poll(progress).toBeGreaterThan(0.75)
})

it('pauses a video on a tap', async () => {
  const { phone, playingVideos } = await openVideos()
  await phone.getByRole('button', { name: '暂停' }).first().tap()
  await expect.poll(playingVideos).toEqual([])
})
