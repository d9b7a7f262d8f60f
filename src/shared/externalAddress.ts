import { hasScheme } from './util/url'

/** Pages and mail, the system's privacy settings, and the stores. Other schemes can run scripts or programs. */
const EXTERNAL_SCHEMES = [
  'http:',
  'https:',
  'mailto:',
  'x-apple.systempreferences:',
  'itms-apps:',
  'macappstore:',
  'ms-windows-store:',
]

export const mayOpenExternally = (address: string): boolean => hasScheme(address, EXTERNAL_SCHEMES)
