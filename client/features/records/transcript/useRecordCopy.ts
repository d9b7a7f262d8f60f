/**
 * Copying leaves nothing out: neither paragraphs that aren't drawn yet, nor what stands in a field, which is
 * no text of the page to the browser.
 */
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

type ElementRef = Readonly<Ref<HTMLElement | null>>

export function useRecordCopy(view: ElementRef, rest: ElementRef, drawAll: () => void): void {
  function drawSelected(): void {
    const element = view.value
    if (!element || !rest.value || !document.getSelection()?.containsNode(rest.value, true)) return
    drawAll()
    // What comes in now would be skipped until the next frame, and Firefox copies nothing that it skips.
    element.classList.add('is-copied')
    requestAnimationFrame(() => element.classList.remove('is-copied'))
  }
  function copy(event: ClipboardEvent): void {
    const fields = [...(view.value?.querySelectorAll('textarea') ?? [])]
    if (fields.length === 0 || !event.clipboardData) return
    const plain = String(document.getSelection())
    const texts = fields.map(({ value }) => new Text(value))
    fields.forEach((field, at) => field.after(texts[at]!))
    const text = String(document.getSelection())
    for (const one of texts) one.remove()
    if (text === plain) return
    event.clipboardData.setData('text/plain', text)
    event.preventDefault()
  }

  // What this changes is in the page before the next listener is called.
  useEventListener(window, 'copy', drawSelected, { capture: true })
  // The event of a selection that begins outside the record doesn't pass through it.
  useEventListener(document, 'copy', copy, { capture: true })
}
