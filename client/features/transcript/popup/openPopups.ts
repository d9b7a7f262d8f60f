/** The popups that are open, so that keys and clicks reach the right one. */
export interface OpenPopup {
  /** Its own boxes: the trigger and the popup. */
  contains(target: Node): boolean
  readonly parent: OpenPopup | null
  close(returnFocus: boolean): void
}

const open: OpenPopup[] = []

const isInside = (popup: OpenPopup, target: Node): boolean =>
  open.some((one) => {
    for (let at: OpenPopup | null = one; at; at = at.parent) {
      if (at === popup) return one.contains(target)
    }
    return false
  })

function onPointerDown({ target }: PointerEvent): void {
  if (!(target instanceof Node)) return
  for (const popup of [...open].reverse()) if (!isInside(popup, target)) popup.close(false)
}

function onKeyDown(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented) return
  event.preventDefault()
  event.stopPropagation()
  open.at(-1)?.close(true)
}

/** Counts the popup as open until the returned function is called. */
export function trackPopup(popup: OpenPopup): () => void {
  if (open.length === 0) {
    document.addEventListener('pointerdown', onPointerDown, true)
    document.addEventListener('keydown', onKeyDown, true)
  }
  open.push(popup)
  return () => {
    const at = open.indexOf(popup)
    if (at >= 0) open.splice(at, 1)
    if (open.length > 0) return
    document.removeEventListener('pointerdown', onPointerDown, true)
    document.removeEventListener('keydown', onKeyDown, true)
  }
}
