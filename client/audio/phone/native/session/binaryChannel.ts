/** The port on which the phone shell delivers frames as binary messages instead of base64 events. */
import { withinTime } from '@shared/util/time'
import type { MobileAudioCaptureListener } from '../../types'
import { parseMobileAudioBinaryFrame } from './binaryFrame'

const BIND_LIMIT_MS = 3000

interface BinaryPort {
  onmessage: ((event: { data: unknown }) => void) | null
  postMessage(text: string): void
}

const unavailable = (): Error => new Error('mobile_audio_binary_unavailable')

/** Resolves, once the shell has agreed, with the function that lets go of the port. */
export async function bindMobileAudioBinaryChannel(receive: MobileAudioCaptureListener): Promise<() => void> {
  const port = (globalThis as { zazuzaVoz?: BinaryPort }).zazuzaVoz
  if (!port) throw unavailable()

  let isBound = false
  let isClosed = false
  // Replaced at once below, as a Promise runs its executor synchronously.
  let agree = (): void => {}
  const agreed = new Promise<void>((resolve) => {
    agree = resolve
  })

  const handle = ({ data }: { data: unknown }): void => {
    if (isClosed) return
    if (!isBound) {
      // Until the shell has agreed, anything but "bound" is dropped without acknowledgement.
      if (data !== 'bound') return
      isBound = true
      agree()
      return
    }
    const message = parseMobileAudioBinaryFrame(data)
    if (!message) return
    const { frame, samples, sequences } = message
    // Acknowledged before the listener runs, so a listener that throws can't hold back the
    // acknowledgement. A message of two frames confirms both.
    port.postMessage(JSON.stringify({ kind: 'ack', captureId: frame.captureId, sequences }))
    receive(frame, samples)
  }
  function unbind(): void {
    isClosed = true
    // Another binding may have taken the port since; its handler must stay.
    if (port?.onmessage === handle) port.onmessage = null
  }

  try {
    // Set before the request goes out, so the answer can't be missed.
    port.onmessage = handle
    port.postMessage(JSON.stringify({ kind: 'bind' }))
    await withinTime(BIND_LIMIT_MS, agreed, unavailable)
    return unbind
  } catch (error) {
    // Also after a timeout, so a late "bound" finds no handler.
    unbind()
    throw error
  }
}
