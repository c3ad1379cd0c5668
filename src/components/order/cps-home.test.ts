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
  banner: picture,
  topImg: picture,
  leftImg: picture,
  rightImg: picture,
  btmColor: 'red',
  text: '',
  placeAnOrder: '',
}

it.each([true, false])(
  "checks the token once, before it renders and before the page's list loads (page also checks: %s)",
  async isTwice => {
    const token = signIn(accounts.members[0])
    const checks = vi.fn(fetch)
    vi.stubGlobal('fetch', checks)
    const askedWith: string[] = []
    runOnPage(
      () => {
        const { query } = usePage()
        query.token = token
        const member = useMemberStore()
        const list = usePagedList(
          async () => (askedWith.push(member.partnerToken), { data: [{ id: 1 }] }),
          { key: 'id' },
        )
        if (isTwice) adoptPageToken(query)
        return list
      },
      () => h(CpsHome, props as never),
    )
    expect(document.body.textContent).not.toContain('我的订单')
    await vi.waitFor(() => messageState.modal!.answer('confirm'))
    await vi.waitFor(() => expect(document.body.textContent).toContain('我的订单'))
    expect([askedWith, checks.mock.calls.length]).toEqual([[token], 1])
    expect(document.querySelector('img')!.getAttribute('src')).toBe(builtInImageUrl(picture))
  },
)
