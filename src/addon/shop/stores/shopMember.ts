import { defineStore } from 'pinia'
import { getPageConfigInfo, PERSONAL_CENTER } from '@/api/site'

/** Background picture of the member tab's header, which visitors see as well. */
export const useShopMemberStore = defineStore('shopMember', {
  state: () => ({ person_bk_image: null as string | null }),
  actions: {
    async getPageConfigInfoLifeCycle() {
      const reply = await getPageConfigInfo(PERSONAL_CENTER).catch(() => undefined)
      if (reply?.data) this.person_bk_image = reply.data.person_bk_image ?? null
    },
  },
})
