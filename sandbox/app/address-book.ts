import type * as api from '../../src/api/address'
import { answer } from '../answer'
import { addresses, addressesOf, ownAddress, saveAddress } from '../state/addresses'

answer<typeof api.getAddressList>('GET /member/address', ({ member }) => addressesOf(member))
answer<typeof api.getAddress>('GET /member/address/:id', ({ member, params }) =>
  ownAddress(member, params.id),
)
answer<typeof api.addMemberAddress>('POST /member/address', ({ member, params }) =>
  saveAddress(member, params),
)
answer<typeof api.updateMemberAddress>('PUT /member/address/:id', ({ member, params }) =>
  saveAddress(member, params, ownAddress(member, params.id).id),
)
answer<typeof api.deleteAddress>('DELETE /member/address/:id', ({ member, params }) => {
  const unwanted = ownAddress(member, params.id)
  addresses.list = addresses.list.filter(address => address !== unwanted)
  const [next] = addressesOf(member)
  if (next) next.is_default = 1
})
