import type * as api from '../src/api/ai'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { demand, refuse } from './basics'
import { picture } from './pictures'
import { addPicture, ai, pictureNow } from './state/ai'

// Id, key, picture, name, description, hint of the prompt box, points.
const rows = `
  10|zv_txxg|🎨|文生图|一句话生成图片|雨后的江南小镇，青石板路，水彩画|5
  11|zv_zj|🪪|AI证件照|自拍变标准证件照|蓝底，正装，自然微笑|3
  12|zv_lzp|🎞️|老照片修复|让旧时光重新清晰|修复划痕，自然上色|4
  13|zv_sy|👗|AI试衣|上传照片，换上新衣|白色连衣裙，海边|6
  14|zv_dscj|🛍️|电商场景图|给商品换一个好背景|木桌，晨光，绿植|6
  15|zv_tx|🦊|卡通头像|照片变成专属头像|3D 卡通风格，暖色背景|0
  16|zv_hb|🖼️|海报设计|活动海报一键出图|周末市集，手绘风|8
`
const models = rows.trim().split('\n').map(row => row.trim().split('|')).map(([id, key, emoji, name, desc, prompt, point]): api.ImageModel => ({
  id: Number(id),
  key,
  name,
  logo: picture('icon', emoji),
  desc,
  is_activated: key === 'zv_hb' ? 0 : 1,
  prompt,
  demo_image: picture('goods', emoji),
  is_prompt: 1,
  is_upload_image: 1,
  limit_image: 3,
  point: Number(point),
}))

answer<typeof api.listImageModels>('GET /ai_image/aiimagemodel', ({ page }) => page(models), { visitor: true })

answer<typeof api.createImageJob>(`POST /${endpoints.imageJobs}`, ({ member, params: { prompt, image_urls, model_id } }) => {
  const model = models.find(({ id }) => id === Number(model_id)) ?? refuse('模型不存在')
  demand(prompt || image_urls.length, '请输入描述或上传图片')
  return addPicture(member, model.point, { prompt, image_urls, model_id_name: model.name })
})
answer<typeof api.queryImageJob>(`GET /${endpoints.imageJobs}/query/:id`, ({ params, origin }) =>
  pictureNow(ai.pictures.find(({ id }) => id === Number(params.id)) ?? refuse('任务不存在'), origin))
