import { expect, it, vi } from 'vitest'
import { digitalHumans } from '../sandbox/state/cjszr'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  delayRequest,
} from './app'

const area = '/addon/cjszr/pages'
const demo = 1001
/** Finishes all pending jobs, as if some time had passed. */
const finishAll = () =>
  [...digitalHumans.speeches, ...digitalHumans.videos].forEach(row => row.due && (row.due = 1))
const label = (name: string) =>
  vi.waitFor(
    () =>
      [...document.querySelectorAll(`[aria-label^="${name}"]`)].find(
        one => !one.closest('[style*="display: none"]'),
      ) ?? Promise.reject(new Error(name)),
  )
/** Taps a second time before the first tap has got a response. */
async function tapTwice(text: string) {
  const target = await see(text)
  await tap(target)
  await tap(target)
}
const pickAudio = () =>
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', {
      value: [new File(['x'.repeat(48000)], '自己说.mp3', { type: 'audio/mpeg' })],
    })
    this.onchange?.(new Event('change'))
  })

it('writes a text and converts it to speech, charges for each once, and closes only the page that requested it', async () => {
  const copies = digitalHumans.copies.length
  const points = digitalHumans.points[demo]
  await openApp(`${area}/gpt/index`)
  await tap('点击立即生成')
  await see('请输入文案主题')
  await type('请输入文案主题', '龙井茶')
  await tapTwice('点击立即生成')
  await see('点击再次生成')
  expect(digitalHumans.copies).toHaveLength(copies + 1)
  const written = document.querySelectorAll('textarea')[1].value
  await see(`扣${points - digitalHumans.points[demo]}点`)

  await tap('合成音频')
  await waitForPage(`${area}/merge/voice`)
  await tap('生成音频')
  await see('请选择音色')
  await tap('我的声音')
  const speeches = digitalHumans.speeches.length
  await tapTwice('生成音频')
  await see('生成成功')
  await tapTwice('生成中')
  expect(digitalHumans.speeches).toHaveLength(speeches + 1)
  expect(digitalHumans.speeches[0].content).toBe(written)
  // The page closes automatically after a delay. If the member opens another page before that, the
  // other page must stay open.
  await tap('克隆音色')
  await sleep(2100)
  expect(currentPage()).toContain(`${area}/clone/voice`)
  await goBack()
  await tap('我的声音')
  await tap('生成音频')
  await waitForPage(`${area}/gpt/index`)
})

it("speaks a record's text without its HTML, and stays on the page while the speech is under review", async () => {
  digitalHumans.copies.splice(1)
  digitalHumans.copies[0].content = '<h2>春茶</h2><p>清香 &amp; 回甘<br>第二行</p>'
  await openApp(`${area}/gpt/list`)
  await tap('合成音频')
  await waitForPage(`${area}/merge/voice?text=春茶\n清香 & 回甘\n第二行`)
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await server(url, init)
    return url.includes('add_voice_task')
      ? Response.json({ ...(await reply.json()), msg: 'ADD_SUCCESS_NEED_SHENHE' })
      : reply
  })
  await tap('我的声音')
  await tap('生成音频')
  await see('合成成功，正在审核中')
  await see('生成音频')
  expect(digitalHumans.speeches[0].content).toBe('春茶\n清香 & 回甘\n第二行')
})

it('generates a talking video from an audio file once there are enough points, and plays and deletes it', async () => {
  const points = digitalHumans.points[demo]
  digitalHumans.points[demo] = 2
  await openApp(`${area}/merge/video`)
  await tap('带货达人')
  await tap('生成视频')
  await see('请输入视频标题')
  await type('请输入视频标题', '龙井口播')
  await tap('生成视频')
  await see('请上传音频文件')
  pickAudio()
  await tap('点击上传音频文件')
  await see('自己说.mp3')
  await tap('生成视频')
  await see('点数不足')
  digitalHumans.points[demo] = points
  const videos = digitalHumans.videos.length
  await tapTwice('生成视频')
  await waitForPage(`${area}/works/index?video_id=`)
  await see('龙井口播')
  expect(digitalHumans.videos).toHaveLength(videos + 1)
  expect(digitalHumans.points[demo]).toBe(points - 3)

  finishAll()
  await tap('我的作品')
  await tap(await label('播放龙井口播'))
  await vi.waitFor(() =>
    expect(document.querySelector('video')?.src).toContain(digitalHumans.videos[0].video_url),
  )
  await tap('关闭')
  await tap(await label('更多'))
  await tap('删除')
  await tap('确定')
  await waitUntilGone('龙井口播')
  expect(digitalHumans.videos).toHaveLength(videos)
})

it("uses a speech from the history, and shows the price of the selected avatar's model", async () => {
  Object.assign(digitalHumans.settings, { kd_video_bz: 1, kd_video_pro: 7 })
  const chosen = digitalHumans.speeches.find(({ _audio_url }) => _audio_url)!
  chosen.content = '周末来逛市集'
  await openApp(`${area}/merge/video`)
  await tap('带货达人')
  await tap('商业版Pro')
  await see('生成视频 1点/秒')
  await type('请输入视频标题', '市集')
  await tap('标准驱动')
  await tap('合成音频')
  await tap('历史音频')
  await tap(chosen.content)
  await tap('确认选择')
  await see('重新合成音频')
  const server = fetch
  const sent = vi.fn()
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (!url.includes('add_video_task')) return server(url, init)
    sent(JSON.parse(String(init!.body)))
    return Response.json({ code: 3, msg: 'E3', data: null })
  })
  await tap('生成视频')
  await see('视频生成失败')
  expect(sent).toHaveBeenCalledWith(
    expect.objectContaining({
      voice_type: 3,
      audio_id: chosen.id,
      audio_oss_url: '',
      avatar_open_id: expect.stringContaining('avatar_'),
    }),
  )
  await see('生成视频 1点/秒')
})

it('selects a newly generated speech once it can be played, and keeps it if no other one is selected', async () => {
  await openApp(`${area}/merge/video`)
  await tap('标准驱动')
  await tap('合成音频')
  // An older speech is selected meanwhile.
  await tap('历史音频')
  await tap(digitalHumans.speeches[0].content)
  await tap('合成音频')
  await type('请输入您的配音文案', '新茶上市')
  await tap('我的声音')
  await tap('生成音频')
  const line = await vi.waitFor(
    () =>
      document.querySelector('article [aria-pressed=true]') ??
      Promise.reject(new Error('no choice')),
    12000,
  )
  expect(line.textContent).toContain('新茶上市')
  await tap('确认选择')
  await see('新茶上市')
  await tap('重新合成音频')
  await tap('历史音频')
  await tap('确认选择')
  await see('新茶上市')

  // Select a speech before it has been generated.
  const late = Object.assign(digitalHumans.speeches[1], {
    content: '茶园开放',
    _audio_url: undefined,
    due: Date.now() * 2,
  })
  await tap('重新合成音频')
  await tap('历史音频')
  await tap(late.content)
  finishAll()
  await tap('历史音频')
  await vi.waitFor(async () =>
    expect((await see(late.content)).closest('article')!.querySelector('.van-loading')).toBeNull(),
  )
  await tap('确认选择')
  await see(late.content)
  await label('播放')

  // Select a speech right after requesting it, before it even appears in the list.
  const release = delayRequest('voice_merge_list')
  await tap('重新合成音频')
  await type('请输入您的配音文案', '夜市开张')
  await tap('我的声音')
  await tap('生成音频')
  await tap('确认选择')
  await waitForPage(`${area}/merge/video`)
  await see('夜市开张')
  expect(document.querySelector('[aria-label=播放]')).toBeNull()
  release()
  await label('播放')

  // The member selects a speech that is not finished yet, and then a finished one. The second must
  // stay selected when the first is finished.
  const ready = digitalHumans.speeches[0]
  Object.assign(late, { _audio_url: undefined, due: Date.now() * 2 })
  await tap('重新合成音频')
  await tap('历史音频')
  await tap(late.content)
  const server = fetch
  const releaseLate = delayRequest('voice_merge_list')
  await tap('确认选择')
  await see(late.content)
  vi.stubGlobal('fetch', server)
  await tap('重新合成音频')
  await tap('历史音频')
  await tap(ready.content)
  await tap('确认选择')
  finishAll()
  releaseLate()
  // Once the list has loaded, the delayed response has arrived, too.
  await tap('重新合成音频')
  await tap('历史音频')
  await see(late.content)
  await tap('确认选择')
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  await tap('试听')
  expect((play.mock.contexts[0] as HTMLMediaElement).src).toContain(ready._audio_url)
})
