const SEPARATORS = /[\s\p{Dash_Punctuation}]+/gu

/** Long numbers are copied in groups. In a field of fixed length their separators would push out the last digits. */
export function pasteUngrouped(event: ClipboardEvent): void {
  const copied = event.clipboardData?.getData('text/plain') ?? ''
  const number = copied.replace(SEPARATORS, '')
  if (number === copied) return
  event.preventDefault()
  // Unlike a changed value, it can be undone.
  document.execCommand('insertText', false, number)
}
