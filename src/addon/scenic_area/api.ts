import { partnerClient } from '@/request/partner'

export const getHotCities = () => partnerClient.get<{ cityName: string }[]>('/cps/ticket/city_list')
