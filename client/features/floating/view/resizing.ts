/** The window has no frame, so its edges are the page's to move. */
import { onScopeDispose } from 'vue'
import { desktopApi } from '@/core/platform'
import { PIP_MIN_SIZE, type PipBounds } from '@shared/desktop/floatingWindow'

export const DIRECTIONS = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const
export type Direction = (typeof DIRECTIONS)[number]

const KEY_STEP_PX = 16
const ARROWS: Record<string, [dx: number, dy: number]> = {
  ArrowLeft: [-KEY_STEP_PX, 0],
  ArrowRight: [KEY_STEP_PX, 0],
  ArrowUp: [0, -KEY_STEP_PX],
  ArrowDown: [0, KEY_STEP_PX],
}

/** The opposite edges stay where they are. */
function resizeBounds(from: PipBounds, direction: Direction, dx: number, dy: number): PipBounds {
  // Gives 1 or 0, so a corner such as 'ne' acts on both axes and a plain edge ignores the other
  // one.
  const moves = (edge: string): number => Number(direction.includes(edge))
  const width = Math.max(from.width + dx * (moves('e') - moves('w')), PIP_MIN_SIZE.width)
  const height = Math.max(from.height + dy * (moves('s') - moves('n')), PIP_MIN_SIZE.height)
  // The position follows from the clamped size, not from the pointer. With a minimum width of 200,
  // dragging 'w' by 150 on a 300 wide window gives 200 and moves x by 100, not 150, so the right
  // edge holds.
  return {
    x: from.x + moves('w') * (from.width - width),
    y: from.y + moves('n') * (from.height - height),
    width,
    height,
  }
}

/**
 * The null makes a failed read look like absent bounds, which callers skip.
 */
function warn(error: unknown): null {
  console.error('[macPip] Failed to resize PiP window:', error)
  return null
}
const readBounds = async (): Promise<PipBounds | null> =>
  (await desktopApi()?.getMacPipBounds?.().catch(warn)) ?? null
const sendBounds = (bounds: PipBounds): void => void desktopApi()?.setMacPipBounds?.(bounds).catch(warn)

/** Listens from the press on: the pointer may be released before the shell has told the bounds. */
function followDrag(press: PointerEvent, direction: Direction): AbortController {
  const drag = new AbortController()
  const { signal } = drag
  let from: PipBounds | null = null
  let unsent: PointerEvent | null = null
  let frame = 0

  function sendNewest(): void {
    // A pending frame is dropped because this also runs on release and when the bounds arrive. The
    // zero lets the next move schedule again.
    cancelAnimationFrame(frame)
    frame = 0
    // Until the bounds are known the newest move is kept, and it is sent once they arrive, even
    // after the release.
    if (!from || !unsent) return
    // Measured in screen coordinates from the press, since the page's own origin shifts when the
    // left or top edge moves.
    sendBounds(resizeBounds(from, direction, unsent.screenX - press.screenX, unsent.screenY - press.screenY))
    unsent = null
  }
  function move(event: PointerEvent): void {
    unsent = event
    frame ||= requestAnimationFrame(sendNewest)
  }

  window.addEventListener('pointermove', move, { signal })
  for (const end of ['pointerup', 'pointercancel'])
    window.addEventListener(end, () => drag.abort(), { signal })
  // Sends the last move at once instead of losing it with the cancelled frame.
  signal.addEventListener('abort', sendNewest)
  void readBounds().then((bounds) => {
    from = bounds
    sendNewest()
  })
  return drag
}

export function useResizing() {
  let drag: AbortController | undefined
  onScopeDispose(() => drag?.abort())
  return {
    resizeByPointer(press: PointerEvent, direction: Direction): void {
      drag?.abort()
      drag = followDrag(press, direction)
    },
    async resizeByKey({ key }: KeyboardEvent, direction: Direction): Promise<void> {
      const step = ARROWS[key]
      // Other keys give undefined and never ask for the bounds. ArrowLeft on 'w' widens by 16, on
      // 'e' it narrows by 16.
      const from = step && (await readBounds())
      if (from) sendBounds(resizeBounds(from, direction, ...step))
    },
  }
}
