/** Which addresses leave the application, and how. */
import { shell } from 'electron'

/** Pages and mail, the system's privacy settings, and the stores. Other schemes can start programs. */
const EXTERNAL_SCHEMES = [
  'http:',
  'https:',
  'mailto:',
  'x-apple.systempreferences:',
  'itms-apps:',
  'macappstore:',
  'ms-windows-store:',
]
const LINK_SCHEMES = ['http:', 'https:', 'mailto:']

const hasScheme = (address: string, schemes: string[]): boolean =>
  URL.canParse(address) && schemes.includes(new URL(address).protocol)

export const isLink = (address: string): boolean => hasScheme(address, LINK_SCHEMES)

/** Hands an address to the system, which opens it with its own program. */
export async function openExternally(address: unknown): Promise<void> {
  try {
    if (typeof address !== 'string' || !hasScheme(address, EXTERNAL_SCHEMES)) {
      throw new Error(`Refused address: ${String(address)}`)
    }
    await shell.openExternal(address)
  } catch (error) {
    console.error('打开外部URL失败', error)
    throw new Error('Failed to open external URL', { cause: error })
  }
}
