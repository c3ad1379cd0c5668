/*
 * Opens pages directly by their address, each in a fresh signed-in context, and prints the number
 * and gzipped size of the scripts and styles requested.
 */
import { gzipSync } from 'node:zlib'
import { compressedSize, live, openSignedIn, outDir } from './phone.mjs'

export default async function () {
  for (const path of [
    'addon/saas_supply_chain/pages/goods/detail?goods_id=108',
    'addon/shop/pages/order/list',
    'addon/pay/pages/checkstand/checkstand?orderNo=202601010000000000006001&mold=freshFlower',
  ]) {
    const page = await openSignedIn()
    const files = new Set()
    // The match starts at "assets", which gives a path relative to `outDir`. Other requests add
    // `undefined`, removed below.
    page.on('request', request => files.add(request.url().match(/assets.*\.(js|css)$/)?.[0]))
    await page.goto(live + path, { waitUntil: 'networkidle' })
    files.delete(undefined)
    const size = await compressedSize(outDir, files, gzipSync)
    console.log(
      `${path.split('?')[0]} opened by a link: ${files.size} files, ${size.toFixed(1)} KB of script and style, gzipped`,
    )
    await page.context().close()
  }
}
