/*
 * Stores identity records and finds them by member and certificate type. The initial record of
 * member 1001 takes its name and number from `idCard`, so the demo member matches the text
 * recognised in pictures.
 */
import type { RealNameInfo } from '../../src/api/seller'
import { seeded } from '../basics'
import { picture } from '../pictures'
import type { Member } from './members'

/** Text that is recognised in every picture of an ID card. */
export const idCard = {
  name: '岚小栖',
  num: '330106199003071244',
  sex: '女',
  address: '浙江省杭州市西湖区文三路 100 号',
  authority: '杭州市公安局西湖分局',
  start_date: '20200518',
  end_date: '20400518',
}

export const realNames = seeded(() => ({
  list: [
    {
      id: 1,
      member_id: 1001,
      certificate_type: 'individual',
      real_name: idCard.name,
      id_card: idCard.num,
      card_type: 0,
      expired_time: idCard.start_date,
      failure_time: idCard.end_date,
      front_image: picture('goods', '🪪'),
      back_image: picture('goods', '🪪', 2),
      sex: 2,
      occupation: '设计师',
      register_address: idCard.address,
      province_id: 330000,
      city_id: 330100,
      area_id: 330106,
    },
  ] as (RealNameInfo & { member_id: number })[],
}))

/**
 * Returns the stored object itself, or undefined without a match. `isVerified` relies on this: the
 * mere existence of an 'individual' record counts as verified, and its validity dates are not
 * looked at.
 */
export const realNameOf = ({ member_id }: Pick<Member, 'member_id'>, type: string) =>
  realNames.list.find(record => record.member_id === member_id && record.certificate_type === type)

/**
 * Whether the member has verified their identity. Partner services reject others with code 1002.
 */
export const isVerified = (member: Pick<Member, 'member_id'>) => !!realNameOf(member, 'individual')
