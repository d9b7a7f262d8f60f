/** Spreadsheets save CSV in the encoding of their computer's language, and don't say which. */

/** By the start of the interface locale; the first that fits counts. */
const LEGACY_ENCODINGS: [locale: string, encodings: string[]][] = [
  // Every Big5 text is valid GB18030 too, and would read as nonsense.
  ['zh-TW', ['big5', 'gb18030']],
  ['zh', ['gb18030', 'big5']],
  ['ja', ['shift_jis']],
  ['ko', ['euc-kr']],
  ['ru', ['windows-1251']],
]
const WESTERN_ENCODINGS = ['windows-1252']

function decodeStrictly(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    // Not this encoding: the next one is tried.
    return undefined
  }
}

export function decodeCsv(bytes: Uint8Array, locale: string): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  const legacy = LEGACY_ENCODINGS.find(([start]) => locale.startsWith(start))?.[1] ?? WESTERN_ENCODINGS
  for (const encoding of ['utf-8', ...legacy]) {
    const text = decodeStrictly(bytes, encoding)
    if (text !== undefined) return text
  }
  return new TextDecoder().decode(bytes)
}
