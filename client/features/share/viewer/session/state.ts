/** What a viewer knows of the share, and what each new status changes at once. */
import { computed, ref, shallowRef } from 'vue'
import type { SpeechSharePublicSession } from '@shared/service/share'
import { describeFailure } from '@/core/http'
import { t } from '@/locales'
import { isShareEnded, isSpeechShareInvalidError } from '../../api/shareRules'
import { createClock } from './clock'
import { resolveClosedShareAvailability } from './rules'
import { Visit, VisitError } from './visit'

export function createViewerState() {
  const visit = shallowRef<Visit | null>(null)
  const viewerEntered = ref(false)
  const session = shallowRef<SpeechSharePublicSession | null>(null)
  const connectionError = ref('')
  const invalidShare = ref(false)
  const awaitingEndedRecordGrant = ref(false)
  const status = computed(() => session.value?.status)
  const clock = createClock()
  // Counts the answers that found the share closed by its host but without a grant. It outlives
  // single polls and goes back to zero with endVisit.
  let grantRetries = 0

  // Each call that ends in 'retry' uses up one try: with a limit of 5, the first five such answers
  // keep the fast poll going and the sixth gives 'unavailable'. The count then stays at 5, so that
  // further answers of the same kind don't start the waiting anew.
  function evaluateClosedShare(known: SpeechSharePublicSession): void {
    const availability = resolveClosedShareAvailability(known, grantRetries)
    awaitingEndedRecordGrant.value = availability === 'retry'
    if (availability === 'retry') grantRetries += 1
    else if (availability !== 'unavailable') grantRetries = 0
  }

  /** Null: the service doesn't know the share. */
  function adopt(known: SpeechSharePublicSession | null): void {
    if (known) evaluateClosedShare(known)
    else connectionError.value = ''
    // Only a null share changes anything here, since evaluateClosedShare has just set the flag for
    // a known one. It is settled before the two assignments below, which can set off the
    // connection's sync watcher on isWatching.
    awaitingEndedRecordGrant.value &&= known !== null
    invalidShare.value = known === null
    session.value = known
    clock.follow(known?.elapsedTime, known?.status === 'active')
  }

  // An invalid share is a finding and not a connection error, so it goes through adopt(null),
  // which also clears the message. Otherwise a VisitError shows its own words, any other error
  // what describeFailure makes of it, and empty words give way to the general text.
  function fail(error: unknown): void {
    if (isSpeechShareInvalidError(error)) return adopt(null)
    const words = error instanceof VisitError ? error.message : describeFailure(error).responseMessage
    connectionError.value = words || t('speechShare.viewerConnectionError')
  }

  async function look(share: Visit, wanted?: AbortSignal): Promise<void> {
    // Undefined means that the visit asked only a moment ago, and what is known stays. Null must
    // get through, as it marks the share invalid. A failure to reach the owner may be shown by
    // fail while the look still goes on to the status; an error that ends the look is left to the
    // caller.
    const known = await share.look(fail, wanted)
    if (known !== undefined) adopt(known)
  }

  /** What was last known stays, for the dialogs that tell of the end. */
  function endVisit(): void {
    // Aborts the waits that hang on the visit's own signal, which has to happen while the
    // reference is still there.
    visit.value?.end()
    visit.value = null
    viewerEntered.value = awaitingEndedRecordGrant.value = false
    grantRetries = 0
    clock.run(false)
  }

  // Forgets what endVisit leaves standing; the visit itself, viewerEntered and the count of
  // retries aren't touched.
  function clear(): void {
    invalidShare.value = false
    connectionError.value = ''
    session.value = null
    clock.reset()
  }

  return {
    visit,
    viewerEntered,
    session,
    status,
    connectionError,
    invalidShare,
    awaitingEndedRecordGrant,
    /** The viewer is in, and there is still something to watch. */
    isWatching: computed(() => viewerEntered.value && !invalidShare.value && !isShareEnded(status.value)),
    clock,
    adopt,
    fail,
    look,
    // Replaces the reference without aborting an earlier visit; that is endVisit's work.
    beginVisit: (shareCode: string): Visit => (visit.value = new Visit(shareCode)),
    endVisit,
    clear,
  }
}

export type ViewerState = ReturnType<typeof createViewerState>
