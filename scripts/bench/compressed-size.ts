import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** Hash in the name of a built file, such as "DgjlXxXo" in "cart-DgjlXxXo.js". */
const fileHash = /(?<=-)[\w-]{8}(?=\.(js|css)\b)/g

/**
 * Replaces the hashes in file names by fixed ones. The original hashes change with every change of
 * the app, and the compressed size with them, by up to 100 bytes. The fixed hashes also differ from
 * each other: with equal ones, the list of all page files would seem 8 KB smaller than it is.
 */
function replaceHashes(code: string): string {
  const hashes = [...new Set(code.match(fileHash))]
  return code.replace(fileHash, hash => {
    const position = String(hashes.indexOf(hash))
    return createHash('sha256').update(position).digest('base64url').slice(0, hash.length)
  })
}

/** Returns the total size of scripts and styles of a build in KB, each compressed by `compress`. */
export async function compressedSize(
  outDir: string,
  paths: Iterable<string>,
  compress: (code: string) => Buffer,
): Promise<number> {
  const files = await Promise.all([...paths].map(path => readFile(join(outDir, path), 'utf8')))
  return files.reduce((sum, code) => sum + compress(replaceHashes(code)).length, 0) / 1000
}
