/**
 * Addresses of the client can open things: a call code joins a call, a share code a presentation, and
 * sign-in answers carry one-time codes. Reports keep the shape of an address and hash what opens.
 */
import { hashDiagnosticValue } from './values'

const CODE_SEGMENT = /(\/(?:call|speech-share)\/)([^/?#]+)/gi
const SECRET_PARAMETER =
  /([?&#](?:[a-z_]*token|code|state|ticket|credential|password|invite[a-z]*)=)([^&#]*)/gi

export const reportableAddress = (address: string): string =>
  address
    .replace(CODE_SEGMENT, (_match, road: string, code: string) => `${road}~${hashDiagnosticValue(code)}`)
    .replace(SECRET_PARAMETER, (_match, name: string, value: string) =>
      value ? `${name}~${hashDiagnosticValue(value)}` : name,
    )

export const reportableRoutePath = (): string =>
  typeof location === 'undefined' ? '' : reportableAddress(location.pathname)
