import { goBack, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/** Goes back or, if there is no previous page, opens the community. */
export const backToCommunity = () =>
  pageStack.value.length > 1 ? goBack() : openPage({ url: '/addon/sow_community/pages/index' })
