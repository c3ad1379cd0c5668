import { useSubmit } from '@/hooks/useSubmit'
import { confirm, showActionSheet } from '@/platform/messages'
import { useMemberStore } from '@/stores/member'
import { openPage } from '@/utils/navigation'
import type { CommunityContent } from '../api'
import { deletePost } from '../hooks/usePostLists'

const publicStatuses = [0, 2]
export const isPublic = ({ status }: CommunityContent) => publicStatuses.includes(Number(status))

/** Offers authors the actions for their own post: edit (only while it is not public) and delete. */
export const { submit: managePost } = useSubmit(async (post: CommunityContent) => {
  const { content_id } = post
  const actions = isPublic(post) ? ['删除'] : ['编辑', '删除']
  const action = actions[await showActionSheet(actions)]
  if (action === '编辑')
    await openPage({ url: '/addon/sow_community/pages/create', param: { content_id } })
  else if (action === '删除') await confirmAndDelete(post)
})
async function confirmAndDelete(post: CommunityContent) {
  if (!(await confirm('', { title: '确定删除该内容吗' }))) return
  await deletePost(post)
  await openPage({
    url: '/addon/sow_community/pages/member',
    mode: 'redirectTo',
    param: { member_id: useMemberStore().info?.member_id },
  })
}
