/** Both ends are included. */
export interface ByteRange {
  start: number
  end: number
}

/** What a `Range` header asks of a file; null when that can't be given. */
export function byteRange(header: string, size: number): ByteRange | null {
  const [, first = '', second = ''] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (!first && !second) return null
  const start = first ? Number(first) : Math.max(0, size - Number(second))
  const end = first && second ? Math.min(Number(second), size - 1) : size - 1
  return start <= end ? { start, end } : null
}
