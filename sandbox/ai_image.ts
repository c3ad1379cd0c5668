import type * as area from '../src/addon/ai_image/api'
import type * as api from '../src/api/ai'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { demand, parseTable, refuse } from './basics'
import { picture } from './pictures'
import { startPicture, ai, payForJob, refreshPicture } from './state/ai'

// Columns: ID, key, emoji, name, description, placeholder of the prompt field, price in points,
// maximum number of reference pictures (empty: none allowed).
const rows = `
  10|zv_txxg|🎨|文生图|一句话生成图片|雨后的江南小镇，青石板路，水彩画|5|3
  11|zv_zj|🪪|AI证件照|自拍变标准证件照|蓝底，正装，自然微笑|3|1
  12|zv_lzp|🎞️|老照片修复|让旧时光重新清晰||4|1
  13|zv_sy|👗|AI试衣|上传照片，换上新衣|白色连衣裙，海边|6|2
  14|zv_dscj|🛍️|电商场景图|给商品换一个好背景|木桌，晨光，绿植|6|5
  15|zv_tx|🦊|卡通头像|照片变成专属头像|3D 卡通风格，暖色背景|0|1
  16|zv_hb|🖼️|海报设计|活动海报一键出图|周末市集，手绘风|8|
  17|zv_bz|🌌|手机壁纸|每天换一张只属于你的壁纸|极光下的雪山，竖幅，留出时间的位置|2|
  18|zv_kt|✂️|智能抠图|一键去掉杂乱的背景||1|1
  19|zv_zx|🛋️|装修效果图|拍一张毛坯房，看看住进去的样子|奶油风客厅，原木家具，落地窗|8|3
  20|zv_ms|🍰|美食大片|让菜单上的每道菜都诱人|俯拍，深色木桌，热气升腾|4|3
  21|zv_cw|🐈|宠物写真|给毛孩子拍一组影楼照|戴着毛线帽，圣诞树前，暖光|3|3
`
const models = parseTable(rows).map(
  ([id, key, emoji, name, desc, prompt, point, limit]): api.ImageModel => ({
    id: Number(id),
    key,
    name,
    logo: picture('icon', emoji),
    desc,
    is_activated: key === 'zv_hb' ? 0 : 1,
    prompt,
    demo_image: limit && picture('goods', emoji),
    is_prompt: prompt ? 1 : 0,
    is_upload_image: limit ? 1 : 0,
    limit_image: Number(limit),
    point: Number(point),
  }),
)
const modelOf = (model_id: unknown) =>
  models.find(({ id }) => id === Number(model_id)) ?? refuse('模型不存在')

answer<typeof api.listImageModels>('GET /ai_image/aiimagemodel', ({ page }) => page(models), {
  visitor: true,
})
answer<typeof area.getImageModel>(
  `GET /${endpoints.imageModels}/:id`,
  ({ params }) => modelOf(params.id),
  { visitor: true },
)
answer<typeof area.getImageRatios>(
  'GET /ai_image/getimageproportion',
  () => ['1:1', '3:4', '4:3', '9:16', '16:9'].map(value => ({ label: value, value })),
  { visitor: true },
)
answer<typeof area.polishImagePrompt>(
  `POST /${endpoints.imagePolish}`,
  ({ member, params: { prompt } }) => {
    demand(prompt?.trim(), '请输入描述')
    payForJob(member, 1)
    return `${prompt.trim().replace(/。$/, '')}，柔和的自然光，构图干净，细节丰富，高清画质。`
  },
)

answer<typeof api.createImageJob>(
  `POST /${endpoints.imageJobs}`,
  ({ member, params: { prompt, image_urls, model_id } }) => {
    const model = modelOf(model_id)
    demand(prompt || image_urls.length, '请输入描述或上传图片')
    return startPicture(member, model.point, { prompt, image_urls, model_id_name: model.name })
  },
)
answer<typeof api.queryImageJob>(`GET /${endpoints.imageJobs}/query/:id`, ({ params, origin }) =>
  refreshPicture(
    ai.pictures.find(({ id }) => id === Number(params.id)) ?? refuse('任务不存在'),
    origin,
  ),
)
answer<typeof api.listImageJobs>(
  `GET /${endpoints.imageJobs}`,
  ({ member, params: { status }, page, origin }) =>
    page(
      ai.pictures
        .filter(work => work.member_id === member.member_id && !work.isStoryboard)
        .map(work => refreshPicture(work, origin))
        .filter(job => !status || job.status === Number(status)),
    ),
)
answer<typeof api.deleteImageJob>(`DELETE /${endpoints.imageJobs}/:id`, ({ member, params }) => {
  const index = ai.pictures.findIndex(
    ({ id, member_id }) => id === Number(params.id) && member_id === member.member_id,
  )
  demand(index >= 0, '作品不存在')
  ai.pictures.splice(index, 1)
})
