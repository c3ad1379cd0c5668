import { answer } from './answer'
import { sellers } from './state/sellers'

answer('GET /saas_local_life/merchant/detail', ({ member }) => {
  const store = sellers.stores[member.member_id]
  return store ? { name: store.name, merchant_name: store.name, doorFrontPic: store.pic } : null
})
