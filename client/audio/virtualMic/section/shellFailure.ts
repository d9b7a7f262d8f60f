import { describeCaptureError } from '../../pcm/captureError'

const WRAPPER = /^Error invoking remote method '[^']*': (?:\w*Error: )?/

/** What the shell complains about, without the words that the bridge puts before it. */
export const shellFailure = (error: unknown): string =>
  (describeCaptureError(error) ?? '').replace(WRAPPER, '')
