/** Files and pictures handed to the system around the page. */
import { desktopApi } from './desktop'
import { type NativeFile, PHONE_PLUGIN, phonePlugin, type RovaraDirPlatform } from './plugins'

/** Longer argument lists overflow the call stack. */
const SLICE_BYTES = 32768

export async function blobToBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let binary = ''
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(start, start + SLICE_BYTES))
  }
  return btoa(binary)
}

const nativeFile = async (blob: Blob, filename: string, defaultType: string): Promise<NativeFile> => ({
  base64Data: await blobToBase64(blob),
  filename,
  mimeType: blob.type || defaultType,
})

/** Opens the phone's share sheet with the file. */
export async function shareFileNatively(blob: Blob, filename: string): Promise<'shared' | 'cancelled'> {
  const plugin = phonePlugin<RovaraDirPlatform>(PHONE_PLUGIN.rovaraDir)
  if (!plugin) throw new Error('native_share_unavailable')
  const answer = await plugin.shareFile(await nativeFile(blob, filename, 'application/octet-stream'))
  return answer.shared ? 'shared' : 'cancelled'
}

/** Puts a picture on the system's clipboard; false when it is not there afterwards. */
export async function copyImageNatively(image: Blob, filename: string): Promise<boolean> {
  const api = desktopApi()
  if (api?.copyImageToClipboard) return api.copyImageToClipboard(await blobToBase64(image))
  const plugin = phonePlugin<RovaraDirPlatform>(PHONE_PLUGIN.rovaraDir)
  if (!plugin) return false
  return (await plugin.copyImage(await nativeFile(image, filename, 'image/png'))).copied === true
}
