import type { Context } from 'hono'
import { readFileSync } from 'node:fs'
import sharp from 'sharp'
import { server } from './answer'
import clips from './clips/clips.json'

/**
 * Short videos on the image host, named after their subject. `scripts/clips.mjs` generates them.
 */
export type Clip = keyof typeof clips
export const clipPath = (name: Clip) => `upload/video/${name}.mp4`
/** Returns the emoji that a clip shows, and whether it is in landscape format. */
export const clipScene = (name: Clip): { things: string; wide?: boolean } => clips[name]
/** The default video. */
export const demoVideo = clipPath('tea')

/**
 * Sends a file, or the part of it that the `range` header requests. Without partial responses, a
 * player cannot jump to another position.
 */
export function sendMedia(c: Context, bytes: Uint8Array<ArrayBuffer>, type: string) {
  const headers = {
    'content-type': type,
    'accept-ranges': 'bytes',
    'cache-control': 'max-age=3600',
  }
  const [, start = '', end = ''] = /^bytes=(\d*)-(\d*)$/.exec(c.req.header('range') ?? '') ?? []
  if (!start) return c.body(bytes, 200, headers)
  const lastByte = Math.min(end ? Number(end) : Infinity, bytes.length - 1)
  return c.body(bytes.slice(Number(start), lastByte + 1), 206, {
    ...headers,
    'content-range': `bytes ${start}-${lastByte}/${bytes.length}`,
  })
}

/**
 * Returns one frame of a clip. The .webp file beside a clip has a frame for each of its six
 * seconds, side by side.
 */
async function clipFrame(name: Clip, milliseconds: number) {
  const [width, height] = clipScene(name).wide ? [854, 480] : [480, 854]
  const second = Math.min(5, Math.floor(milliseconds / 1000))
  const frame = await sharp(`sandbox/clips/${name}.webp`)
    .extract({ left: width * second, top: 0, width, height })
    .webp()
    .toBuffer()
  return new Uint8Array(frame)
}
server.get('/upload/video/:file', async c => {
  const name = c.req.param('file').replace('.mp4', '') as Clip
  if (!(name in clips)) return c.notFound()
  // `?x-oss-process=video/snapshot,t_3000` requests the frame at three seconds.
  const [, time] = /t_(\d+)/.exec(c.req.query('x-oss-process') ?? '') ?? []
  if (time)
    return c.body(await clipFrame(name, Number(time)), 200, { 'content-type': 'image/webp' })
  return sendMedia(c, new Uint8Array(readFileSync(`sandbox/clips/${name}.mp4`)), 'video/mp4')
})
