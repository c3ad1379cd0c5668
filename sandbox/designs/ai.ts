/*
 * Builds a landing page and a member page for each of two AI areas, plus the tab bar they share.
 * One loop turns an area's texts, colours and links into page blocks, and `design` stores the
 * finished layout in `designs` as a JSON string. Nothing is exported: importing the module fills
 * the shared `designs` and `tabbars`. The area's `key` ties pages to tab bar, so it has to be the
 * same in both.
 */
import type { DiyItem } from '../../src/api/diy'
import { picture } from '../pictures'
import { designs, tabbars } from './index'

const block = (componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'> = {}) => ({
  componentName,
  margin: { top: 0, bottom: 10, both: 12 },
  topRounded: 9,
  bottomRounded: 9,
  ...settings,
})
const white = { componentStartBgColor: '#fff' }
const heading = (text: string) =>
  block('Text', {
    text,
    font: { size: 16, weight: 'bold' },
    margin: { top: 4, bottom: 0, both: 4 },
  })

/**
 * The first colour starts the page gradient and the second fills the member card. `links` needs at
 * least one entry, because the banner reuses the link of the first.
 */
interface Area {
  key: 'zv_sora' | 'ai_image'
  name: string
  colours: [string, string]
  banner: string
  links: [emoji: string, title: string, page: string][]
  value: ReturnType<typeof block>[]
}
function design(
  name: string,
  title: string,
  { key, colours: [from] }: Area,
  value: ReturnType<typeof block>[],
) {
  // The count is taken before this layout is stored: with five layouts registered, the id is 205.
  // Import order therefore changes these ids, while the base of 200 stays clear of the fixed ids
  // 100 to 120 used by the other layouts.
  designs[name] = {
    id: 200 + Object.keys(designs).length,
    title,
    value: JSON.stringify({
      global: {
        title,
        pageStartBgColor: from,
        pageEndBgColor: '#f6f6f6',
        pageGradientAngle: 'to bottom',
        topStatusBar: { isShow: true, bgColor: 'transparent', textColor: '#333' },
        bottomTabBar: { isShow: true, designNav: { key } },
      },
      value: value.map((item, index) => ({ id: `${name}-${index}`, ...item })),
    }),
  }
}

const areas: Area[] = [
  {
    key: 'zv_sora',
    name: 'AI视频',
    colours: ['#d8efff', '#1a66eb'],
    banner: picture('banner', '🎬✨', '一句话，一部短片', '写下想法，几分钟后就能看'),
    links: [
      ['🎥', '视频创作', 'create'],
      ['📼', '创作列表', 'list'],
      ['🗂️', '我的作品', 'works/index'],
      ['🔎', '超清列表', 'enhance'],
      ['🤖', '智能体', 'agent'],
      ['🪙', '套餐列表', 'package'],
      ['💰', '分销中心', 'fenxiao/index'],
      ['📖', '帮助中心', 'help/list'],
    ],
    value: [
      heading('从智能体开始'),
      block('ZvSoraAgent', { style: 'style2' }),
      heading('使用帮助'),
      block('ZvSoraHelp', { imagewidth: 120, imageheight: 120 }),
    ],
  },
  {
    key: 'ai_image',
    name: 'AI生图',
    colours: ['#ffe3f0', '#c535a8'],
    banner: picture('banner', '🎨🌈', '想到就能画出来', '文字、照片，都能变成作品'),
    links: [
      ['🖌️', '全部模型', 'model'],
      ['🖼️', '创作列表', 'list'],
      ['🪙', '套餐列表', 'package'],
      ['📖', '帮助中心', 'help/list'],
    ],
    value: [
      heading('选择模型一键创作'),
      block('AiImageModel'),
      heading('使用帮助'),
      block('AiImageHelp', { imagewidth: 120, imageheight: 120 }),
    ],
  },
]

const tabIcon = (name: string, colour: string) => `upload/line/${colour}/${name}.svg`
for (const area of areas) {
  const {
    key,
    name,
    colours: [, to],
    banner,
    links,
    value,
  } = area
  // Pages in `links` and in the tab list are relative to this root, so 'works/index' becomes
  // '/addon/zv_sora/pages/works/index'.
  const root = `/addon/${key}/pages/`
  const entries = links.map(([emoji, title, page]) => ({
    id: page,
    title,
    imageUrl: picture('icon', emoji),
    imgWidth: 96,
    imgHeight: 96,
    link: { name: 'DIY_LINK', title, url: root + page },
  }))
  const upperCaseKey = key.toUpperCase()
  design(`DIY_${upperCaseKey}_INDEX`, name, area, [
    block('ImageAds', {
      list: [{ imageUrl: banner, imgWidth: 710, imgHeight: 300, link: entries[0].link }],
    }),
    block('GraphicNav', { ...white, rowCount: 4, imageSize: 44, list: entries }),
    ...value,
  ])
  design(`DIY_${upperCaseKey}_MEMBER_INDEX`, '会员中心', area, [
    block(key === 'zv_sora' ? 'ZvSoraMemberInfo' : 'AiImageMemberInfo', {
      componentStartBgColor: to,
      textColor: '#fff',
    }),
    block(key === 'zv_sora' ? 'ZvSoraMember' : 'AiImageMember', white),
  ])
  // Each tuple is text, icon name and page. The second tab differs by area because they start
  // creating on different pages, 'create' or 'model'.
  tabbars.push({
    key,
    value: {
      textColor: '#606266',
      textHoverColor: '#d92b0d',
      list: [
        ['首页', 'home', 'index'],
        ['创作', 'sparkles', key === 'zv_sora' ? 'create' : 'model'],
        ['作品', 'folder', 'list'],
        ['我的', 'user', 'member'],
      ].map(([text, icon, page]) => ({
        text,
        link: { url: root + page },
        iconPath: tabIcon(icon, '8a8f99'),
        iconSelectPath: tabIcon(icon, 'd92b0d'),
      })),
    },
  })
}
