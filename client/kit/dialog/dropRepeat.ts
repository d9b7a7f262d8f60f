/** A double click or a held Enter: what it would press next has only just come, and nobody has read it. */
export function dropRepeat(event: MouseEvent | KeyboardEvent): void {
  const isRepeat =
    'key' in event
      ? event.repeat && event.key === 'Enter' && !(event.target instanceof HTMLTextAreaElement)
      : event.detail > 1
  if (!isRepeat) return
  event.preventDefault()
  event.stopImmediatePropagation()
}
