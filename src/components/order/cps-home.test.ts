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

it.each([
  { checkedBy: 'only this component', doesPageCheck: false },
  { checkedBy: 'also its page', doesPageCheck: true },
])(
  "checks the token of the page's query once, before it renders and before the page's list loads: $checkedBy",
  async ({ doesPageCheck }) => {
    const pageToken = signIn(accounts.members[0])
    const tokenCheck = vi.fn(fetch)
    vi.stubGlobal('fetch', tokenCheck)
    /** The partner token at the time of each request for the page's list. */
    const tokensOfListRequests: string[] = []
    runOnPage(
      () => {
        const { query } = usePage()
        query.token = pageToken
        const member = useMemberStore()
        const loadList = async () => {
          tokensOfListRequests.push(member.partnerToken)
          return { data: [{ id: 1 }] }
        }
        const list = usePagedList(loadList, { key: 'id' })
        if (doesPageCheck) adoptPageToken(query)
        return list
      },
      () => h(CpsHome, props as never),
    )
    expect(document.body.textContent).not.toContain('我的订单')

    // The member agrees to use the token of the link.
    await vi.waitFor(() => messageState.modal!.answer('confirm'))
    await vi.waitFor(() => expect(document.body.textContent).toContain('我的订单'))
    expect(tokenCheck).toHaveBeenCalledOnce()
    expect(tokensOfListRequests).toEqual([pageToken])
  },
)

it('shows built-in images', () => {
  runOnPage(Object, () => h(CpsHome, props as never))
  expect(document.querySelector('img')!.getAttribute('src')).toBe(builtInImageUrl(picture))
})
