import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { live, openSignedIn, outDir } from './phone.mjs'

export default async function () {
  for (const path of [
    'addon/saas_supply_chain/pages/goods/detail?goods_id=108',
    'addon/shop/pages/order/list',
    'addon/pay/pages/checkstand/checkstand?orderNo=202601010000000000006001&mold=freshFlower',
  ]) {
    const page = await openSignedIn()
    const files = new Set()
    page.on('request', request => files.add(request.url().match(/assets.*\.(js|css)$/)?.[0]))
    await page.goto(live + path, { waitUntil: 'networkidle' })
    files.delete(undefined)
    const sizes = await Promise.all(
      [...files].map(async file => gzipSync(await readFile(join(outDir, file))).length),
    )
    const size = Math.round(sizes.reduce((sum, one) => sum + one) / 1000)
    console.log(
      `${path.split('?')[0]} opened by a link: ${files.size} files, ${size} KB of script and style, gzipped`,
    )
    await page.context().close()
  }
}
