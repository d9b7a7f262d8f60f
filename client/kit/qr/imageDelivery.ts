/** The page's own ways to hand an image on: clipboard, share sheet, download. */
const PNG = 'image/png'

/**
 * Splits at the first comma and decodes the rest: `data:image/png;base64,AAEC` becomes the bytes
 * 0, 1, 2 with the type `image/png`. An empty payload or a header without `;base64` throws.
 */
export function qrDataUrlToBlob(dataUrl: string): Blob {
  const [, header = '', payload] = /^([^,]*),(.+)$/s.exec(dataUrl) ?? []
  if (!payload || !header.includes(';base64')) throw new Error('Invalid QR image data')
  // `atob` returns one character per byte, so the character codes are the bytes themselves.
  const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0))
  return new Blob([bytes], { type: /^data:([^;]+)/.exec(header)?.[1] ?? PNG })
}

/**
 * Throws where the browser can't write images, which lets the caller fall back to copying text.
 */
export async function writeImageToClipboard(image: Blob): Promise<void> {
  if (!navigator.clipboard?.write || typeof ClipboardItem === 'undefined') {
    throw new Error('Image clipboard is unavailable')
  }
  await navigator.clipboard.write([new ClipboardItem({ [image.type || PNG]: image })])
}

/** False where files can't be shared; a dismissed sheet rejects with an `AbortError`. */
export async function shareImageFile(image: Blob, filename: string): Promise<boolean> {
  if (!navigator.share || !navigator.canShare) return false
  const files = [new File([image], filename, { type: image.type || PNG })]
  // A browser may share text and still refuse files, so this very file is put to the question.
  if (!navigator.canShare({ files })) return false
  await navigator.share({ files, title: filename })
  return true
}

export function downloadDataUrl(dataUrl: string, filename: string): void {
  // The link is in the document just for the click and leaves nothing behind.
  const link = Object.assign(document.createElement('a'), { href: dataUrl, download: filename, hidden: true })
  document.body.append(link)
  link.click()
  link.remove()
}
