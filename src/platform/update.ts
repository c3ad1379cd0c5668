import { Capacitor, registerPlugin } from '@capacitor/core'

/** Our own native plug-in; a browser and a package without it have none. */
interface UpdatePlugin {
  /** "hot" puts new resources in place of the app's own, "app" hands a whole package to the phone's installer. */
  install(update: { type: 'hot' | 'app'; base64: string }): Promise<void>
}
let plugin: UpdatePlugin | undefined

/** A download that breaks off says so in words for the member. */
export const downloadPackage = (url: string, onProgress?: (percent: number) => void) =>
  download(url, onProgress).catch(cause => {
    throw new Error('下载失败，请检查网络后重试', { cause })
  })

async function download(url: string, onProgress?: (percent: number) => void) {
  const response = await fetch(url)
  const size = Number(response.headers.get('content-length'))
  const parts: Uint8Array<ArrayBuffer>[] = []
  const reader = response.body!.getReader()
  for (let got = 0, part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value)
    got += part.value.length
    if (size) onProgress?.(Math.floor((got / size) * 100))
  }
  return { status: response.status, file: new Blob(parts) }
}

/** Key, signature and file in base64 and bytes: RSA with SHA-256. */
async function isGenuine(file: Blob, signature: string, key: string) {
  const bytes = (base64: string) => Uint8Array.from(atob(base64), letter => letter.charCodeAt(0))
  const algorithm = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' }
  const publicKey = await crypto.subtle.importKey('spki', bytes(key), algorithm, false, ['verify'])
  return crypto.subtle.verify(algorithm, publicKey, bytes(signature), await file.arrayBuffer())
}

const toBase64 = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve((reader.result as string).split(',')[1])
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })

/** Installs nothing that the holder of the key has not signed. */
export async function installPackage(type: 'hot' | 'app', file: Blob, { signature = '', key = '' }) {
  const isSafe = !!signature && !!key && (await isGenuine(file, signature, key).catch(() => false))
  if (!isSafe) throw new Error('安装包校验失败')
  if (!Capacitor.isPluginAvailable('Update')) throw new Error('当前设备不支持安装')
  await (plugin ??= registerPlugin<UpdatePlugin>('Update')).install({ type, base64: await toBase64(file) })
}
