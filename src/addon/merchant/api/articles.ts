import type { Article } from '@/api/article'
import type { PagedData } from '@/request/client'
import { merchantClient } from '@/request/partner'

/** The `content` of a tutorial is the URL of its video. */
export const getTutorials = () =>
  merchantClient.get<PagedData<Article>>('/cms/article', { category_id: 1 })
export const getMerchantRules = () => merchantClient.get<Article>('/cms/article/1')
