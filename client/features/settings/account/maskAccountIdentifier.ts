const SHOWN_OF_ADDRESS = 3
const LONGEST_UNMASKED = 7

/** An e-mail address or phone number as it may stand on a screen that others see. */
export function maskAccountIdentifier(text: string): string {
  if (text.includes('@')) {
    const [local = '', domain = ''] = text.split('@')
    return `${[...local].slice(0, SHOWN_OF_ADDRESS).join('')}******@${domain}`
  }
  const characters = [...text]
  if (characters.length <= LONGEST_UNMASKED) return text
  return `${characters.slice(0, 3).join('')}****${characters.slice(-4).join('')}`
}
