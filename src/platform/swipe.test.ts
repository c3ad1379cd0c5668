import { SwipeItem } from 'vant/es'
import { expect, it, onTestFinished, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { runOnPage } from '../../tests/hook'
import Swipe from './swipe'

it('does not interrupt the slide to the first picture when the transition of the dots ends', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const renderPictures = () => [h(SwipeItem), h(SwipeItem)]
  runOnPage(
    () => ({}),
    () => h(Swipe, { autoplay: 1000 }, renderPictures),
  )
  const track = document.querySelector<HTMLElement>('.van-swipe__track')!
  const endTransition = (element: Element) => {
    element.dispatchEvent(new Event('transitionend', { bubbles: true }))
    return nextTick()
  }
  const isSliding = () => track.style.transitionDuration !== '0ms'
  const timeForWholeRound = 2100
  await vi.advanceTimersByTimeAsync(timeForWholeRound)
  const dot = document.querySelector('.van-swipe__indicator')!
  await endTransition(dot)
  expect(isSliding()).toBe(true)
  await endTransition(track)
  expect(isSliding()).toBe(false)
})
