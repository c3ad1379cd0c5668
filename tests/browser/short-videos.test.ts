import { expect, it } from 'vitest'
import { openPhone, tap } from './phone'

it('plays the next video once it has been swiped into view, and seeks to the tapped position of the progress bar', async () => {
  const phone = await openPhone('/addon/sow_community/pages/index')
  await tap(phone, '精选')
  /** The videos that are playing, and whether they are muted. */
  const playing = () =>
    phone.evaluate(() =>
      [...document.querySelectorAll('video')]
        .filter(video => !video.paused)
        .map(({ src, muted, currentTime }) => ({ src, muted, currentTime })),
    )
  const patience = { timeout: 30000 }
  await expect.poll(playing, patience).toMatchObject([{ muted: false }])
  const [{ src }] = await playing()

  const devtools = await phone.context().newCDPSession(phone)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map(y => ({ x: 100, y })) })
  await touch('touchStart', 700)
  for (let y = 650; y > 150; y -= 50) await touch('touchMove', y)
  await touch('touchEnd')
  await expect
    .poll(playing, patience)
    .toMatchObject([{ muted: false, src: expect.not.stringContaining(src) }])

  await phone.getByRole('slider').tap({ position: { x: 300, y: 12 } })
  await expect.poll(async () => (await playing())[0]?.currentTime, patience).toBeGreaterThan(4.5)
  await phone.touchscreen.tap(180, 300)
  await expect.poll(playing, patience).toEqual([])
})
