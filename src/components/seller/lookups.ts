import { computed } from 'vue'
import type { AreaChoice, AreaSource } from '@/api/area'
import * as api from '@/api/sellerBanks'

// ---- sources of `region-field` and `area-select` ----

const byCodes =
  (ask: typeof api.getBankRegionList): AreaSource =>
  async ({ province, city }) => {
    const { data } = await ask({ provinceCode: province?.id ?? '', cityCode: city?.id ?? '' })
    return (data ?? []).map(({ id, areaname }) => ({ id, name: areaname }))
  }
export const merchantRegions: AreaSource = async ({ province, city }) =>
  (await api.getAreaListByPid((city ?? province)?.id ?? 0)).data ?? []
export const walletRegions = byCodes(api.getBankRegionList)
export const localLifeRegions = byCodes(api.getLocalLifeRegionList)

const usualFields = {
  province: ['province_name', 'province_id'],
  city: ['city_name', 'city_id'],
  district: ['area_name', 'area_id'],
}
/**
 * Binds flat region fields of a form to the model of a `region-field`. `fields` lists the name and
 * id field of each level; `none` is the id of a missing level.
 */
export function regionIn<Form extends Record<string, any>>(
  form: Form,
  {
    fields,
    none = 0,
  }: {
    fields?: { [Level in keyof AreaChoice]: [name: keyof Form, id?: keyof Form] }
    none?: 0 | ''
  } = {},
) {
  const levels = Object.entries(fields ?? usualFields) as [keyof AreaChoice, [string, string?]][]
  return computed<AreaChoice>({
    get: () =>
      Object.fromEntries(
        levels
          .filter(([, [name]]) => form[name])
          .map(([level, [name, id]]) => [level, { name: form[name], id: id && form[id] }]),
      ),
    set(choice) {
      for (const [level, [name, id]] of levels)
        Object.assign(
          form,
          { [name]: choice[level]?.name ?? '' },
          id && { [id]: choice[level]?.id ?? none },
        )
    },
  })
}

// ---- search functions of `bank-lookup` ----

export const asBranch = ({ bankCode, openBankName }: api.OpenBank): api.Bank => ({
  code: bankCode,
  name: openBankName,
})

/** `pid`: see `getBankList`. */
export const findBanks = async (pid: number | string, keyword: string) =>
  (await api.getBankList(pid, keyword)).data?.data ?? []
export const findCardBanks = async (keyword: string) =>
  (await api.getBankCodeList(keyword)).data?.data ?? []
/** These banks are identified by their name, because they have no code. */
export const findLocalLifeBanks = async (
  cityid: number | string,
  bankname: string,
): Promise<api.Bank[]> =>
  ((await api.queryLocalLifeBanks({ bankname, cityid })).data ?? []).map(bank => ({
    code: bank.bankname,
    name: bank.bankname,
  }))
export const findLocalLifeBranches = async (cityId: number | string, bank_name: string) =>
  ((await api.queryLocalLifeBranches({ cityId, bank_name })).data ?? []).map(asBranch)
