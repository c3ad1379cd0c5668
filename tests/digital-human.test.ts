import { expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { digitalHumans } from '../sandbox/state/cjszr'
import {
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  tapByLabel,
} from './app'

const area = '/addon/cjszr/pages'
const demoMemberId = 1001

/** What the simulated file picker and recorder return next. */
const phone = vi.hoisted(() => ({
  pickedFile: undefined as File | undefined,
  videoSeconds: 20,
  recording: Promise.resolve(undefined as unknown),
}))
vi.mock('@/platform/media', async original => ({
  ...(await original<object>()),
  pickFiles: async () => {
    const file = phone.pickedFile
    return file ? [{ file, url: `blob:${file.name}` }] : []
  },
  videoDuration: async () => phone.videoSeconds,
}))
vi.mock('@/platform/recorder', async original => ({
  ...(await original<object>()),
  startRecording: async () => ({ stop() {}, file: phone.recording }),
}))
vi.mock('@/platform/wechat', async original => ({
  ...(await original<object>()),
  wechatPay: ({ prepayid }: { prepayid: string }) =>
    sandbox.request(`/wechat/${prepayid}`, { method: 'POST' }),
}))

const makeFile = (name: string, size: number) =>
  Object.defineProperty(new File(['x'], name), 'size', { value: size })
const megabyte = 1024 * 1024
const largestVideo = 100 * megabyte
const shownVideo = () => document.querySelector('video')?.src
async function recordVoice() {
  await tapByLabel('开始录音')
  await tapByLabel('停止录音')
}
async function tapTwice(text: string) {
  const target = await see(text)
  await tap(target)
  await tap(target)
}

it('rejects unsuitable videos, clones an avatar only from the displayed video, and follows its progress', async () => {
  const price = 50
  const pointsBefore = digitalHumans.points[demoMemberId]
  const { length: avatarsBefore } = digitalHumans.avatars
  await openApp(`${area}/clone/video`)
  await tap('开始克隆')
  await see('请同意用户协议')
  await tap('关闭')
  await tap(document.querySelector('.van-checkbox')!)
  await see('授权范围')
  await tap('关闭')

  for (const { size, seconds, message } of [
    { size: largestVideo + 1, seconds: 20, message: '视频不能超过100M' },
    { size: megabyte, seconds: 14.9, message: '视频时长不能小于15秒' },
    { size: megabyte, seconds: 0, message: '视频资源异常,请重新选择!' },
  ]) {
    phone.pickedFile = makeFile('unfit.mp4', size)
    phone.videoSeconds = seconds
    await tapByLabel('上传视频')
    await see(message)
  }
  expect(shownVideo()).toBeUndefined()

  phone.pickedFile = makeFile('first.mp4', largestVideo)
  phone.videoSeconds = 15
  await tapByLabel('上传视频')
  await vi.waitFor(() => expect(shownVideo()).toBe('blob:first.mp4'))
  await waitUntilGone('上传中')

  // The upload of the second video fails, so it must not be replaced by the first one.
  phone.pickedFile = makeFile('second.mp4', megabyte)
  refuseOnce('file/video', '存储空间不足')
  await tap('重新上传')
  await see('存储空间不足')
  await type('请输入克隆标题', '我的分身')
  await tap('开始克隆')
  await see('请选择训练模式')
  await tap('商业版Pro')
  await tap(`开始克隆 ${price}点/次`)
  await see('视频上传失败')

  phone.pickedFile = makeFile('third.mp4', megabyte)
  await tap('重新上传')
  await vi.waitFor(() => expect(shownVideo()).toBe('blob:third.mp4'))
  await waitUntilGone('上传中')
  await tapTwice('开始克隆')
  await see('前往视频合成')
  expect(digitalHumans.avatars).toHaveLength(avatarsBefore + 1)
  const [avatar] = digitalHumans.avatars
  expect(avatar.file_url).toContain('third.mp4')
  expect(digitalHumans.points[demoMemberId]).toBe(pointsBefore - price)

  // The notice about an unfinished avatar must disappear if cloning has failed.
  const farFuture = Date.now() * 2
  avatar.due = farFuture
  await tap('前往视频合成')
  await see('新形象尚未克隆完成')
  await tap('查看我的形象')
  await see('我的分身')
  avatar.current_status = 'failed'
  await goBack()
  await waitUntilGone('新形象尚未克隆完成')

  // Once it is finished, the new avatar is selected.
  Object.assign(avatar, { current_status: 'pending', due: 1 })
  await tap('商业版Pro')
  await vi.waitFor(async () =>
    expect((await see('我的分身')).closest('[aria-selected=true]')).not.toBeNull(),
  )
})

it('clones a voice from a recording, and keeps the recording until it has been uploaded', async () => {
  digitalHumans.voices = digitalHumans.voices.filter(({ model }) => model !== 'Pro')
  const { length: voicesBefore } = digitalHumans.voices
  await openApp(`${area}/assets/index?id=3`)
  await tap('极速版')
  await see('您还没有极速版声音资产')
  await tap('去克隆声音')
  await tap('高仿真克隆')
  await waitForPage(`${area}/clone/voice_submit?type=VPro&detuct=30`)

  // The file of a cancelled recording arrives late, and is ignored.
  let finishCancelledRecording!: (recording: unknown) => void
  phone.recording = new Promise(resolve => (finishCancelledRecording = resolve))
  await recordVoice()
  await tap('完成')
  await tap('取消')
  finishCancelledRecording({ file: new File(['x'], 'old.mp3'), url: 'blob:old' })

  // A refused upload keeps the recording, and so does an attempt to leave the page.
  phone.recording = Promise.resolve({ file: new File(['x'], 'new.mp3'), url: 'blob:new' })
  await recordVoice()
  refuseOnce('voice_upload', '网络繁忙')
  await tap('完成')
  await see('网络繁忙')
  await goBack()
  await tap('继续填写')
  await tap('完成')
  await see('new.mp3')
  await goBack()
  await tap('继续填写')

  await type('请输入声音克隆标题', '录音的声音')
  await tap('开始克隆 30点/1次')
  await see('请先勾选协议')
  await tap('《声音克隆协议》')
  await tapTwice('同意并克隆')
  await see('提交成功，系统审核中...')
  await tap('确定')
  await waitForPage(`${area}/clone/voice`)
  expect(digitalHumans.voices).toHaveLength(voicesBefore + 1)
  const [voice] = digitalHumans.voices
  expect(voice).toMatchObject({ title: '录音的声音', model: 'VPro', shenhe: 1 })

  // A tap on the selected tab reloads the voices.
  await goBack()
  await see('录音的声音')
  voice.status = 'failed'
  await tap(document.querySelector('header [role=tablist]:last-child [aria-selected=true]')!)
  await see('已失败')
})

it('offers the new voice if the cloning request got no response, and a new attempt after cloning has failed', async () => {
  await openApp(`${area}/clone/voice_submit?type=3D&detuct=15`)
  await type('请输入声音克隆标题', '没有答复的声音')
  phone.pickedFile = new File(['x'], 'mine.mp3')
  await tap('选择文件上传')
  await tap('上传mp3文件')
  await see('mine.mp3')
  await tap('《声音克隆协议》')
  loseResponseOnce('voice_add')
  await tap('同意并克隆')
  await tap('去查看')
  await see('没有答复的声音')

  // While the only voice is being cloned, the page for voice-overs shows the progress.
  const [newVoice, ...otherVoices] = digitalHumans.voices
  const pendingVoice = { ...newVoice, _id: undefined, status: 'pending' }
  digitalHumans.voices = [pendingVoice]
  await openApp(`${area}/merge/voice`)
  await tap('查看克隆进度')
  await see('克隆中')
  digitalHumans.voices[0].status = 'failed'
  await goBack()
  await see('立即复刻声音')
  digitalHumans.voices = otherVoices
})

it('lists avatars and voices by model with their status, and deletes only the selected one', async () => {
  digitalHumans.settings.avatar_model_pro = 0
  const { length: avatarsBefore } = digitalHumans.avatars
  const { length: voicesBefore } = digitalHumans.voices
  await openApp(`${area}/assets/index`)
  for (const status of ['克隆中', '管理员审核中', '未识别到清晰的正脸', '视频中有多人出镜'])
    await see(status)
  await waitUntilGone('商业版Pro')
  await tapByLabel('更多：带货达人')
  await tap('删除')
  await see('是否删除该视频？')
  await tap('确定')
  await see('删除成功')
  await waitUntilGone('带货达人')
  expect(digitalHumans.avatars).toHaveLength(avatarsBefore - 1)

  await tap('我的音色')
  for (const status of ['克隆中', '已完成', '待审核', '驳回理由: 背景噪音过大', '已失败'])
    await see(status)
  await waitUntilGone('品牌主播')
  await tap('精品版')
  await see('英文旁白')
  await tap('删除')
  await tap('确定')
  await see('您还没有精品版声音资产')
  expect(digitalHumans.voices).toHaveLength(voicesBefore - 1)

  await tap('资产市场')
  await see('正在加班加点研发中')
  expect(digitalHumans.avatars.some(({ title }) => title === '带货达人')).toBe(false)
  expect(digitalHumans.voices.some(({ title }) => title === '英文旁白')).toBe(false)
})

it('reloads models and points that failed to load, on demand', async () => {
  refuseOnce('voice_model_list', '服务繁忙')
  await openApp(`${area}/assets/index`)
  await tap('型号加载失败')
  await see('商业版Pro')

  refuseOnce('get_member_points', '服务繁忙')
  refuseOnce('site_config', '服务繁忙')
  await openApp(`${area}/vipcenter/index`)
  await see('点数说明加载失败')
  await tap('剩余点数加载失败')
  await see('有效期: ')
  await see('点数说明：')
})

it('sells points, adds them once WeChat has received the payment, and lists how they were used', async () => {
  const pointsInPackage = 600
  const pointsAfter = String(digitalHumans.points[demoMemberId] + pointsInPackage)
  await openApp(`${area}/member/index`)
  await tap('剩余点数')
  await tap('月度套餐')
  await tap('立即开通')
  await see('购买月度套餐')
  await tap('微信支付')
  await tapTwice('确认支付')
  await see(pointsAfter)
  await waitForPage(`${area}/vipcenter/index`)

  await goBack()
  await see(pointsAfter)
  await tap('消耗明细')
  await see(`+${pointsInPackage}`)
  await tap('减少')
  await waitUntilGone(`+${pointsInPackage}`)
  await see('-20')
})
