/** Calls that reach the system around the application: its clipboard and its other programs. */
import { clipboard, ClipboardItem, nativeImage } from 'electron'
import { SHELL_CALL } from '@shared/shellCalls'
import type { Shell } from '../shell'
import { openExternally } from '../window/addresses'

export function serveSystemCalls({ channels }: Shell): void {
  channels.answer(SHELL_CALL.OPEN_EXTERNAL_URL, (_event, address) => openExternally(address))
  channels.answer(
    SHELL_CALL.WRITE_TO_CLIPBOARD,
    async (_event, text): Promise<true> => {
      // A wrong type is an error here, while the image call below answers false for unusable
      // input; callers have to handle both ways.
      if (typeof text !== 'string') throw new TypeError('Invalid clipboard text')
      await clipboard.writeText(text)
      return true
    },
    { failure: '写入剪贴板失败:' },
  )
  channels.answer(
    SHELL_CALL.COPY_IMAGE_TO_CLIPBOARD,
    async (_event, base64) => {
      // Rejects a missing or blank string before anything is decoded.
      if (typeof base64 !== 'string' || !base64.trim()) return false
      const image = nativeImage.createFromBuffer(Buffer.from(base64, 'base64'))
      // Bytes that are no readable image give an empty image and not an exception, so this test is
      // what catches them.
      if (image.isEmpty()) return false
      // The image is encoded again as PNG whatever format came in, so that the bytes match the
      // type declared for the clipboard item.
      const png = new Blob([new Uint8Array(image.toPNG())], { type: 'image/png' })
      await clipboard.write([new ClipboardItem({ 'image/png': png })])
      return true
    },
    { failure: '写入图片到剪贴板失败:' },
  )
}
