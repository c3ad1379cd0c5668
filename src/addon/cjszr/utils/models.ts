import type { ModelConfig } from '../api'

/** The server's models: the name on screens, and where their switch and prices stand in its settings. */
export const avatarModels = [
  { code: 'V7', name: '标准版V7', offered: 'avatar_model_bz', price: 'kd_am_bz', secondPrice: 'kd_video_bz' },
  { code: 'Pro', name: '商业版Pro', offered: 'avatar_model_pro', price: 'kd_am_pro', secondPrice: 'kd_video_pro' },
  { code: 'VPro', name: '高仿真VPro', offered: 'avatar_model_vpro', price: 'kd_am_vpro', secondPrice: 'kd_video_vpro' },
] as const
export const voiceModels = [
  { code: 'V7', name: '标准版', offered: 'voice_model_v7', price: 'kd_vm_v7' },
  { code: 'Pro', name: '极速版', offered: 'voice_model_pro', price: 'kd_vm_pro' },
  { code: '3D', name: '精品版', offered: 'voice_model_3d', price: 'kd_vm_3d' },
  { code: 'VPro', name: '高仿真', offered: 'voice_model_vpro', price: 'kd_vm_vpro' },
] as const

/** The models that the server offers at present; none before its settings are there. */
export const offered = <Model extends { offered: keyof ModelConfig }>(models: readonly Model[], config?: ModelConfig) =>
  models.filter(model => Number(config?.[model.offered]) === 1)

export const voiceModelName = (code: string) => voiceModels.find(model => model.code === code)?.name ?? ''
