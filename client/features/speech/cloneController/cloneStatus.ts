/** Whether the service holds a clone, and what the user is told when it is gone. */
import { ref } from 'vue'
import { createLatest } from '@shared/util/latest'
import { fieldsOf } from '@shared/util/record'
import type { VoiceCloneProvider } from '@/core/deviceSettings'
import { readLocalText, removeLocalText, writeLocalMark } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import type { MessageKey } from '@/locales'
import { voiceCloneApi, type VoiceCloneStatus } from '@/realtime/speech'
import type { VoiceCloneContext } from '@/realtime/task'
import type { CloneSwitches } from './cloneSwitches'
import type { CloneWait } from './cloneWait'

/**
 * A provider in this state is reported to the user, but the switches stay on; other reasons for a
 * missing clone turn them off.
 */
const PROVIDER_DISABLED = 'provider_disabled'
const NOTICE_MS = 1800
const INVALID_VOICE_NOTICE_MS = 2500
const FALLBACK_NOTICE = 'voiceClone.playbackFailedFallbackToast'
const RE_ENROLLMENT_NOTICE = 'voiceClone.reEnrollmentRequiredToast'

/**
 * Compared before and after a request to notice a change of user or region. Without a user id,
 * nothing follows the colon.
 */
export const identityOf = (context: VoiceCloneContext): string =>
  `${getCurrentRegion()}:${context.getCurrentUserId() ?? ''}`

/** The wish for a new recording is told once for a user and region, also across restarts. */
function createReEnrollmentMemory(context: VoiceCloneContext) {
  // Holds the whole key and not a mere flag, so another user or region is told afresh. Without a
  // user id nothing is stored, and this variable is the only memory.
  let toldTo: string | null = null
  const key = () => `voice_clone_re_enrollment_notice_shown:qwen_audio_v1:${identityOf(context)}`
  const isStored = (): boolean => context.getCurrentUserId() !== null
  return {
    wasTold: (): boolean => toldTo === key() || (isStored() && readLocalText(key()) === 'true'),
    remember(): void {
      toldTo = key()
      if (isStored()) writeLocalMark(key(), 'true')
    },
    forget(): void {
      toldTo = null
      if (isStored()) removeLocalText(key())
    },
  }
}

export function createCloneStatus(context: VoiceCloneContext, switches: CloneSwitches, wait: CloneWait) {
  const requiresVoiceCloneReEnrollment = ref(false)
  const reEnrollment = createReEnrollmentMemory(context)
  const latest = createLatest()
  // User, region and provider of the outage last told. Status answers that repeat it stay silent.
  let lastIncident: string | null = null

  const tell = (notice: MessageKey, ms = NOTICE_MS): void =>
    context.showPlainMessage(context.translate(notice), ms)

  // Forgetting comes before the sync, so the configuration goes out with the clone and its
  // switches already off. The reason only decides how long the notice stays: 2500 ms for
  // 'invalid_voice', else 1800.
  function dropClone(reason: unknown, notice: MessageKey = FALLBACK_NOTICE): void {
    switches.forgetClone()
    wait.end()
    if (context.serverTtsOwnerActive.value) context.syncAllTtsConfigToServer(false)
    tell(notice, reason === 'invalid_voice' ? INVALID_VOICE_NOTICE_MS : NOTICE_MS)
  }

  // Only an explicit false drops the clone; a field left out is undefined and changes nothing. So
  // { available: false } drops it, while { hasClone: false, reason: 'provider_disabled' } only
  // shows the notice.
  function handleVoiceCloneStateChanged(data: unknown): void {
    const { hasClone, reason, available, enabled } = fieldsOf(data)
    if (hasClone === true || reason === PROVIDER_DISABLED) tell(FALLBACK_NOTICE)
    else if ([available, hasClone, enabled].includes(false)) dropClone(reason)
  }

  // Takes over a status and tells the user at most once about a needed recording. With
  // requiresReEnrollment true and a switch on, hasClone becomes false even if the service says
  // true, dropClone shows the notice, and the warning further down is skipped but still
  // remembered.
  function applyStatus(status: VoiceCloneStatus): void {
    const mustRecordAgain = status.requiresReEnrollment === true
    const hasClone = status.hasClone && !mustRecordAgain
    // A provider that this client doesn't know counts as no clone when the record is read.
    const provider = (status.provider || switches.clone().provider) as VoiceCloneProvider
    switches.setClone({ provider, hasClone })
    requiresVoiceCloneReEnrollment.value = mustRecordAgain

    const isDisabled = status.unavailableReason === PROVIDER_DISABLED
    const incident = isDisabled ? `${identityOf(context)}:${provider}` : null
    if (incident && incident !== lastIncident) tell(FALLBACK_NOTICE)
    // A status without an outage sets this to null, so the next outage is told again.
    lastIncident = incident

    // Worked out before dropClone, which turns every switch off and would make isAnyOn() false.
    // With all switches off, the clone is simply recorded as gone.
    const isDropped = !hasClone && !isDisabled && switches.isAnyOn()
    if (isDropped) dropClone(status.unavailableReason, mustRecordAgain ? RE_ENROLLMENT_NOTICE : undefined)
    // Once no new recording is needed, the memory is cleared, so that a later need is told again.
    if (!mustRecordAgain) return reEnrollment.forget()
    if (!isDropped && !reEnrollment.wasTold()) context.showWarning(context.translate(RE_ENROLLMENT_NOTICE))
    reEnrollment.remember()
  }

  // The status is applied only if no newer request or cancel has overtaken it and the user and
  // region are the same. The caller gets it in either case, and a failed request rejects.
  async function refreshVoiceCloneStatus(): Promise<VoiceCloneStatus> {
    const identity = identityOf(context)
    const isCurrent = latest.begin()
    const status = await voiceCloneApi.status()
    if (isCurrent() && identity === identityOf(context)) applyStatus(status)
    return status
  }

  function markVoiceCloneReadyLocally(status: VoiceCloneStatus): void {
    // Cancelled first, or an older answer could overwrite the status given here.
    latest.cancel()
    applyStatus(status)
    wait.end()
  }

  return {
    /** Answers that are on their way describe the past. */
    dropAnswers: latest.cancel,
    /** An answer on its way still counts: a change of user clears the task just after asking for it. */
    reset(): void {
      // Lets an outage that was already told be told once more after the reset.
      lastIncident = null
      requiresVoiceCloneReEnrollment.value = false
    },
    exposed: {
      requiresVoiceCloneReEnrollment,
      handleVoiceCloneStateChanged,
      refreshVoiceCloneStatus,
      markVoiceCloneReadyLocally,
    },
  }
}
