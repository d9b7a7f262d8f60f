import { holdMark } from '@/core/windowMarks'
import { logFailure } from '../api/failures'

/**
 * Of all tabs of a browser one has the host's call. Another that takes it over tells the first, which would
 * else take its lost connection for a fault and take the call back. Returns what lets go of it.
 */
export const holdCall = (callCode: string, onTakenOver: () => void): (() => void) =>
  holdMark(`callLink.host.${callCode}`, { steal: true }, (error) => {
    if (error.name === 'AbortError') onTakenOver()
    else logFailure('Other tabs can’t be told of the call', error)
  })
