import { type Ref, watch } from 'vue'

const CLOSING_MS = 300

/** A closing dialog keeps its text until it has gone; one that opens again meanwhile keeps its new text. */
export function afterClosing(isOpen: Readonly<Ref<boolean>>, forget: () => void): void {
  watch(isOpen, (open, _, onCleanup) => {
    if (open) return
    const timer = setTimeout(forget, CLOSING_MS)
    onCleanup(() => clearTimeout(timer))
  })
}
