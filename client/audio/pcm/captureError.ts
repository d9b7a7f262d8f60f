/** What an error says of itself: its message, else its name; a thrown text as it is. */
export function describeCaptureError(error: unknown): string | undefined {
  if (typeof error === 'string') return error || undefined
  if (typeof error !== 'object' || error === null) return undefined
  const { message, name } = error as { message?: unknown; name?: unknown }
  return [message, name].find((text): text is string => typeof text === 'string' && text !== '')
}
