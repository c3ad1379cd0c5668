import { expect, it } from 'vitest'
import { readMediaKind, removeVideoMetadata } from './mediaFormat'

/** Creates a box of an MP4 or MOV file. */
function box(type: string, ...content: (Buffer | string)[]) {
  const body = Buffer.concat([type, ...content].map(part => Buffer.from(part)))
  return Buffer.concat([Buffer.from([0, 0, 0, 4 + body.length]), body])
}
/** Creates a box with a 64-bit size, as for videos of several gigabytes. */
function largeBox(type: string, ...content: Buffer[]) {
  const body = Buffer.concat(content)
  const size = Buffer.from([0, 0, 0, 0, 0, 0, 0, 16 + body.length])
  return Buffer.concat([Buffer.from([0, 0, 0, 1]), Buffer.from(type), size, body])
}
const trackOf = (kind: string) => box('trak', box('mdia', box('hdlr', '\0'.repeat(8), kind)))
const fileOf = (...parts: (Buffer | string)[]) =>
  new File([Buffer.concat(parts.map(part => Buffer.from(part)))], 'a')

it('overwrites the metadata of a video, which contain the position', async () => {
  const position = Buffer.from('+31.2304+121.4737/')
  const zeros = Buffer.alloc(position.length)
  const createVideo = (...metadata: Buffer[]) =>
    fileOf(
      box('ftyp', 'qt  '),
      largeBox('mdat', Buffer.from('media')),
      largeBox('moov', trackOf('vide'), ...metadata),
    )
  const video = createVideo(box('udta', position), largeBox('meta', position))
  const cleanVideo = createVideo(box('free', zeros), largeBox('free', zeros))
  expect(await (await removeVideoMetadata(video)).text()).toBe(await cleanVideo.text())
})

it.each([
  {
    content: 'a video',
    file: fileOf(box('moov', trackOf('soun'), trackOf('vide'))),
    kind: 'video',
  },
  {
    content: 'an M4A sound',
    file: fileOf(box('ftyp'), box('moov', trackOf('soun'))),
    kind: 'sound',
  },
  {
    content: 'an MP3 frame',
    file: fileOf(Buffer.from('fffb90640000000000', 'hex')),
    kind: 'sound',
  },
  { content: 'a WAV sound', file: fileOf('RIFF\n\n\n\nWAVEfmt '), kind: 'sound' },
  {
    content: 'an AIFF sound, which only iPhones play',
    file: fileOf('FORM\n\n\n\nAIFF'),
    kind: 'sound',
  },
  { content: 'an incomplete video', file: fileOf(box('ftyp', 'isom'), '\0\0\x7f\0mdat') },
  { content: 'a text', file: fileOf('<!DOCTYPE html>') },
  { content: 'a text in UTF-16', file: fileOf(Buffer.from('\ufeff文件不存在或已删除', 'utf16le')) },
  { content: 'nothing', file: fileOf() },
])('recognises the content of a file, whatever its name: $content', async ({ file, kind }) => {
  expect(await readMediaKind(file)).toBe(kind)
})
