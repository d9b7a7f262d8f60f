/** What stands in a field is no text of the page, so the browser leaves it out of what it copies. */
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

export function useRecordCopy(view: Readonly<Ref<HTMLElement | null>>): void {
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

  // The event of a selection that begins outside the record doesn't pass through it.
  useEventListener(document, 'copy', copy, { capture: true })
}
