/** For a dialog's buttons: a double click or a held Enter would also answer what nobody has read yet. */
export function dropRepeat(event: MouseEvent | KeyboardEvent): void {
  const isRepeat = 'key' in event ? event.repeat && event.key === 'Enter' : event.detail > 1
  if (!isRepeat) return
  event.preventDefault()
  event.stopPropagation()
}
