/** Takes pictures of a page, and sets them on the warm ground that the guides' pictures share. */
import { writeFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'

/** As the guides show a picture, in px. Files have twice as many. */
export const FRAME = { width: 536, height: 290 }
const MARGIN_PX = 22
const QUALITY = 78

interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface Shot {
  png: string
  width: number
  height: number
}
/** A shot on the frame: its corner and scale there, and a part of it that is ringed. */
export interface Placed {
  shot: Shot
  x: number
  y: number
  zoom: number
  ring?: Rect | undefined
}

const GROUND = '#e8e8e8'

async function capture(page: Page, format: 'png' | 'webp', clip: Rect, scale: number): Promise<string> {
  const session = await page.context().newCDPSession(page)
  const options = { format, quality: QUALITY, clip: { ...clip, scale } }
  const { data } = await session.send('Page.captureScreenshot', options)
  await session.detach()
  return data
}

/** No tips and toasts, and a dialog stands on the ground instead of on a dimmed page. */
const TIDY_STYLE = `
  .el-message, .start-tip, .floating-box.is-dark { display: none !important }
  * { outline: none !important }
  .base-dialog-mask { background: ${GROUND} !important }`

/** The test devices and this machine's address get names that a reader might see. */
const TIDY_NAMES = String.raw`
  for (const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT); texts.nextNode(); )
    texts.currentNode.data = texts.currentNode.data
      .replace('Fake Audio Input 1', 'Built-in Microphone')
      .replace('Fake Audio Input 2', 'Headset')
      .replace(/127\.0\.0\.1:\d+/, 'app.rovuze.example')`

export async function shoot(page: Page, part?: Rect): Promise<Shot> {
  await page.mouse.move(0, 0)
  await page.addStyleTag({ content: TIDY_STYLE })
  await page.waitForTimeout(700)
  await page.evaluate(TIDY_NAMES)
  const clip = part ?? { x: 0, y: 0, ...page.viewportSize()! }
  return { png: await capture(page, 'png', clip, 2), width: clip.width, height: clip.height }
}

/** Whole, in the middle of the frame. */
export function centred(shot: Shot): Placed {
  const zoom = (FRAME.height - MARGIN_PX) / shot.height
  return { shot, zoom, x: (FRAME.width - shot.width * zoom) / 2, y: MARGIN_PX / 2 }
}

export const boxOf = async (locator: Locator): Promise<Rect> => (await locator.first().boundingBox())!

/** As near to the part as shows it whole; a part taller than the frame shows its top. */
export function closeUp(shot: Shot, part: Rect, zoom: number, ring?: Rect): Placed {
  const corner = (start: number, length: number, whole: number, frame: number): number => {
    if (whole * zoom + 2 * MARGIN_PX <= frame) return (frame - whole * zoom) / 2
    const wanted = Math.max((frame - length * zoom) / 2, MARGIN_PX / 2) - start * zoom
    return Math.min(MARGIN_PX, Math.max(wanted, frame - MARGIN_PX - whole * zoom))
  }
  const x = corner(part.x, part.width, shot.width, FRAME.width)
  return { shot, zoom, ring, x, y: corner(part.y, part.height, shot.height, FRAME.height) }
}

const at = ({ x, y, width, height }: Rect): string =>
  `position:absolute;left:${x}px;top:${y}px;width:${width}px;height:${height}px;`

function draw({ shot, x, y, zoom, ring }: Placed): string {
  const look = `border-radius:${shot.width < 600 ? 10 : 14}px;box-shadow:0 0 0 1px #0001,0 12px 32px -8px #00000024`
  const box = at({ x, y, width: shot.width * zoom, height: shot.height * zoom })
  const picture = `<img src="data:image/png;base64,${shot.png}" style="${box}${look}">`
  if (!ring) return picture
  const around = at({
    x: x + ring.x * zoom - 4,
    y: y + ring.y * zoom - 4,
    width: ring.width * zoom + 8,
    height: ring.height * zoom + 8,
  })
  return `${picture}<i style="${around}border-radius:22px;box-shadow:0 0 0 2px #ff521d,0 0 0 7px #ff521d30"></i>`
}

/** `canvas` is a blank page to draw on. */
export async function savePicture(canvas: Page, file: string, placed: Placed[], size = FRAME, scale = 2) {
  await canvas.setContent(
    `<div style="${at({ x: 0, y: 0, ...size })}overflow:hidden;background:${GROUND}">${placed.map(draw).join('')}</div>`,
  )
  const data = await capture(canvas, 'webp', { x: 0, y: 0, ...size }, scale)
  writeFileSync(`${file}.webp`, Buffer.from(data, 'base64'))
}

/** The page as it is, for a guide that lays its own picture out. */
export async function saveLayer(page: Page, file: string, width: number, clip?: Rect): Promise<void> {
  const shot = await shoot(page)
  const part = clip ?? { x: 0, y: 0, width: shot.width, height: shot.height }
  writeFileSync(
    `${file}.webp`,
    Buffer.from(await capture(page, 'webp', part, (2 * width) / part.width), 'base64'),
  )
}
