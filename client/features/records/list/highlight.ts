/** The text in pieces; every second one is an occurrence of the keyword, in whatever letter case. */
export function splitAtKeyword(text: string, keyword: string): string[] {
  const literal = keyword.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  return literal ? text.split(new RegExp(`(${literal})`, 'i')) : [text]
}
