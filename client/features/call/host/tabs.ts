import { logFailure } from '../api/failures'

/**
 * Of all tabs of a browser one has the host's call. Another that takes it over tells the first, which would
 * else take its lost connection for a fault and take the call back. Returns what lets go of it.
 */
export function holdCall(callCode: string, onTakenOver: () => void): () => void {
  const { locks } = navigator as { locks?: LockManager }
  let letGo = (): void => {}
  const held = new Promise<void>((resolve) => (letGo = resolve))
  locks
    ?.request(`callLink.host.${callCode}`, { steal: true }, () => held)
    .catch((error: DOMException) => {
      if (error.name === 'AbortError') onTakenOver()
      else logFailure('Other tabs can’t be told of the call', error)
    })
  return letGo
}
