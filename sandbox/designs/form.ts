/*
 * Defines three forms and registers them in `designs`: an open sign-up, the same sign-up after
 * closing, and a personal profile. `field` wraps an input's settings in the shape of a page block,
 * and `item` adds the id and spacing. The resulting list of fields is exported as well, so the
 * page of all blocks can show it. Form contents are turned into JSON when the module loads, so
 * later changes to the list do not reach the forms.
 */
import type { DiyForm } from '../../src/api/diyForm'
import { picture } from '../pictures'
import { designs } from './index'

/**
 * The component name is also the id, so a form can hold each component just once without a
 * duplicate id. Settings come last and replace a default as a whole, as the submit button does
 * with `margin`.
 */
const item = (componentName: string, settings: object) => ({
  id: componentName,
  componentName,
  margin: { top: 6, bottom: 0, both: 12 },
  topRounded: 8,
  bottomRounded: 8,
  ...settings,
})
/**
 * `style` is split off and stays on the block, while the other settings go into the nested `field`
 * object over its defaults. For example, 'Mobile' with `row` and `required: true` gives the id
 * 'FormMobile', 'style-2' on the block and `field.required` true. The default `{}` lets callers
 * leave the settings out.
 */
const field = (
  kind: string,
  name: string,
  { style = 'style-1', ...settings }: Record<string, unknown> = {},
) =>
  item(`Form${kind}`, {
    style,
    field: { name, required: false, remark: '', placeholder: '', value: '', ...settings },
  })
const row = { style: 'style-2' }

/** One field of every type. */
export const formItems = [
  field('Input', '姓名', { ...row, required: true }),
  field('Mobile', '手机号码', { ...row, required: true, remark: '用于接收报名结果' }),
  field('WechatName', '微信昵称', row),
  field('Radio', '参加场次', { required: true, options: ['上午场', '下午场', '晚间场'] }),
  field('Checkbox', '感兴趣的内容', { options: ['手作', '美食', '二手好物', '现场音乐'] }),
  field('Number', '同行人数', row),
  field('Email', '邮箱', row),
  field('Identity', '身份证号'),
  field('IdentityPrivacy', '监护人身份证号', { remark: '提交后号码将被隐藏' }),
  field('Privacy', '紧急联系电话', row),
  field('PrivacyPop', '家庭电话', row),
  field('Date', '出生日期', row),
  field('DateScope', '可到场日期'),
  field('Time', '到场时间', row),
  field('TimeScope', '摆摊时段'),
  field('Address', '收货地址'),
  field('Location', '出发地点'),
  field('Image', '作品照片', { limit: 3, remark: '最多三张' }),
  field('Video', '作品视频'),
  field('File', '报名材料'),
  field('Table', '同行人', { columns: ['姓名', '年龄'] }),
  field('Textarea', '想说的话', { placeholder: '对活动的期待或建议' }),
  item('FormSubmit', { text: '提交报名', margin: { top: 16, bottom: 24, both: 12 } }),
]

const signUp: Partial<DiyForm> = {
  id: 102,
  title: '活动报名',
  share: JSON.stringify({
    wechat: {
      title: '岚栖市集报名',
      desc: '填写报名信息，锁定你的摊位',
      url: picture('banner', '🎪🎈', '岚栖市集', '填写报名信息，锁定你的摊位'),
    },
  }),
  value: JSON.stringify({
    global: {
      title: '岚栖市集报名',
      pageStartBgColor: '#f6f6f6',
      topStatusBar: { isShow: true, bgColor: '#fff', textColor: '#333' },
    },
    value: formItems,
  }),
}
/**
 * Reuses the JSON string of `signUp`, so it must be declared after it and has the same fields;
 * only the status and the error list mark it as closed.
 */
const closed: Partial<DiyForm> = {
  id: 103,
  title: '往期活动报名',
  value: signUp.value,
  status: 0,
  error: [{ title: '报名已结束', type: '活动时间', desc: '活动已于上周结束，感谢关注' }],
}
const profile: Partial<DiyForm> = {
  id: 104,
  title: '个人资料',
  value: JSON.stringify({
    global: {
      title: '个人资料',
      pageStartBgColor: '#f6f6f6',
      topStatusBar: { isShow: true, bgColor: '#fff', textColor: '#333' },
    },
    value: [
      field('Input', '真实姓名', { ...row, required: true }),
      field('Date', '出生日期', row),
      field('Radio', '所在行业', { options: ['教育', '互联网', '制造业', '其他'] }),
      field('Checkbox', '兴趣爱好', { options: ['手作', '美食', '旅行', '摄影'] }),
      field('Textarea', '收货备注', { placeholder: '例如：工作日请放快递柜' }),
      item('FormSubmit', { text: '保存资料', margin: { top: 16, bottom: 24, both: 12 } }),
    ],
  }),
}

Object.assign(designs, { FORM_SIGN_UP: signUp, FORM_CLOSED: closed, FORM_PROFILE: profile })
