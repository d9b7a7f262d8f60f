/** Makes sure that there is sound to record before a start or resume goes to the service. */
import type { Timers } from '@shared/util/timers'
import type { AudioOperationRecord } from '@/audio'
import { TransError, TransErrorType, userMessage } from '../../notices/transError'

const MAX_ATTEMPTS = 3
const RETRY_DELAY_MS = 500

/** The audio source's own words for a stream that has to be opened again; they are never shown. */
const STREAM_FAILURES = [
  '音频资源仍被其他应用占用',
  '无活动音频流',
  '无可用音频轨道',
  '音频轨道已结束',
  '音频上下文未初始化',
  '音频上下文已关闭',
  '设备状态不正确',
  '音频设备未就绪',
]

/** Records that travel along into the diagnostics of the audio source. */
export interface AudioCheckContext {
  operation?: AudioOperationRecord
  evidence?: number
  /** No source is opened again for a start or resume that was given up. */
  isWanted?: () => boolean
}

export interface ValidatedAudio {
  waitForPendingIosAudioSourceSwitch(): Promise<void>
  validateAudioResourceForRecording(evidence?: number): void
  forceReinitializeAudioStream(operation?: AudioOperationRecord, evidence?: number): Promise<boolean>
  attemptAudioContextRecovery(): Promise<boolean>
}

export type ValidateAudio = (context?: AudioCheckContext) => Promise<void>

function needsNewStream(error: unknown): boolean {
  const text = error instanceof Error ? error.message : ''
  return STREAM_FAILURES.some((failure) => text.includes(failure))
}

export function createAudioValidation(audio: ValidatedAudio, timers: Timers): ValidateAudio {
  /** The failure of the check, or null when the sound can be recorded. */
  function check(context: AudioCheckContext): { error: unknown } | null {
    try {
      audio.validateAudioResourceForRecording(context.evidence)
      return null
    } catch (error) {
      return { error }
    }
  }

  async function reopen(failure: { error: unknown }, context: AudioCheckContext) {
    if (!needsNewStream(failure.error)) return failure
    if (!(await audio.forceReinitializeAudioStream(context.operation, context.evidence))) return failure
    return check(context)
  }

  async function attempt(context: AudioCheckContext): Promise<{ error: unknown } | null> {
    await audio.waitForPendingIosAudioSourceSwitch()
    let failure = check(context)
    if (failure) failure = await reopen(failure, context)
    if (!failure || !(await audio.attemptAudioContextRecovery())) return failure
    failure = check(context)
    return failure && (await reopen(failure, context))
  }

  return async function validateAndRecoverAudioResource(context = {}) {
    for (let count = 1; ; count += 1) {
      const failure = await attempt(context)
      if (!failure) return
      if (count === MAX_ATTEMPTS) {
        throw new TransError(
          TransErrorType.DEVICE_ERROR,
          userMessage(failure.error, 'transRecord.audioInitFailed'),
        )
      }
      await new Promise<void>((resolve) => {
        timers.after(RETRY_DELAY_MS, resolve)
      })
      if (context.isWanted?.() === false) return
    }
  }
}
