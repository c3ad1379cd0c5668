import { expect, it, onTestFinished, vi } from 'vitest'
import { withdrawals } from '../sandbox/app/money'
import { dateInDays } from '../sandbox/basics'
import { ledger } from '../sandbox/state/ledger'
import { accounts } from '../sandbox/state/members'
import { site } from '../sandbox/state/site'
import {
  goBack,
  waitForPage,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  delayRequest,
  travelToNewYork,
} from './app'

const commission = () => accounts.members[0].commission
/** The text of each record on the page. */
const records = () =>
  [...document.querySelectorAll('.divide-y > div')].map(line =>
    line.textContent!.replace(/\s+/g, ' ').trim(),
  )
const change = (id: number, amount: number, time: string, more = {}) => ({
  id,
  member_id: 1001,
  purse: 'balance' as const,
  name: `记录${id}`,
  amount,
  time,
  ...more,
})

it('withdraws commission to a new account within the limits, and cancels the withdrawal', async () => {
  await openApp('/app/pages/member/commission')
  await see('356.80')
  await tap(document.querySelector('.card .van-button')!)
  await see('招商银行 尾号 6688')
  for (const [money, problem] of [
    ['', '请输入提现金额'],
    ['1.234', '提现金额格式错误'],
    ['0', '提现金额格式错误'],
    ['9.99', '提现金额小于最低提现金额'],
    ['356.81', '提现金额超出可提现金额'],
  ]) {
    await type('请输入提现金额', money)
    await tap('立即提现')
    await see(problem)
  }
  await tap('添加银行卡')
  await type('请输入持卡人姓名', '岚小栖')
  await type('请输入银行名称', '杭州银行')
  await type('请输入银行卡号', '1')
  await tap('保存')
  await see('请输入正确的银行卡号')
  await type('请输入银行卡号', '6222000011112345')
  await tap('保存')
  await see('杭州银行 尾号 2345')
  await tap('全部提现')
  await see('手续费为￥2.14')
  await tap('立即提现')
  await waitForPage('/app/pages/member/cash_out_detail')
  await see('6222000011112345')
  expect(withdrawals.cashOuts.at(-1)).toMatchObject({
    account_type: 'commission',
    apply_money: '356.80',
    status: 1,
  })
  expect(commission()).toBe('0.00')
  await tap('取消提现')
  await tap('确定')
  await see('已取消')
  expect(commission()).toBe('356.80')
  await tap(document.querySelector('[data-page$=cash_out_detail] [aria-label=返回]')!)
  await see('提现取消返还')
  // The commission was selected for one withdrawal only, so the next withdrawal is from the balance
  // again.
  await openApp('/app/pages/member/apply_cash_out')
  await see('可提现余额 ￥120.50')
})

it('withdraws from the balance by default, also if no account is preselected', async () => {
  refuseOnce('firstinfo', '系统繁忙')
  await openApp('/app/pages/member/apply_cash_out')
  await see('可提现余额 ￥120.50')
  await tap('管理账户')
  await tap('尾号 6688')
  await waitForPage('/app/pages/member/account_edit?id=')
  // Some servers refuse to return an empty list.
  site.refused = 'GET /member/cashout_account'
  await tap('删除')
  await tap('确定')
  for (const page of ['account', 'apply_cash_out']) {
    await waitForPage(`/app/pages/member/${page}`)
    await waitUntilGone('尾号 6688')
    await goBack()
  }
})

it('pays out to the account selected last, whatever the account list returns later', async () => {
  await openApp('/app/pages/member/apply_cash_out')
  const leave = async () => {
    await tap('提现记录')
    await waitForPage('/app/pages/member/cash_out')
  }
  const isTicked = () =>
    vi.waitFor(() =>
      expect(document.querySelector('[aria-label=已选择]')?.parentElement?.textContent).toContain(
        '138',
      ),
    )
  await tap('13800138000')
  site.refused = 'GET /member/cashout_account'
  await leave()
  await goBack()
  await waitUntilGone('尾号 6688')
  site.refused = ''
  await leave()
  await goBack()
  await see('尾号 6688')
  await isTicked()
  await leave()
  withdrawals.payoutAccounts.push({
    ...withdrawals.payoutAccounts[0],
    account_id: 3,
    account_no: '6222000011112345',
  })
  const release = delayRequest('cashout_account')
  await goBack()
  await tap('13800138000')
  release()
  await see('尾号 2345')
  await isTicked()
})

it('shows no balance that failed to load', async () => {
  const server = fetch
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    url.includes('member/member?') ? Promise.reject() : server(url, init),
  )
  await openApp('/app/pages/member/apply_cash_out')
  await see('点击重试')
  vi.stubGlobal('fetch', server)
  await tap('点击重试')
  await see('可提现余额 ￥120.50')
})

it('shows a withdrawal as cancelled in the list after the return', async () => {
  Object.assign(withdrawals.cashOuts[0], { status: 1, account_type: 'money' })
  await openApp('/app/pages/member/cash_out')
  await tap('审核中')
  await tap('取消提现')
  await tap('确定')
  await see('已取消')
  await tap(document.querySelector('[data-page$=cash_out_detail] [aria-label=返回]')!)
  await see('提现已取消')
})

it('lists income, expenses and withdrawals, and filters them by date', async () => {
  // The date filter must offer the current day in China, as records use Chinese time.
  travelToNewYork()
  ledger.changes = [
    change(1, 8, '2024-05-03 10:00:00'),
    change(2, 0, '2024-05-02 10:00:00'),
    change(3, -100, '2024-05-01 10:00:00', { purse: 'money' }),
  ]
  await openApp('/app/pages/member/balance')
  await see('￥1008.50')
  await see('记录3')
  expect(records()).toEqual([
    '收记录12024-05-03 10:00:00+8.00',
    '支记录22024-05-02 10:00:000.00',
    '提记录32024-05-01 10:00:00-100.00',
  ])
  await waitUntilGone('没有更多数据了')
  await tap('收入')
  await vi.waitFor(() => expect(records()).toHaveLength(1))
  // The page stays open overnight.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86400_000 })
  onTestFinished(() => void vi.useRealTimers())
  ledger.changes.unshift(change(4, 3, `${dateInDays(0)} 07:00:00`))
  await tap('日期')
  await tap('下一步')
  await tap('确认')
  await see('记录4')
  await waitUntilGone('记录1')
  await waitUntilGone('选择日期')
  await tap('日期')
  await tap('清除日期')
  await see('记录1')
})

it('groups vouchers by month, also those loaded later, and lists one with an invalid date outside the groups', async () => {
  const vouchers = Array.from({ length: 16 }, (_, at) =>
    change(at + 1, at % 2 ? -3 : 5, at < 10 ? '2024-06-01 08:00:00' : '2024-05-31 08:00:00', {
      purse: 'voucher',
    }),
  )
  ledger.changes = [...vouchers, change(17, 5, '0000-00-00 00:00:00', { purse: 'voucher' })]
  await openApp('/app/pages/member/point_detail')
  await see('记录15')
  await scrollToEnd()
  await see('记录17')
  const months = [...document.querySelectorAll('details')].map(month => [
    month.querySelector('summary')!.textContent!.trim(),
    month.querySelectorAll('img').length,
  ])
  expect(months).toEqual([
    ['2024年6月', 10],
    ['2024年5月', 6],
  ])
})

it.each([
  [1, 5, '+5.00'],
  [2, 3.5, '3.50'],
])('shows the amount of a gold bean record of type %i', async (kind, amount, text) => {
  ledger.changes = [
    change(1, kind === 1 ? amount : -amount, '2024-06-01 08:00:00', {
      purse: 'gold_bean',
      note: '备注',
    }),
  ]
  await openApp('/app/pages/member/gold_beans')
  await see('备注')
  expect(records()[0].endsWith(`备注${text}`)).toBe(true)
})

it('leads from the member centre to the points and their tasks', async () => {
  await openApp('/app/pages/member/index')
  await tap('我的积分')
  await see('做任务领积分')
  await tap('去完善')
  await waitForPage('/app/pages/member/personal')
})
