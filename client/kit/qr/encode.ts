const IMAGE_SIZE_PX = 512
const QUIET_ZONE_MODULES = 1

/** A QR code of the text as a square PNG data URL. The encoder is fetched with the first call. */
export async function createQrDataUrl(text: string): Promise<string> {
  const { encode } = await import('uqr')
  const { data: rows, size } = encode(text, { ecc: 'M', border: QUIET_ZONE_MODULES })
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = IMAGE_SIZE_PX
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No drawing surface for the QR code')

  // Black on white in every theme, and edges on whole pixels: cameras need both.
  const edge = (module: number): number => Math.round((module * IMAGE_SIZE_PX) / size)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, IMAGE_SIZE_PX, IMAGE_SIZE_PX)
  context.fillStyle = '#000'
  for (const [y, row] of rows.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (isDark) context.fillRect(edge(x), edge(y), edge(x + 1) - edge(x), edge(y + 1) - edge(y))
    }
  }
  return canvas.toDataURL('image/png')
}
