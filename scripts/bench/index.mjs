// Measures the production build: npm run bench, or only some figures: npm run bench -- home videos
// (with --no-build those of the build that dist/bench already holds).
// Chromium's processor is slowed four times, the network has 60 ms of delay and 9 Mbit/s.
import { stop } from './phone.mjs'

const figures = [
  'left-behind',
  'link',
  'goods',
  'start',
  'letter',
  'answer',
  'long-list',
  'cart',
  'blocks',
  'late-parts',
  'videos',
  'home',
]

const asked = process.argv.slice(2).filter(word => !word.startsWith('--'))
for (const name of asked.length ? asked : figures) await (await import(`./${name}.mjs`)).default()
await stop()
