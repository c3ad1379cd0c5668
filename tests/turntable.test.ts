import { expect, it, vi } from 'vitest'
import { wheel } from '../sandbox/turntable'
import { demoMember, loseResponseOnce, openApp, see, tap, type, waitForPage } from './app'

// Move the highlight to the drawn prize at once, instead of several times around the wheel.
vi.mock('@/addon/turntable/utils/game', async original => ({
  ...(await original<object>()),
  highlightSteps: (index: number) => [{ index, delay: 200 }],
}))
const game = '/addon/turntable/pages/game/index?game_id=2'
const costOfDraw = 10

it('requires a valid phone number in the delivery address for a won prize', async () => {
  await openApp(game)
  await tap('立即抽奖')
  await see('恭喜您抽中蓝牙耳机')
  await tap('继续抽奖')
  await tap('我的中奖记录')
  await tap('立即兑奖')
  await type('请输入收货人姓名', '岚小栖')
  await type('请填写详细地址', '文三路 1 号')
  const invalidNumber = '12800138000'
  await type('请输入手机号码', invalidNumber)
  await tap('保存')
  await see('请输入正确的手机号')

  await type('请输入手机号码', '13800138000')
  await tap('保存')
  await see('已对奖')
  expect(wheel.draws[0].address).toBe('岚小栖 13800138000 文三路 1 号')
})

/** Opens the game, whose first draw wins 20 points. */
async function openGameWithPoints() {
  const cellWith20Points = 1
  wheel.nextCell = cellWith20Points
  await openApp(game)
  await see(`我的积分：${demoMember().point}`)
}

it('allows the next draw only after the member has closed the result of the last one', async () => {
  const drawsBefore = wheel.draws.length
  await openGameWithPoints()
  await tap('立即抽奖')
  await see('剩余4次')
  await tap('立即抽奖')
  await see('恭喜您抽中20积分')
  expect(wheel.draws).toHaveLength(drawsBefore + 1)

  const closeResult = () => tap('继续抽奖')
  await closeResult()
  await tap('立即抽奖')
  await see('剩余3次')
  expect(wheel.draws).toHaveLength(drawsBefore + 2)
})

it('adds won points only after the result is closed', async () => {
  const pointsAfterDraw = demoMember().point - costOfDraw
  await openGameWithPoints()
  await tap('立即抽奖')
  await see('恭喜您抽中20积分')
  await see(`我的积分：${pointsAfterDraw}`)
  await tap('继续抽奖')
  await see(`我的积分：${pointsAfterDraw + 20}`)
})

it('shows the cost of a draw that got no response, and asks before the next draw', async () => {
  const pointsAfterDraw = demoMember().point - costOfDraw
  await openApp(game)
  await see(`我的积分：${demoMember().point}`)
  loseResponseOnce('turntable/lottery')
  await tap('立即抽奖')
  await tap('知道了')
  await see('剩余4次')
  await see(`我的积分：${pointsAfterDraw}`)
  await tap('立即抽奖')
  await tap('仍要提交')
  await see('恭喜您抽中20积分')
})

it('leads a member without enough points to the page for earning them', async () => {
  demoMember().point = costOfDraw - 1
  await openApp(game)
  await see(`我的积分：${costOfDraw - 1}`)
  await tap('立即抽奖')
  await see('您可以参加活动去赚积分')
  await tap('去赚积分')
  await waitForPage('/app/pages/member/point')
})
