import { createLatest } from '@shared/util/latest'
import { logFailure } from '../../api/failures'
import type { CallState } from '../state'

/** Tells when the chosen speaker, or the one that a switch is going to, is unplugged. Returns its end. */
export function watchOutputDevices(
  state: Pick<CallState, 'outputDeviceId' | 'pendingOutput'>,
  onRemoved: (deviceId: string) => void,
): () => void {
  const checks = createLatest()
  const chosen = (): string[] => [state.outputDeviceId, state.pendingOutput ?? ''].filter(Boolean)

  async function check(): Promise<void> {
    const isCurrent = checks.begin()
    const asked = chosen()
    if (asked.length === 0) return
    const devices = await navigator.mediaDevices.enumerateDevices()
    if (!isCurrent()) return
    // The list may be older than a device that was chosen meanwhile.
    if (chosen().join() !== asked.join()) return check()
    const outputs = devices.filter(({ kind }) => kind === 'audiooutput').map(({ deviceId }) => deviceId)
    for (const deviceId of asked) if (!outputs.includes(deviceId)) onRemoved(deviceId)
  }

  const onChange = (): void =>
    void check().catch((error: unknown) => logFailure('No list of speakers', error))
  navigator.mediaDevices?.addEventListener('devicechange', onChange)
  return () => {
    checks.cancel()
    navigator.mediaDevices?.removeEventListener('devicechange', onChange)
  }
}
