/** Lets frames through only while the capture that made them is wanted, each once and in order. */
import { fieldsOf } from '@shared/util/record'
import { decodeBase64Int16Pcm, PCM_SAMPLE_RATE } from '@/audio/pcm/samples'
import type { MobileAudioCaptureFrame, MobileAudioCaptureListener } from '../../types'
import { FRAME_SAMPLES } from './binaryFrame'

/**
 * The list is typed as unknown values so that a rate that came unchecked in an event can be looked
 * up in it.
 */
const SAMPLE_RATES: readonly unknown[] = [PCM_SAMPLE_RATE, 24_000]
/**
 * One frame of 2048 samples takes 4096 bytes, and base64 turns these into 1366 groups of 4
 * characters, which makes 5464. Longer text is refused before it is decoded.
 */
const MAX_BASE64_LENGTH = 5464

interface RunningCapture {
  readonly id: string
  readonly sampleRate: number
  /**
   * The highest sequence taken so far. It starts at -1, so that sequence 0 passes.
   */
  lastSequence: number
}

export function createCaptureIntake(deliver: MobileAudioCaptureListener) {
  let current: RunningCapture | null = null

  // Gaps are allowed, repeats and steps back are not: after 9, a 12 passes and then an 11 no
  // longer does.
  const isExpected = ({ captureId, sequence, sampleRate }: MobileAudioCaptureFrame): boolean =>
    current?.id === captureId && current.sampleRate === sampleRate && sequence > current.lastSequence

  function receive(frame: MobileAudioCaptureFrame, samples: Int16Array): void {
    if (!current || !isExpected(frame)) return
    const { sequence, capturedAt, sampleRate } = frame
    // A double message bears the sequence of its second half. After 9, a message 10 holds 9 and
    // 10, and as 9 is not above 9, just its second half goes out.
    const isFirstNew = sequence - 1 > current.lastSequence
    // Noted before anything is delivered, so a listener that throws doesn't get the same frame
    // again.
    current.lastSequence = sequence
    if (samples.length !== 2 * FRAME_SAMPLES) return deliver(frame, samples)

    if (isFirstNew) deliver({ ...frame, sequence: sequence - 1 }, samples.slice(0, FRAME_SAMPLES))
    // At 16,000 samples a second, 2048 samples last 128 ms: a message captured at 1000 has its
    // second half at 1128.
    const secondAt = capturedAt + (FRAME_SAMPLES / sampleRate) * 1000
    deliver({ ...frame, capturedAt: secondAt }, samples.slice(FRAME_SAMPLES))
  }

  /** Takes a frame that came as an event, if it is one. */
  function receiveEvent(payload: unknown): void {
    const frame = parseFrame(payload)
    // The cheap check comes first, so frames of an ended capture are not decoded. The check in
    // receive is still needed for frames that reach it directly.
    const samples = frame && isExpected(frame) ? decode(frame) : null
    if (frame && samples) receive(frame, samples)
  }

  return {
    receive,
    receiveEvent,
    current: (): string | null => current?.id ?? null,
    begin(id: string, sampleRate: number): void {
      current = { id, sampleRate, lastSequence: -1 }
    },
    end(): void {
      current = null
    },
  }
}

function parseFrame(payload: unknown): MobileAudioCaptureFrame | null {
  const { captureId, sequence, capturedAt, sampleRate, channels, level, pcmBase64 } = fieldsOf(payload)
  if (typeof captureId !== 'string' || !Number.isSafeInteger(sequence)) return null
  if (!SAMPLE_RATES.includes(sampleRate) || channels !== 1 || !Number.isFinite(capturedAt)) return null
  if (typeof pcmBase64 !== 'string' || pcmBase64.length > MAX_BASE64_LENGTH) return null
  return {
    captureId,
    sequence: Number(sequence),
    capturedAt: Number(capturedAt),
    sampleRate: Number(sampleRate),
    channels,
    level: Number.isFinite(level) ? Math.min(100, Math.max(0, Number(level))) : 0,
    pcmBase64,
  }
}

/** Null for bytes that are no whole samples, or no whole frame at the pipeline's own rate. */
function decode({ pcmBase64, sampleRate }: MobileAudioCaptureFrame): Int16Array | null {
  try {
    const samples = decodeBase64Int16Pcm(pcmBase64)
    // At the other rate any number of samples will do, as long as there is one.
    const isWhole = sampleRate === PCM_SAMPLE_RATE ? samples.length === FRAME_SAMPLES : samples.length > 0
    return isWhole ? samples : null
  } catch {
    return null // one broken frame doesn't end the capture
  }
}
