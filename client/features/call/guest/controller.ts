/** The guest's side of a call, for as long as the page of one link is open. */
import { onScopeDispose, watch } from 'vue'
import { CallLinkBusinessCode } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import { useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { watchLineReturn } from '@/core/socket'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { businessCodeOf, callLinkErrorKey, isCallGone, microphoneErrorKey } from '../api/failures'
import { useGuestName } from './guestName'
import { createInvitation, type Invitation } from './invitation'
import { createJoining, type Joining, StaleJoinError } from './joining'
import { createLeaving } from './leaving'
import { createLifecycle } from './lifecycle'
import { createGuestState, type GuestLink, type GuestState } from './state'

/** Runs after the guest's consent, and within that gesture. Only here is a microphone opened. */
function createJoinRequest(
  guest: GuestState,
  { joinGuestSeat }: Joining,
  { recheckSeatConflict, findSeatFree }: Invitation,
) {
  const { runtime, errorKey } = guest

  async function takeRefusal(error: unknown, isCurrent: IsCurrent): Promise<void> {
    runtime.releaseMicrophone()
    const refused = businessCodeOf(error)
    const isConflict = refused === CallLinkBusinessCode.SEAT_TAKEN && guest.invitation.value?.seatTaken
    const businessCode = isConflict ? await recheckSeatConflict(isCurrent) : refused
    if (businessCode === null || !isCurrent()) return
    if (isCallGone(businessCode)) guest.seat.writeGuestSeat(null)
    errorKey.value = callLinkErrorKey({ businessCode })
  }

  async function join(isCurrent: IsCurrent): Promise<void> {
    try {
      await joinGuestSeat(isCurrent)
      if (isCurrent()) guest.apply(runtime.connectionState === 'live' ? 'connected' : 'seated')
    } catch (error) {
      if (!isCurrent() || error instanceof StaleJoinError) return
      const isRefused = businessCodeOf(error) === CallLinkBusinessCode.SEAT_TAKEN
      if (isRefused && (await findSeatFree(isCurrent))) return join(isCurrent)
      if (isCurrent()) await takeRefusal(error, isCurrent)
    }
  }

  return async function requestJoin(): Promise<void> {
    if (!guest.isAt('entry')) return
    const isCurrent = guest.steps.hold()
    guest.showConsent.value = false
    errorKey.value = ''
    guest.apply('join')
    runtime.reset({ preserveMute: true })
    guest.restoreCallStart()
    runtime.unlockPlayback()
    await runtime.prepareMicrophone(guest.microphoneId.value || null).then(
      () => (isCurrent() ? join(isCurrent) : undefined),
      (error: unknown) => isCurrent() && (errorKey.value = microphoneErrorKey(error)),
    )
    if (isCurrent()) guest.apply('refused')
  }
}

export function useGuestCall(link: GuestLink) {
  const auth = useAuthStore()
  const audio = useAudioStreamStore()
  const guest = createGuestState(link)
  const { pageState, invitation } = guest
  let isMounted = true

  /** An account of this region means nothing in the other one. */
  const identity = (): string | null =>
    auth.token && !guest.isCrossRegion ? credentialIdentityKey(auth.token) : null
  const guestName = useGuestName(identity)
  const joining = createJoining(guest, () => guestName.value)
  const questions = createInvitation(guest, joining, () => isMounted)
  const lifecycle = createLifecycle(guest, joining, questions)
  const leaving = createLeaving(guest, questions, lifecycle)

  // The service has to be told who the guest is now, which takes a new join.
  function joinAnew(): void {
    leaving.showEndConfirm.value = false
    guest.steps.cancel()
    guest.apply(joining.isInFlight() ? 'settle' : 'back')
  }
  watch([identity, () => auth.ownerKey], ([now, owner], [before, ownerBefore]) => {
    if (now !== before) joinAnew()
    // What a signed-in guest has read is for nobody else. Who signs in afterwards is still the same guest.
    const hasGone = ownerBefore !== null && owner !== ownerBefore
    if (!hasGone || guest.isAt('joining', 'waiting', 'call')) return
    guest.runtime.reset({ preserveMute: true })
    guest.restoreCallStart()
  })
  const requestJoin = createJoinRequest(guest, joining, questions)

  async function open(): Promise<void> {
    await questions.load()
    if (isMounted) await leaving.leaveAsBeforeReload()
  }

  /** The link may be good although the line was bad when it was opened. */
  async function askAgain(): Promise<void> {
    if (!guest.isAt('unavailable') || guest.errorKey.value !== 'callLink.errorGeneric') return
    guest.errorKey.value = ''
    guest.apply('return')
    await open()
  }
  onScopeDispose(watchLineReturn(() => void askAgain()))

  onScopeDispose(() => {
    isMounted = false
    joining.abandon()
    void audio.setIdleMicrophoneRecoveryBlocked(false)
  })

  return {
    ...guest,
    ...leaving,
    guestName,
    finalSeconds: lifecycle.finalSeconds,
    requestJoin,
    askAgain,
    canResetCloneBeforeJoin: questions.canResetCloneBeforeJoin,

    async start(): Promise<void> {
      await audio.setIdleMicrophoneRecoveryBlocked(true)
      if (isMounted) await open()
    },
    /** The service is not told, and the seat stays. */
    cancelRequest(): void {
      if (guest.isAt('waiting')) lifecycle.backToForm()
    },
    /** Into the call that goes on elsewhere, or to ask once more after nobody has answered. */
    async comeBack(): Promise<void> {
      if (!guest.isAt('elsewhere', 'unanswered')) return
      const wayBack = guest.isAt('elsewhere') ? 'replace' : 'ringOut'
      guest.apply('return')
      guest.runtime.unlockPlayback()
      await questions.load(() => {
        guest.apply(wayBack)
        toast.warning(t('callLink.errorGeneric'))
      })
      await requestJoin()
    },
    canActivateClone: (): boolean =>
      !guest.joining.value &&
      (pageState.value === 'entry' || pageState.value === 'call') &&
      invitation.value !== null &&
      !guest.seat.isSeatStale(invitation.value.guestEpoch),
  }
}

export type GuestCall = ReturnType<typeof useGuestCall>
