/** Two presses within this time are one to whoever presses. */
const SAME_PRESS_MS = 500

/**
 * Whoever presses Enter twice, unsure whether the first press was heard, means the same by both. But the first may
 * have opened a menu or closed a dialog, and the second would press whatever has the focus since: it is dropped.
 */
export function dropSecondEnter(): void {
  let last: { target: EventTarget | null; at: number } | undefined

  const onKey = (press: KeyboardEvent): void => {
    const { key, repeat, target, timeStamp } = press
    // Any other key, such as Tab, leads to another control on purpose.
    if (key !== 'Enter' && !(key === ' ' && target instanceof HTMLButtonElement))
      return void (last = undefined)
    const isMeantElsewhere = last !== undefined && last.target !== target
    if (!last || !isMeantElsewhere || (!repeat && timeStamp - last.at > SAME_PRESS_MS)) {
      last = { target, at: timeStamp }
      return
    }
    last.at = timeStamp
    press.preventDefault()
    press.stopImmediatePropagation()
  }
  window.addEventListener('keydown', onKey, { capture: true })
  window.addEventListener('pointerdown', () => (last = undefined), { capture: true })
}
