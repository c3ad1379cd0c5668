import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { accounts, signIn } from '../../../sandbox/state/members'
import { runOnPage } from '../../../tests/hook'
import { usePagedList } from '@/hooks/usePagedList'
import { messageState } from '@/platform/messages'
import { usePage } from '@/platform/page'
import { useMemberStore } from '@/stores/member'
import { builtInImageUrl } from '@/utils/address'
import { adoptPageToken } from '@/utils/session'
import CpsHome from './cps-home.vue'

const picture = '/static/cake/kf.png'
const props = {
  name: '',
  banner: picture,
  topImg: picture,
  leftImg: picture,
  rightImg: picture,
  btmColor: 'red',
  text: '',
  placeAnOrder: '',
}

const renderHome = () => h(CpsHome, props as never)

/**
 * Opens a page with `cps-home` and a list, from a link that contains a member's token. `cps-home`
 * checks the token; with `doesPageCheck`, the page itself also requests the check.
 */
function openHomeFromLink({ doesPageCheck }: { doesPageCheck: boolean }) {
  const linkToken = signIn(accounts.members[0])
  const tokenCheck = vi.fn(fetch)
  vi.stubGlobal('fetch', tokenCheck)
  /** The partner token at the time of each request for the page's list. */
  const tokensOfListRequests: string[] = []
  runOnPage(() => {
    const { query } = usePage()
    query.token = linkToken
    const member = useMemberStore()
    const loadList = async () => {
      tokensOfListRequests.push(member.partnerToken)
      return { data: [{ id: 1 }] }
    }
    const list = usePagedList(loadList, { key: 'id' })
    if (doesPageCheck) adoptPageToken(query)
    return list
  }, renderHome)
  return { linkToken, tokenCheck, tokensOfListRequests }
}
/** Waits for the dialog that asks whether to use the account of the link. */
const waitForAccountDialog = () => vi.waitFor(() => expect(messageState.modal).toBeTruthy())
async function confirmAccount() {
  await waitForAccountDialog()
  messageState.modal!.answer('confirm')
}
const ordersButton = '我的订单'
const waitForButtons = () =>
  vi.waitFor(() => expect(document.body.textContent).toContain(ordersButton))

const tokenChecks = [
  { checkedBy: 'cps-home', doesPageCheck: false },
  { checkedBy: 'cps-home and the page', doesPageCheck: true },
]

it.each(tokenChecks)(
  'cps-home shows its buttons only after the token of the link is checked by $checkedBy',
  async ({ doesPageCheck }) => {
    openHomeFromLink({ doesPageCheck })
    await waitForAccountDialog()
    expect(document.body.textContent).not.toContain(ordersButton)

    await confirmAccount()
    await waitForButtons()
  },
)

it.each(tokenChecks)(
  'checks the token of a link with one request, and only then loads the list of the page: checked by $checkedBy',
  async ({ doesPageCheck }) => {
    const { linkToken, tokenCheck, tokensOfListRequests } = openHomeFromLink({ doesPageCheck })
    await confirmAccount()
    await waitForButtons()
    expect(tokenCheck).toHaveBeenCalledOnce()
    expect(tokensOfListRequests).toEqual([linkToken])
  },
)

it('cps-home shows images that are built into the app', () => {
  runOnPage(Object, renderHome)
  expect(document.querySelector('img')!.getAttribute('src')).toBe(builtInImageUrl(picture))
})
