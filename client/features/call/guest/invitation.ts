/** Questions to the service about the call, and what their answers mean for the stored seat. */
import { isValidCallCode } from '@shared/callCode'
import { CallLinkBusinessCode, type CallLinkPublicInfo } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import { outcomeOf } from '@/core/http'
import { getApiBaseUrlForRegion } from '@/core/region'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { businessCodeOf, callLinkErrorKey, isCallGone } from '../api/failures'
import { loadCallLinkTtsCatalog } from '../voices/catalog'
import type { Joining } from './joining'
import { seatTakenError } from './seat'
import type { GuestState } from './state'

const { SEAT_TAKEN, ACTIVE_EXISTS } = CallLinkBusinessCode

export function createInvitation(guest: GuestState, joining: Joining, isMounted: IsCurrent) {
  const { region, invitation, pageState, seat } = guest

  function refuse(key: MessageKey): void {
    guest.errorKey.value = key
    guest.apply('refused')
  }

  function reconcileSeat({ seatTaken, guestEpoch }: CallLinkPublicInfo, isUnchanged: boolean): void {
    if (!seatTaken) {
      // Another tab has joined while this one was asking.
      if (!isUnchanged) throw seatTakenError()
      seat.writeGuestSeat(null)
    }
    const own = seat.requireOwnSeat()
    if (isUnchanged && own && [0, guestEpoch].includes(own.epoch))
      seat.writeGuestSeat({ ...own, epoch: guestEpoch })
  }

  async function load(onUnanswered?: () => void): Promise<void> {
    const isOutOfReach = guest.isCrossRegion && getApiBaseUrlForRegion(region) === getApiBaseUrlForRegion()
    if (!isValidCallCode(guest.callCode) || isOutOfReach) return refuse('callLink.errorNotFound')
    void loadCallLinkTtsCatalog(region)
    const [epoch, isUnchanged] = [seat.seatEpoch(), seat.holdSeat()]
    try {
      const answer = await guest.resolve()
      if (!isMounted()) return
      invitation.value = answer
      reconcileSeat(answer, isUnchanged())
      guest.restoreCallStart()
      guest.apply('found')
      if (guest.isCrossRegion) toast.info(t('callLink.crossRegionGuestNotice'))
    } catch (error) {
      if (!isMounted()) return
      if (onUnanswered && outcomeOf(error) !== 'refused') return onUnanswered()
      if (isUnchanged() && isCallGone(businessCodeOf(error))) seat.writeGuestSeat(null, epoch)
      refuse(callLinkErrorKey(error))
    }
  }

  /** For a tab that a later join has replaced: it tidies up only when the whole call is gone. */
  async function clearSeatIfCallGone(): Promise<void> {
    const epoch = invitation.value?.guestEpoch
    if (epoch === undefined || seat.isSeatStale(epoch)) return
    const isUnchanged = seat.holdSeat()
    const code = await guest.resolve().then(() => undefined, businessCodeOf)
    if (isCallGone(code) && isMounted() && isUnchanged()) seat.writeGuestSeat(null, epoch)
  }

  /** The guest may ask again, unless the host has ended the call by declining. */
  async function explainDecline(): Promise<void> {
    const code = await guest.resolve().then(() => undefined, businessCodeOf)
    if (!isMounted()) return
    if (isCallGone(code)) return refuse('callLink.declinedByHost')
    guest.apply('found')
    toast.info(t('callLink.declinedByHost'))
  }

  /** Null when there is no conflict: the host has turned the last request down, and the seat is free. */
  function explainConflict(answer: CallLinkPublicInfo): number | null {
    if (answer.status === 'waiting' && !answer.seatTaken) {
      joining.abandon()
      seat.writeGuestSeat(null)
      invitation.value = answer
      guest.errorKey.value = 'callLink.declinedByHost'
      return null
    }
    if (answer.status !== 'active' || !answer.seatTaken || !seat.readGuestSeat()) return SEAT_TAKEN
    invitation.value = answer
    guest.restoreCallStart()
    return ACTIVE_EXISTS
  }

  /** A refusal may only mean that this page's picture of the call is old. Answers the code to go by. */
  async function recheckSeatConflict(isCurrent: IsCurrent): Promise<number | null | undefined> {
    const epoch = invitation.value?.guestEpoch
    if (epoch === undefined || seat.isSeatStale(epoch)) return SEAT_TAKEN
    const isUnchanged = seat.holdSeat()
    try {
      const answer = await guest.resolve()
      return isCurrent() && answer.guestEpoch === epoch && isUnchanged()
        ? explainConflict(answer)
        : SEAT_TAKEN
    } catch (error) {
      return businessCodeOf(error)
    }
  }

  /** Others may have asked to join and withdrawn since this page has looked. Makes way for a new request if so. */
  async function findSeatFree(isCurrent: IsCurrent): Promise<boolean> {
    const [known, own, isUnchanged] = [invitation.value, seat.readGuestSeat(), seat.holdSeat()]
    const answer = await guest.resolve().catch(() => null)
    if (!known || !answer || answer.seatTaken || !isCurrent() || !isUnchanged()) return false
    // A seat of this guest's that is free without another's having come was freed by the host.
    const isNews = answer.guestEpoch !== known.guestEpoch || (known.seatTaken && !own)
    if (!isNews) return false
    joining.abandon()
    invitation.value = answer
    seat.writeGuestSeat(null)
    return true
  }

  /** A cloned voice must not be deleted under a call that another tab is in. */
  async function canResetCloneBeforeJoin(): Promise<boolean> {
    const call = invitation.value
    const staysPaused = (): boolean =>
      pageState.value === 'entry' && invitation.value === call && call?.status === 'waiting'
    if (!call || !staysPaused()) return false
    const [isCurrent, isUnchanged] = [guest.steps.hold(), seat.holdSeat()]
    const { status, guestEpoch, seatTaken } = await guest.resolve()
    const isSame = status === 'waiting' && guestEpoch === call.guestEpoch && seatTaken === call.seatTaken
    return isSame && isCurrent() && isUnchanged() && staysPaused()
  }

  return {
    load,
    clearSeatIfCallGone,
    explainDecline,
    recheckSeatConflict,
    findSeatFree,
    canResetCloneBeforeJoin,
  }
}

export type Invitation = ReturnType<typeof createInvitation>
