import { shallowRef } from 'vue'
import { usePagedList } from '@/hooks/usePagedList'
import { openPage } from '@/utils/navigation'
import { getCakes, type CakeProduct } from '../api'

/** Loads the cakes for the list and the banner. `productName` filters the list. */
export function useCakes(size: number, productName = () => '') {
  const banners = shallowRef<CakeProduct[]>([])
  const cakes = usePagedList(
    async page => {
      const reply = await getCakes({ ...page, productName: productName() })
      banners.value = reply.data?.banner_data ?? []
      return reply
    },
    {
      rows: ({ data }) => data?.list?.records,
      total: ({ data }) => data?.list?.total,
      key: 'productId',
      parameterNames: { size: 'size' },
      size,
    },
  )
  const openCake = ({ productId }: CakeProduct) =>
    openPage({ url: '/addon/cake/pages/details/index', param: { productId } })
  return { cakes, banners, openCake }
}
