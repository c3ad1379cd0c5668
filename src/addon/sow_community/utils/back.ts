import { goBack, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/** Where nothing lies below, the way back leads to the community. */
export const backToCommunity = () =>
  pageStack.value.length > 1 ? goBack() : openPage({ url: '/addon/sow_community/pages/index' })
