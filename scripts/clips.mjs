// Generates the sandbox's short videos from emojis (needs ffmpeg): node scripts/clips.mjs
import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const folder = 'sandbox/clips'
const emojis = join(
  dirname(createRequire(import.meta.url).resolve('@lobehub/fluent-emoji-3d/package.json')),
  'assets',
)
const fileOf = emoji =>
  join(emojis, `${[...emoji].map(sign => sign.codePointAt(0).toString(16)).join('-')}.webp`)
const grounds = [
  '0x0a9e94 0x5cd6b0',
  '0xff4d85 0xff9bb0',
  '0x2474ff 0x5cc4ff',
  '0xff7a12 0xffbe4d',
  '0x7857ff 0xb98aff',
  '0x4350d0 0x8b96ff',
]
const clips = JSON.parse(readFileSync(`${folder}/clips.json`, 'utf8'))

Object.entries(clips).forEach(([name, { things, wide }], at) => {
  const [first, second] = [...new Intl.Segmenter().segment(things)].map(({ segment }) =>
    fileOf(segment),
  )
  if (![first, second].every(existsSync)) throw new Error(`no picture for ${things}`)
  const [width, height] = wide ? [854, 480] : [480, 854]
  const [from, to] = grounds[at % grounds.length].split(' ')
  const size = 300
  const tone = 262 * 2 ** ((at % 6) / 6)
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    `gradients=s=${width}x${height}:c0=${from}:c1=${to}:x0=0:y0=0:x1=${width}:y1=${height}:speed=0.00001:r=24:d=6`,
    '-loop',
    '1',
    '-i',
    first,
    '-loop',
    '1',
    '-i',
    second,
    '-f',
    'lavfi',
    '-i',
    `aevalsrc='0.3*sin(2*PI*t*${tone}*pow(1.25,mod(floor(t*2),4)))*exp(-5*mod(t,0.5))':s=44100:d=6`,
    '-filter_complex',
    `[1]scale=${size}:-1[one];[2]scale=${size / 2}:-1[two];
      [0][one]overlay=x='(W-w)/2+24*sin(t*PI/3)':y='(H-h)/2-30*abs(sin(t*PI))'[scene];
      [scene][two]overlay=x='(W-w)/2+${size * 0.62}*cos(t*PI/3+${at})':y='(H-h)/2+${wide ? 110 : 260}*sin(t*PI/3+${at})'`,
    '-t',
    '6',
    '-c:v',
    'libx264',
    '-preset',
    'veryslow',
    '-crf',
    '31',
    '-pix_fmt',
    'yuv420p',
    '-c:a',
    'aac',
    '-b:a',
    '40k',
    '-movflags',
    '+faststart',
    `${folder}/${name}.mp4`,
  ])
  // Save one frame per second, side by side in one picture.
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-i',
    `${folder}/${name}.mp4`,
    '-vf',
    'fps=1:start_time=0:round=up,tile=6x1',
    '-frames:v',
    '1',
    '-quality',
    '60',
    `${folder}/${name}.webp`,
  ])
})
