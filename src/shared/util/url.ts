/** The address, or null when the text is none. Older browsers lack the platform's own ways to ask. */
export function parseUrl(address: string | null | undefined, base?: string): URL | null {
  if (address == null) return null
  try {
    // Safari takes an undefined base for a wrong one.
    return base === undefined ? new URL(address) : new URL(address, base)
  } catch {
    // The constructor says no by throwing.
    return null
  }
}

export const hasScheme = (address: string, schemes: readonly string[]): boolean =>
  schemes.includes(parseUrl(address)?.protocol ?? '')
