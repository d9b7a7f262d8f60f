import { readCredentials } from './record'
import { getCurrentRegion } from '../region/region'

/** The access token of the signed-in user. A credential is valid only in the region that issued it. */
export function currentToken({ token, region } = readCredentials()): string | null {
  return region === getCurrentRegion() ? token : null
}
