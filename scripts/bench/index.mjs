// Benchmarks of the production build: npm run bench, or only some: npm run bench -- home videos
// With --no-build, measures the existing build in dist/bench.
// The simulated phone has a CPU slowed down four times, 60 ms of network latency and 9 Mbit/s.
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
