/** Takes the seat, or takes it again, and opens the socket. The first join and every rejoin come through here. */
import {
  CallLinkBusinessCode,
  type CallLinkJoinResult,
  type CallLinkPublicInfo,
  toCallroomId,
} from '@shared/service/call'
import { CALL_GUEST_SOCKET_PATH } from '@shared/service/callSocket'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { getWsBaseUrlForRegion } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf } from '../api/failures'
import { randomId } from '../api/randomId'
import { resolveCallLinkVoice } from '../voices/voices'
import { type CallLinkGuestSeat, seatTakenError } from './seat'
import type { GuestState } from './state'

/** The page has moved on, and nobody is to be told of this join. */
export class StaleJoinError extends Error {
  constructor() {
    super('stale_join')
  }
}

/** The newest join, until it has been answered: the service may or may not have counted it. */
interface OpenJoin {
  id: string
  epoch: number
  isOnItsWay: boolean
}

function goOnIf(isCurrent: IsCurrent): void {
  if (!isCurrent()) throw new StaleJoinError()
}

export function createJoining(guest: GuestState, guestName: () => string) {
  const { callCode, region, runtime, invitation, seat } = guest
  /** Unlike the page's steps, these outlast a change of account. */
  const joins = createLatest()
  let open: OpenJoin | null = null

  /** The epoch at which this guest's newest join has left the call, provided that nobody else has joined since. */
  async function findEpoch(call: CallLinkPublicInfo): Promise<number> {
    const [lost, own] = [open, seat.readGuestSeat()]
    if (!lost) return call.guestEpoch
    if (own?.attempt !== lost.id) throw seatTakenError()
    // A free seat is still this guest's, who was only away for too long.
    const { guestEpoch } = await guest.resolve()
    // It has been answered meanwhile.
    if (!open) return call.guestEpoch
    const now = seat.requireOwnSeat()
    const isStillOurs = now?.attempt === lost.id && now.secret === own.secret
    if (!isStillOurs || ![lost.epoch, lost.epoch + 1].includes(guestEpoch)) throw seatTakenError()
    return guestEpoch
  }

  async function ask(
    call: CallLinkPublicInfo,
    own: CallLinkGuestSeat | null,
    epoch: number,
    isNewest: IsCurrent,
  ) {
    const { value: voiceKey } = guest.voiceKey
    const voice = voiceKey ? resolveCallLinkVoice(call.hostLang, voiceKey, region)?.voice : undefined
    const isSecond = open !== null
    const join = { id: randomId(), epoch, isOnItsWay: true }
    const request = {
      expectedGuestEpoch: epoch,
      guestSecret: own?.secret,
      guestName: guestName().trim(),
      voiceProvider: voice?.provider,
      voiceId: voice?.id,
    }
    if (own) seat.writeGuestSeat({ ...own, attempt: join.id })
    open = join
    try {
      const answer = await callLinkApi.joinPublic(callCode, request, region)
      goOnIf(() => isNewest() && invitation.value === call)
      open = null
      return answer
    } catch (error) {
      const code = businessCodeOf(error)
      // The join before this one may have arrived late, just ahead of it.
      const isOvertaken = isSecond && code === CallLinkBusinessCode.SEAT_TAKEN
      const isUncertain = own !== null && (code === undefined || isOvertaken)
      // If so, it has raised the epoch. Otherwise the seat is somebody else's.
      if (isOvertaken) join.epoch += 1
      if (isNewest()) open = isUncertain ? { ...join, isOnItsWay: false } : null
      throw isOvertaken ? new Error('join_overtaken') : error
    } finally {
      if (isNewest()) guest.apply('settled')
    }
  }

  function findStart({ status, connectedDurationMs }: CallLinkJoinResult, own: CallLinkGuestSeat | null) {
    const isKnown = runtime.callStartedAt !== null && guest.pageState.value !== 'entry'
    if (status !== 'active' || isKnown) return runtime.callStartedAt
    return connectedDurationMs === undefined ? (own?.startedAt ?? null) : Date.now() - connectedDurationMs
  }

  async function openSocket(ticket: string, isCurrent: IsCurrent): Promise<void> {
    const query = new URLSearchParams({
      callCode,
      callroom: toCallroomId(callCode),
      ticket,
      lang: getCurrentLocale(),
    })
    const url = `${getWsBaseUrlForRegion(region)}${CALL_GUEST_SOCKET_PATH}?${query}`
    const isOpen = await runtime.connect(url, undefined, () => !isCurrent())
    goOnIf(isCurrent)
    if (!isOpen) throw new Error('ws_connect_failed')
  }

  async function joinGuestSeat(isCurrent: IsCurrent): Promise<void> {
    const isNewest = joins.begin()
    const call = invitation.value
    if (!call) throw seatTakenError()
    const own = seat.requireOwnSeat()
    const expected = await findEpoch(call)
    goOnIf(isCurrent)
    const answer = await ask(call, own, expected, isNewest)
    const { guestEpoch, status } = answer
    if (guestEpoch !== expected + 1 || seat.isSeatStale(guestEpoch)) throw seatTakenError()

    // Kept even when the page has moved on: a seat that the service has granted is never lost.
    const secret = answer.guestSecret || own?.secret
    const startedAt = findStart(answer, own)
    Object.assign(call, { guestEpoch, status, seatTaken: true })
    if (secret) seat.writeGuestSeat({ secret, epoch: guestEpoch, startedAt })

    goOnIf(isCurrent)
    runtime.callStartedAt = startedAt
    await openSocket(answer.ticket, isCurrent)
  }

  return {
    joinGuestSeat,
    isInFlight: (): boolean => open?.isOnItsWay === true,
    /** Whatever is or was on its way no longer counts. */
    abandon(): void {
      joins.cancel()
      open = null
    },
  }
}

export type Joining = ReturnType<typeof createJoining>
