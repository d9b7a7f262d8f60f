/** Which addresses leave the application, and how. */
import { shell } from 'electron'
import { mayOpenExternally } from '@shared/externalAddress'
import { hasScheme } from '@shared/util/url'

const LINK_SCHEMES = ['http:', 'https:', 'mailto:']

export const isLink = (address: string): boolean => hasScheme(address, LINK_SCHEMES)

/** Hands an address to the system, which opens it with its own program. */
export async function openExternally(address: unknown): Promise<void> {
  try {
    if (typeof address !== 'string' || !mayOpenExternally(address)) {
      throw new Error(`Refused address: ${String(address)}`)
    }
    await shell.openExternal(address)
  } catch (error) {
    console.error('打开外部URL失败', error)
    throw new Error('Failed to open external URL', { cause: error })
  }
}
