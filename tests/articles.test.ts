import { expect, it, vi } from 'vitest'
import { articles } from '../sandbox/cms'
import { goBack, waitForPage, openApp, see, waitUntilGone, tap, type } from './app'

it('finds articles by category and title, and counts each visit', async () => {
  await openApp('/addon/cms/pages/list?category_id=2')
  await see('阳台不大，也能有一片绿')
  await waitUntilGone('一杯好茶的三个细节')
  await tap('全部')
  await see('一杯好茶的三个细节')
  await type('请输入搜索关键词', '好茶')
  await tap(document.querySelector('[aria-label=搜索]')!)
  await waitUntilGone('降噪耳机怎么选')
  await tap(document.querySelector('[aria-label=清除]')!)
  await see('降噪耳机怎么选')

  const { visit } = articles.list[0]
  await tap('一杯好茶的三个细节')
  await see('摘要：好茶不难泡')
  await see('乌龙茶')
  await vi.waitFor(() => expect(articles.list[0].visit).toBe(visit + 1))
  const { useSystemStore } = await import('@/stores/system')
  await vi.waitFor(() =>
    expect(useSystemStore().shareOptions.wechatOptions.link).toContain(
      '/addon/cms/pages/detail?id=11',
    ),
  )
})

it('redirects to the list if a link contains no article id', async () => {
  await openApp('/addon/cms/pages/detail')
  await see('缺少文章id')
  await waitForPage('/addon/cms/pages/list')
})

it('marks announcements as unread until they are opened', async () => {
  const dots = () => document.querySelectorAll('[aria-label=未读]').length
  await openApp('/addon/shop/pages/affiche/list')
  await see('会员积分兑换规则调整')
  const all = dots()
  await tap('会员积分兑换规则调整')
  await see('积分有效期延长至两年。')
  await goBack()
  await vi.waitFor(() => expect(dots()).toBe(all - 1))
  await tap('消息')
  await see('暂无信息')
  await tap('公告')
  await vi.waitFor(() => expect(dots()).toBe(all))
})
