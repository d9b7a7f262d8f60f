/*
 * Keeps the single hint of the page in module state: the directive stores a text for each element,
 * and pointer or focus events start one shared timer that publishes it. Every new show cancels the
 * one before, so two hints never stand side by side.
 */
import { computed, type Directive, shallowRef } from 'vue'
import { isMobile } from '@/core/platform'

const DELAY_MS = 200

interface Hint {
  anchor: HTMLElement
  text: string
}

const current = shallowRef<Hint | null>(null)
/** What the one bubble of the page shows. */
export const currentHint = computed(() => current.value)

const texts = new WeakMap<HTMLElement, string>()
let timer: ReturnType<typeof setTimeout> | undefined

function hide(): void {
  clearTimeout(timer)
  current.value = null
}

function show(anchor: HTMLElement, delay: number): void {
  hide()
  timer = setTimeout(() => {
    // Read only when the timer fires, so a text changed during the 200 ms counts, and an empty one
    // shows nothing.
    const text = texts.get(anchor)
    if (text) current.value = { anchor, text }
  }, delay)
}

const onPointerEnter = (event: PointerEvent): void => {
  if (event.pointerType !== 'touch' && !isMobile()) show(event.currentTarget as HTMLElement, DELAY_MS)
}
const onFocus = (event: FocusEvent): void => {
  const anchor = event.currentTarget as HTMLElement
  // Leaves out focus that the browser would not mark, such as that of a mouse click on a button.
  if (anchor.matches(':focus-visible')) show(anchor, 0)
}

/** A dark hint below a control, for pointers that can hover and for the keyboard. It names nothing. */
export const vHint: Directive<HTMLElement, string | undefined> = {
  mounted(element, { value }) {
    texts.set(element, value ?? '')
    element.addEventListener('pointerenter', onPointerEnter)
    element.addEventListener('focus', onFocus)
    for (const end of ['pointerleave', 'pointerdown', 'blur']) element.addEventListener(end, hide)
  },
  updated(element, { value }) {
    texts.set(element, value ?? '')
    if (current.value?.anchor !== element) return
    // A new object, because a shallowRef does not notice a changed field.
    if (value) current.value = { anchor: element, text: value }
    else hide()
  },
  unmounted(element) {
    if (current.value?.anchor === element) hide()
  },
}
