/**
 * This browser's hold on a call's one seat. Tabs share it without a lock: every join raises the epoch,
 * and a tab whose epoch is lower than the stored one has lost and never writes again.
 */
import { isValidCallCode } from '@shared/callCode'
import { CallLinkBusinessCode, type CallLinkPublicInfo } from '@shared/service/call'
import { fieldsOf } from '@shared/util/record'
import { BusinessError } from '@/core/http'
import { readLocalText } from '@/core/platform'
import type { Region } from '@/core/region'

const SEAT_SUFFIX = '.seat'

export interface CallLinkGuestSeat {
  secret: string
  /** 0 for a seat that is known by its secret alone. */
  epoch: number
  /** When the call connected. */
  startedAt: number | null
  /** Names a join that is on its way, or whose answer was lost. */
  attempt?: string
}

export const seatTakenError = (): Error =>
  new BusinessError('guest seat unavailable', { businessCode: CallLinkBusinessCode.SEAT_TAKEN })

/** Earlier versions knew one region only; a seat that they stored is still honoured. */
export function callLinkGuestSecretKey(callCode: string, linkRegion: Region, currentRegion: Region): string {
  const regional = `callLink.regionalGuestSecret.${linkRegion}.${callCode}`
  if (linkRegion !== currentRegion || !isValidCallCode(callCode)) return regional
  const legacy = `callLink.guestSecret.${callCode}`
  const holdsSeat = (key: string): boolean =>
    (readLocalText(key) ?? readLocalText(key + SEAT_SUFFIX)) !== null
  return !holdsSeat(regional) && holdsSeat(legacy) ? legacy : regional
}

function parseSeat(text: string): CallLinkGuestSeat | null {
  try {
    const { secret, epoch, startedAt, attempt } = fieldsOf(JSON.parse(text))
    if (typeof secret !== 'string' || !secret || typeof epoch !== 'number' || !Number.isInteger(epoch))
      return null
    const isPast = typeof startedAt === 'number' && startedAt > 0 && startedAt <= Date.now()
    return {
      secret,
      epoch,
      startedAt: isPast ? startedAt : null,
      ...(typeof attempt === 'string' && { attempt }),
    }
  } catch {
    // Not JSON, and so no seat.
    return null
  }
}

export function createGuestSeat(secretKey: string, invitation: () => CallLinkPublicInfo | null) {
  const seatKey = secretKey + SEAT_SUFFIX
  /** What the storage refused to take; undefined while it takes everything. */
  let inMemory: CallLinkGuestSeat | null | undefined

  function readGuestSeat(): CallLinkGuestSeat | null {
    if (inMemory !== undefined) return inMemory
    const [secret, text] = [readLocalText(secretKey), readLocalText(seatKey)]
    if (!text) return secret ? { secret, epoch: 0, startedAt: null } : null
    const seat = parseSeat(text)
    const epoch = invitation()?.guestEpoch ?? 0
    // A tab of an earlier version has joined since, and has stored its secret alone.
    const isOutdated = seat && secret && secret !== seat.secret && epoch > seat.epoch
    return isOutdated ? { secret, epoch, startedAt: null } : seat
  }

  const seatEpoch = (): number => readGuestSeat()?.epoch ?? 0
  const isSeatStale = (epoch: number): boolean => seatEpoch() > epoch

  function store(seat: CallLinkGuestSeat | null): void {
    if (seat) {
      localStorage.setItem(seatKey, JSON.stringify(seat))
      if (!seat.attempt) localStorage.setItem(secretKey, seat.secret)
      return
    }
    if (localStorage.getItem(secretKey) === readGuestSeat()?.secret) localStorage.removeItem(secretKey)
    localStorage.removeItem(seatKey)
  }

  function writeGuestSeat(
    seat: CallLinkGuestSeat | null,
    epoch = seat?.epoch ?? invitation()?.guestEpoch ?? 0,
  ): void {
    if (isSeatStale(epoch)) return
    try {
      store(seat)
      inMemory = undefined
    } catch {
      // Refused or full: this page alone knows of the seat.
      inMemory = seat
    }
  }

  /** Throws when the seat is somebody else's, or a later tab's. */
  function requireOwnSeat(): CallLinkGuestSeat | null {
    const [seat, known] = [readGuestSeat(), invitation()]
    if (known && (seat ? seat.epoch > known.guestEpoch : known.seatTaken)) throw seatTakenError()
    return seat
  }

  const seatSnapshot = (): string =>
    JSON.stringify([readLocalText(secretKey), readLocalText(seatKey), inMemory])

  return {
    readGuestSeat,
    writeGuestSeat,
    requireOwnSeat,
    seatEpoch,
    isSeatStale,
    /** For before a wait. What it returns tells afterwards whether the seat is still as it was. */
    holdSeat(): () => boolean {
      const snapshot = seatSnapshot()
      return () => snapshot === seatSnapshot()
    },
  }
}
