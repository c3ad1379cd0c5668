import type { Gender, ModelConfig, ModelSetting } from '../api'

/**
 * Model for cloning avatars or voices: its displayed name, and the server settings that contain its
 * availability and price.
 */
export interface CloneModel {
  code: string
  name: string
  offered: ModelSetting
  price: ModelSetting
}
/** `price` is for cloning an avatar, `pricePerSecond` for videos with this avatar. */
export const avatarModels: (CloneModel & { pricePerSecond: ModelSetting })[] = [
  {
    code: 'V7',
    name: '标准版V7',
    offered: 'avatar_model_bz',
    price: 'kd_am_bz',
    pricePerSecond: 'kd_video_bz',
  },
  {
    code: 'Pro',
    name: '商业版Pro',
    offered: 'avatar_model_pro',
    price: 'kd_am_pro',
    pricePerSecond: 'kd_video_pro',
  },
  {
    code: 'VPro',
    name: '高仿真VPro',
    offered: 'avatar_model_vpro',
    price: 'kd_am_vpro',
    pricePerSecond: 'kd_video_vpro',
  },
]
export const voiceModels: CloneModel[] = [
  { code: 'V7', name: '标准版', offered: 'voice_model_v7', price: 'kd_vm_v7' },
  { code: 'Pro', name: '极速版', offered: 'voice_model_pro', price: 'kd_vm_pro' },
  { code: '3D', name: '精品版', offered: 'voice_model_3d', price: 'kd_vm_3d' },
  { code: 'VPro', name: '高仿真', offered: 'voice_model_vpro', price: 'kd_vm_vpro' },
]

/** Returns the models that are currently available; none until the server's settings are loaded. */
export const availableModels = <Model extends CloneModel>(models: Model[], config?: ModelConfig) =>
  models.filter(model => Number(config?.[model.offered]) === 1)

export const voiceModelName = (code: string) =>
  voiceModels.find(model => model.code === code)?.name ?? ''

/** Values of the assets page's query parameter `id`, which selects the initial tab. */
export const assetTabs = { avatars: 1, voices: 3, market: 4 }

export const genders: { value: Gender; label: string }[] = [
  { value: 1, label: '男' },
  { value: 2, label: '女' },
]
