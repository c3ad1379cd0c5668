import { expect, it } from 'vitest'
import { openPhone, tap } from './phone'

/** For conditions that a busy machine fulfils late. */
const patience = { timeout: 30000 }

it('plays the next video once it has been swiped into view, seeks to the tapped position of the progress bar, and pauses on a tap', async () => {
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
  await expect.poll(playingVideos, patience).toMatchObject([{ muted: false }])
  const [firstVideo] = await playingVideos()

  // Swipe up.
  const devtools = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: touchPoints.map(({ y }) => ({ x: 100, y })),
    })
  await touch('touchStart', { y: 700 })
  for (let y = 650; y > 150; y -= 50) await touch('touchMove', { y })
  await touch('touchEnd')
  await expect
    .poll(playingVideos, patience)
    .toMatchObject([{ muted: false, src: expect.not.stringContaining(firstVideo.src) }])

  const progressBar = phone.getByRole('slider')
  const { width } = (await progressBar.boundingBox())!
  await progressBar.tap({ position: { x: width * 0.8, y: 12 } })
  const progress = async () => (await playingVideos())[0]?.progress
  await expect.poll(progress, patience).toBeGreaterThan(0.75)

  const middleOfVideo = { x: 180, y: 300 }
  await phone.touchscreen.tap(middleOfVideo.x, middleOfVideo.y)
  await expect.poll(playingVideos, patience).toEqual([])
})
