/*
 * Drives the pages on which a member sees and withdraws money, and checks both what the page shows
 * and what the sandbox stores. A test prepares the state in `withdrawals`, `ledger`, `site` or
 * `demoMember()`, opens a page, acts on it by its visible texts, and waits for the result. State
 * that a page loads at its start has to be set before `openApp`. Several tests rely on the demo
 * member starting with a withdrawable balance of 120.50 and a commission of 356.80.
 */
import { expect, it, vi } from 'vitest'
import { withdrawals } from '../sandbox/app/money'
import { dateInDays } from '../sandbox/basics'
import { ledger } from '../sandbox/state/ledger'
import { site } from '../sandbox/state/site'
import {
  answerRequests,
  currentPage,
  delayRequest,
  demoMember,
  goBack,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  tap,
  tapByLabel,
  travelToNewYork,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

/**
 * In milliseconds, like `Date.now()`: 24 × 3,600,000 = 86,400,000.
 */
const oneDay = 24 * 3600_000
const withdrawalForm = '/app/pages/member/apply_cash_out'
/** Status of a withdrawal. */
const underReview = 1
/**
 * A function rather than a constant, because the amount changes during a test and has to be read
 * again at each check.
 */
const commission = () => demoMember().commission
/** Texts of the demo member's payout accounts. The bank card is the default. */
const bankCard = '招商银行 尾号 6688'
const otherAccount = '13800138000'
/** Returns the texts of each record on the page, such as its name and its amount. */
const recordTexts = () =>
  [...document.querySelectorAll('.divide-y > div')].map(record =>
    [...record.querySelectorAll('*')]
      .filter(element => !element.children.length)
      .map(element => element.textContent!.trim())
      .filter(Boolean),
  )
/**
 * Unlike `refuseOnce`, this lasts until a test resets `site.refused` to an empty string.
 */
const refuseAccountList = () => void (site.refused = 'GET /member/cashout_account')
/**
 * The selected account is the one whose row holds the check mark with this label. While no row has
 * the mark, the text is undefined, the expectation throws, and `waitFor` tries again.
 */
const expectSelectedAccount = (account: string) =>
  vi.waitFor(() =>
    expect(document.querySelector('[aria-label=已选择]')?.parentElement?.textContent).toContain(
      account,
    ),
  )
/**
 * The name follows from the ID, so the entry with ID 1 is found on the page as 记录1. The overrides
 * are spread last and can therefore replace any default, such as the purse.
 */
const ledgerEntry = (id: number, amount: number, time: string, overrides = {}) => ({
  id,
  member_id: 1001,
  purse: 'balance' as const,
  name: `记录${id}`,
  amount,
  time,
  ...overrides,
})

// The limits are missed by one cent each: 9.99 is just below the minimum of 10, and 120.51 is just
// above the balance of 120.50.
it.each([
  { problem: 'missing', amount: '', message: '请输入提现金额' },
  { problem: 'not in whole cents', amount: '1.234', message: '提现金额格式错误' },
  { problem: 'zero', amount: '0', message: '提现金额格式错误' },
  { problem: 'less than the minimum of 10', amount: '9.99', message: '提现金额小于最低提现金额' },
  { problem: 'more than the balance', amount: '120.51', message: '提现金额超出可提现金额' },
])('rejects a withdrawal whose amount is $problem', async ({ amount, message }) => {
  await openApp(withdrawalForm)
  await see('可提现余额 ￥120.50')
  await type('请输入提现金额', amount)
  await tap('立即提现')
  await see(message)
  // A rejected form must not have taken any money.
  expect(demoMember().money).toBe('120.50')
})

// The two names are filled in, so that only the card number can cause the message.
it('rejects an invalid card number of a new payout account', async () => {
  await openApp(withdrawalForm)
  await tap('添加银行卡')
  await type('请输入持卡人姓名', '岚小栖')
  await type('请输入银行名称', '杭州银行')
  await type('请输入银行卡号', '1')
  await tap('保存')
  await see('请输入正确的银行卡号')
})

it('preselects a new payout account', async () => {
  await openApp(withdrawalForm)
  await tap('添加银行卡')
  await type('请输入持卡人姓名', '岚小栖')
  await type('请输入银行名称', '杭州银行')
  await type('请输入银行卡号', '6222000011112345')
  await tap('保存')
  // The page shows only the last four digits: 6222000011112345 becomes 2345.
  await expectSelectedAccount('杭州银行 尾号 2345')
})

async function openWithdrawalOfCommission() {
  await openApp('/app/pages/member/commission')
  await see('356.80')
  // `querySelector` does not wait, so the button is looked up only after the amount has appeared.
  const withdrawButton = document.querySelector('.card .van-button')!
  await tap(withdrawButton)
  await see(bankCard)
}

it('withdraws all commission, and pays it back when the withdrawal is cancelled', async () => {
  await openWithdrawalOfCommission()
  await tap('全部提现')
  const fee = '￥2.14'
  await see(`手续费为${fee}`)
  await tap('立即提现')
  await waitForPage('/app/pages/member/cash_out_detail')
  const cardNumber = withdrawals.payoutAccounts[0].account_no
  await see(cardNumber)
  // The record keeps the full 356.80. The fee of 2.14 is shown on the form, but not subtracted
  // from `apply_money`.
  expect(withdrawals.cashOuts.at(-1)).toMatchObject({
    account_type: 'commission',
    apply_money: '356.80',
    status: underReview,
  })
  // The commission is taken as soon as the member applies, while the withdrawal is still under
  // review.
  expect(commission()).toBe('0.00')

  await tap('取消提现')
  await tap('确定')
  await see('已取消')
  expect(commission()).toBe('356.80')
  // The repayment is listed on the page of the commission.
  await tapByLabel('返回')
  await see('提现取消返还')
})

it('offers the balance again after the member has left a withdrawal of the commission', async () => {
  await openWithdrawalOfCommission()
  await see('356.80')
  await goBack()
  await waitForPage('/app/pages/member/commission')
  // The form is opened without going through the commission page. If the earlier choice of the
  // commission were still stored, it would show 356.80 here.
  await openApp(withdrawalForm)
  await see('可提现余额 ￥120.50')
})

it('offers to withdraw from the balance, even if the default payout account fails to load', async () => {
  refuseOnce('firstinfo', '系统繁忙')
  await openApp(withdrawalForm)
  await see('可提现余额 ￥120.50')
  await see(bankCard)
})

it('shows no fee for a withdrawal if the shop has not set one', async () => {
  // Stands for a configuration without a rate. The form has to show 0% then.
  site.replies = { 'GET /member/cash_out/config': { rate: undefined } }
  await openApp(withdrawalForm)
  await see('手续费为0%')
})

it('removes a deleted payout account from all pages, even if the server then refuses to return the list', async () => {
  await openApp(withdrawalForm)
  await tap('管理账户')
  await tap(bankCard)
  await waitForPage('/app/pages/member/account_edit?id=')
  // The refusal starts only now, because the pages before needed the list. From here on no page
  // can reload it, so the account can only disappear if the app removes it itself.
  refuseAccountList()
  await tap('删除')
  await tap('确定')
  // Compares the whole address. `waitForPage` also accepts the beginning of one, as in the call
  // above, and this address is also the beginning of that of the edit page.
  await vi.waitFor(() => expect(currentPage()).toBe('/app/pages/member/account'))
  await waitUntilGone(bankCard)
  await goBack()
  await waitForPage(withdrawalForm)
  await waitUntilGone(bankCard)
})

async function openWithdrawalRecords() {
  await tap('提现记录')
  await waitForPage('/app/pages/member/cash_out')
}

it('keeps the selected payout account if the server refuses to return the list for a moment', async () => {
  await openApp(withdrawalForm)
  await tap(otherAccount)

  /** Leaves the form and returns to it, which reloads the list. */
  async function reloadAccountList() {
    await openWithdrawalRecords()
    await goBack()
  }
  refuseAccountList()
  await reloadAccountList()
  // Proves that the list was really refused before the next line ends the refusal. Otherwise the
  // test could pass without the list ever having been empty.
  await waitUntilGone(bankCard)
  site.refused = ''
  await reloadAccountList()
  await see(bankCard)
  await expectSelectedAccount(otherAccount)
})

it('does not preselect a new payout account if the member selects another one while the list loads', async () => {
  await openApp(withdrawalForm)
  await see(bankCard)
  await openWithdrawalRecords()
  // The new account is added on another phone.
  withdrawals.payoutAccounts.push({
    ...withdrawals.payoutAccounts[0],
    account_id: 3,
    account_no: '6222000011112345',
  })
  // The delay has to be set up before going back, because returning to the form is what requests
  // the list. The member then taps in the old list while the new one is held back.
  const releaseList = delayRequest('cashout_account')
  await goBack()
  await tap(otherAccount)
  releaseList()
  const newAccount = '尾号 2345'
  // Once the new account is visible, the delayed list has arrived. Checking the selection earlier
  // would only test the old list.
  await see(newAccount)
  await expectSelectedAccount(otherAccount)
})

it('shows a retry button instead of a balance that failed to load', async () => {
  const restoreConnection = answerRequests('member/member?', () => Promise.reject())
  await openApp(withdrawalForm)
  await see('点击重试')
  await waitUntilGone('可提现余额')
  // The connection has to work again before the tap, since the retry sends the request anew.
  restoreConnection()
  await tap('点击重试')
  await see('可提现余额 ￥120.50')
})

it('shows a withdrawal as cancelled in the list after it was cancelled on its own page', async () => {
  // Makes the first withdrawal one that can still be cancelled. This precedes `openApp`, so that
  // the list loads it in this state.
  Object.assign(withdrawals.cashOuts[0], { status: underReview, account_type: 'money' })
  await openApp('/app/pages/member/cash_out')
  await tap('审核中')
  await tap('取消提现')
  await tap('确定')
  await see('已取消')
  await tapByLabel('返回')
  // The list says 提现已取消, so the shorter 已取消 on the withdrawal's own page cannot satisfy this
  // check.
  await see('提现已取消')
})

it('shows the sum of the balance and the money that can be withdrawn', async () => {
  // Both amounts are text and have to be added as numbers: 888.00 + 120.50 = 1008.50.
  Object.assign(demoMember(), { balance: '888.00', money: '120.50' })
  await openApp('/app/pages/member/balance')
  await see('￥1008.50')
})

/**
 * These are the texts expected on the page. The times also go into the ledger, and the names match
 * the IDs 1 to 3 that `storeBalanceRecords` uses.
 */
const income = { kind: '收', name: '记录1', time: '2024-05-03 10:00:00', amount: '+8.00' }
const emptyExpense = { kind: '支', name: '记录2', time: '2024-05-02 10:00:00', amount: '0.00' }
const withdrawal = { kind: '提', name: '记录3', time: '2024-05-01 10:00:00', amount: '-100.00' }
/** Replaces the records of the balance with these three. */
function storeBalanceRecords() {
  ledger.changes = [
    ledgerEntry(1, 8, income.time),
    ledgerEntry(2, 0, emptyExpense.time),
    ledgerEntry(3, -100, withdrawal.time, { purse: 'money' }),
  ]
}
/**
 * Relies on the order of the texts within a record: kind, name, time, amount. Further texts would
 * be ignored.
 */
const balanceRecords = () =>
  recordTexts().map(([kind, name, time, amount]) => ({ kind, name, time, amount }))

it('lists income with a plus, withdrawals with a minus, and an expense of 0 without a sign', async () => {
  storeBalanceRecords()
  await openApp('/app/pages/member/balance')
  await see(withdrawal.name)
  expect(balanceRecords()).toEqual([income, emptyExpense, withdrawal])
})

it('does not mark the end of a short list of records', async () => {
  storeBalanceRecords()
  await openApp('/app/pages/member/balance')
  // `waitUntilGone` would succeed at once on a page that is still empty, so the records have to be
  // there first.
  await see(withdrawal.name)
  await waitUntilGone('没有更多数据了')
})

it('filters records by income', async () => {
  storeBalanceRecords()
  await openApp('/app/pages/member/balance')
  await see(withdrawal.name)
  await tap('收入')
  await vi.waitFor(() => expect(balanceRecords()).toEqual([income]))
})

it('filters records by the current day in China, even abroad and after midnight', async () => {
  travelToNewYork()
  ledger.changes = [ledgerEntry(1, 8, '2024-05-03 10:00:00')]
  await openApp('/app/pages/member/balance')
  await see('记录1')

  // The page stays open overnight.
  vi.setSystemTime(Date.now() + oneDay)
  // `dateInDays` runs after the clock has moved, so this is the new day. At 07:00 in China it is
  // still the evening before in New York, where a filter by the local date would miss this record.
  ledger.changes.unshift(ledgerEntry(2, 3, `${dateInDays(0)} 07:00:00`))
  // Accept the first and the last day that the picker suggests: both are the current day.
  await tap('日期')
  await tap('下一步')
  await tap('确认')
  await see('记录2')
  await waitUntilGone('记录1')
})

it('shows all records again after the selected date was removed', async () => {
  ledger.changes = [ledgerEntry(1, 8, '2024-05-03 10:00:00')]
  await openApp('/app/pages/member/balance')
  await see('记录1')

  // Accept the current day, which the picker suggests. It has no records.
  await tap('日期')
  await tap('下一步')
  await tap('确认')
  // Shows that the filter took effect. Without this, the last check could pass although nothing
  // was ever filtered.
  await waitUntilGone('记录1')
  await waitUntilGone('选择日期')

  await tap('日期')
  await tap('清除日期')
  await see('记录1')
})

it('groups vouchers by month across all pages of the list, except one with an invalid date', async () => {
  const voucher = (id: number, time: string) => ledgerEntry(id, 5, time, { purse: 'voucher' })
  // The first page of the list ends with record 15, so May is split: 11 to 15 are on the first
  // page and 16 on the second. Both parts have to end up in one group of 6.
  const idsInJune = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  const idsInMay = [11, 12, 13, 14, 15, 16]
  ledger.changes = [
    ...idsInJune.map(id => voucher(id, '2024-06-01 08:00:00')),
    ...idsInMay.map(id => voucher(id, '2024-05-31 08:00:00')),
    voucher(17, '0000-00-00 00:00:00'),
  ]
  await openApp('/app/pages/member/point_detail')
  const lastOfFirstPage = '记录15'
  await see(lastOfFirstPage)
  await scrollToEnd()
  await see('记录17')
  // Each record contributes one picture, so counting the pictures of a month counts its records.
  const months = [...document.querySelectorAll('details')].map(month => ({
    title: month.querySelector('summary')!.textContent!.trim(),
    records: month.querySelectorAll('img').length,
  }))
  expect(months).toEqual([
    { title: '2024年6月', records: idsInJune.length },
    { title: '2024年5月', records: idsInMay.length },
  ])
})

// Only received beans carry a sign: -3.5 is shown as 3.50, without a minus.
it.each([
  { change: 'received', amount: 5, shownAmount: '+5.00' },
  { change: 'spent', amount: -3.5, shownAmount: '3.50' },
])('shows $change gold beans as $shownAmount', async ({ amount, shownAmount }) => {
  const note = '备注'
  ledger.changes = [ledgerEntry(1, amount, '2024-06-01 08:00:00', { purse: 'gold_bean', note })]
  await openApp('/app/pages/member/gold_beans')
  await see(note)
  // The amount is the last text of a record.
  expect(recordTexts()[0].at(-1)).toBe(shownAmount)
})

it('leads from the member centre to the points and their tasks', async () => {
  await openApp('/app/pages/member/index')
  await tap('我的积分')
  await see('做任务领积分')
  await tap('去完善')
  await waitForPage('/app/pages/member/personal')
})
