/** Opens a microphone only to show its level, before there is a call. */
import { answerOr } from '@shared/util/time'
import { closeContext, meterStream, wakeContext } from '../audioContext'
import { openStream, stopTracks } from './openStream'

const CALL_WAITS_MS = 1000

type ReportLevel = (level: number) => void

async function openPreview(wanted: string | null, signal: AbortSignal, onLevel: ReportLevel) {
  if (signal.aborted) return undefined
  const { stream, deviceId } = await openStream(wanted, () => !signal.aborted)
  if (signal.aborted) return void stopTracks(stream)
  signal.addEventListener('abort', () => stopTracks(stream))
  const context = new AudioContext()
  signal.addEventListener('abort', () => closeContext(context))
  signal.addEventListener('abort', meterStream(context, stream, onLevel))
  if (context.state === 'suspended') {
    wakeContext(context)
    document.addEventListener('pointerdown', () => wakeContext(context), {
      once: true,
      capture: true,
      signal,
    })
  }
  return deviceId
}

/** One after the other: some platforms fail a request for a microphone while another is under way. */
export function createMicrophonePreviews() {
  let opening: Promise<unknown> = Promise.resolve()

  return {
    /** Answers the device that is metered until the signal aborts; nothing when it has aborted already. */
    open(deviceId: string | null, signal: AbortSignal, onLevel: ReportLevel): Promise<string | undefined> {
      const opened = opening.then(() => openPreview(deviceId, signal, onLevel))
      opening = Promise.allSettled([opened])
      return opened
    },
    settled: (): Promise<unknown> => answerOr(CALL_WAITS_MS, opening, null),
  }
}
