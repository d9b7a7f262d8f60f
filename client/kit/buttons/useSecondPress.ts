import { watch, type WatchSource } from 'vue'

/** So soon after a button has changed, nobody has read what it does now. */
const UNREAD_MS = 1200
/** Whoever is unsure whether a press was heard presses again by then. Later changes come from elsewhere. */
const UNSURE_MS = 20_000
/** A hand that stays where it is moves the pointer no further. */
const IN_PLACE_PX = 10

interface SecondPress {
  onClickCapture(click: MouseEvent): void
  onKeydown(press: KeyboardEvent): void
}

/**
 * For buttons that make way for others, or change what they do, when they are pressed. Whoever presses twice, unsure
 * whether the first press was heard, means the same by both: the second one is dropped. To be bound with `v-bind`.
 */
export function useSecondPress(meaning: WatchSource): SecondPress {
  let changedAt = Number.NEGATIVE_INFINITY
  let last: { x: number; y: number; at: number } | null = null
  watch(meaning, () => (changedAt = performance.now()), { flush: 'post' })
  return {
    onClickCapture(click) {
      // A key has no place, and what a browser gives for it differs.
      const { x, y } = click.detail === 0 ? { x: 0, y: 0 } : click
      const [before, at] = [last, performance.now()]
      last = { x, y, at }
      if (!before || at - before.at > UNSURE_MS || at - changedAt > UNREAD_MS) return
      if (Math.hypot(x - before.x, y - before.y) > IN_PLACE_PX) return
      click.preventDefault()
      click.stopImmediatePropagation()
    },
    onKeydown({ key }) {
      // Any other key, such as Tab, leads to another button on purpose.
      if (key !== 'Enter' && key !== ' ') last = null
    },
  }
}
