import type { SignedIn } from '@/api/signIn'
import type { PagePath } from '@/config/pages'
import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { endDetour } from '@/platform/detour'
import { setRequestingPage, switchTab, topPage } from '@/platform/pages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { pageUrl } from '@/platform/urls'
import { wechatAuthorize, wechatErrorText, type WechatFailure } from '@/platform/wechat'
import { failureText, requestClient } from '@/request/client'
import { useMemberStore } from '@/stores/member'
import { completeSignIn } from '@/stores/signIn'
import { isSignInPage, openPage, setLoginBack, takeLoginBack } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

interface WechatReply extends Partial<SignedIn> {
  openid: string
  unionid: string
  nickname?: string
  avatar?: string
}
interface WechatSignIn {
  nickname?: string
  headimg?: string
  mobile?: string
  mobile_code?: string
  successCallback?: (reply: WechatReply) => unknown
}

/**
 * Called at the end of every sign-in. Returns to the page that required the sign-in, with the
 * member's input unchanged. If no page required it, opens `tab`.
 */
export async function returnFromSignIn(tab: PagePath = '/addon/shop/pages/member/index') {
  const requiringPage = takeLoginBack()
  removeStorage('autoLoginLock')
  // The app ignores navigation by a page that is no longer on top. If the member has gone back to
  // an earlier page of the sign-in, navigate on behalf of that page.
  if (isSignInPage(topPage()!)) setRequestingPage(topPage())
  if (requiringPage) {
    const url = pageUrl(requiringPage.url, requiringPage.param)
    const hasReturned = await endDetour(tab, url, isSignInPage)
    if (hasReturned) return true
  }
  // The sign-in may have been required by a link to a website or a phone number, which `endDetour`
  // cannot open. Open the tab instead.
  return switchTab(tab)
}

/**
 * Signs in with the code of a WeChat authorisation. If the server does not know the WeChat account
 * yet, stores its data for the page that binds a mobile number.
 */
async function authLogin({ successCallback, ...form }: WechatSignIn & { code: string }) {
  const pid = getStorage('pid')
  // After the return from WeChat, nothing else on the page shows that the sign-in continues.
  showLoading('登录中...')
  try {
    const { data } = await requestClient.post<WechatReply>(
      'wxapp/login',
      pid ? { ...form, pid } : form,
      { showErrorMessage: false },
    )
    if (data.token) {
      await completeSignIn(data as SignedIn)
      hideLoading()
      await returnFromSignIn()
    } else {
      hideLoading()
      storeWechatAccount(data)
    }
    successCallback?.(data)
  } catch (failure) {
    showToast(failureText(failure))
  }
}
/** Overwrites all stored fields, because they may belong to another WeChat account. */
function storeWechatAccount(account: WechatReply) {
  for (const key of ['openid', 'unionid', 'nickname', 'avatar'] as const)
    setStorage(key, account[key])
}

/**
 * Signs the member in with WeChat: gets a code from WeChat's authorisation, and passes it to
 * `authLogin`. Does not return the code.
 */
async function getAuthCode(options: WechatSignIn = {}) {
  try {
    await authLogin({
      nickname: '',
      headimg: '',
      mobile: '',
      mobile_code: '',
      ...options,
      code: await wechatAuthorize(),
    })
  } catch (error) {
    showToast(wechatErrorText(error as WechatFailure, '登录'))
  }
}

/**
 * Signs in with WeChat. If the server does not know the WeChat account yet, opens the page on which
 * the member binds a mobile number.
 */
export const signInByWechat = () =>
  getAuthCode({
    successCallback() {
      // If the server knows the WeChat account, `getAuthCode` has already signed the member in.
      if (isLoggedIn()) return
      openPage({
        url: '/app/pages/auth/bind',
        mode: 'redirectTo',
        param: { register_type: 'wechat' },
      })
    },
  })

/**
 * Sends the ID of the member's WeChat account to the server. If the member's record already
 * contains an ID, stores the ID from the record as `openid`, which is sent with payments.
 */
async function updateWechatOpenidForH5(openid: string) {
  if (!openid) return
  await requestClient.put(
    'wechat/update_openid_h5',
    { wx_openid: openid },
    { showErrorMessage: false },
  )
  const memberOpenid = useMemberStore().info?.wx_openid
  if (memberOpenid) setStorage('openid', memberOpenid)
}

export const useLogin = () => ({
  setLoginBack,
  handleLoginBack: () => returnFromSignIn(),
  authLogin,
  getAuthCode,
  updateWechatOpenidForH5,
})
