/*
 * Lists the devices of an account, signs them out and sets how many may be signed in. There are
 * two ways in: signedIn for a device with a session, and held for a sign-in that waits and carries
 * a management token. Both lead to the same page and revoke, which work from a user id alone. A
 * held sign-in is turned into a real one by the complete call, which hands it to enter.
 */
import * as calls from '../../../src/shared/service/devices'
import { signedIn } from '../access'
import { serve, type CallTo, type DataFor } from '../contract'
import { text, type Answer, type AnyCall, type Handler, type Routes } from '../http'
import { deviceLimit, enter, heldLogins, setDeviceLimit, type HeldLogin } from '../login'
import { byActivity, endSession, sessionsOf } from '../sessions'
import { withoutBearer } from '../tokens'
import type { Session, World } from '../world'

const LIMIT_BELOW_ACTIVE = 1011
const MANAGEMENT_EXPIRED = 4006
const NO_SUCH_SESSION = 1012
const INVALID = 400
const PAGE_SIZE = 10

/** A cursor names the last session shown. A count would skip devices once one before it is signed out. */
const cursorOf = ({ lastActiveAt, id }: Session): string => `${lastActiveAt}:${id}`

/**
 * Expects the sessions in the order of byActivity, the one that the cursor is compared by.
 */
function after(cursor: string | null | undefined, sessions: Session[]): Session[] {
  if (!cursor) return sessions
  // Only the first two parts are used, so a session id must not contain a colon.
  const [time, id = ''] = cursor.split(':')
  // Compares by position and does not search for the session, so the one named by the cursor need
  // not exist any more.
  return sessions.filter((session) => byActivity({ lastActiveAt: Number(time), id }, session) < 0)
}

/** The devices on which an account is signed in, seen from one of them or from a sign-in that is held. */
export function deviceRoutes(world: World): Routes {
  // Counted afresh at each call, so it has to be called after a change for the reply to show it.
  const counts = (userId: string) => ({
    activeCount: sessionsOf(world, userId).length,
    maxDevices: deviceLimit(world, userId),
    maxDevicesLimit: world.settings.maxDevices,
  })

  // currentId is null for a held sign-in, which has no session yet: no device is then marked as
  // current, and all but the legacy ones can be revoked.
  function page(
    call: CallTo<typeof calls.listSessions>,
    userId: string,
    currentId: string | null,
  ): Answer<calls.DeviceSessionPage> {
    const sessions = after(call.query.get('cursor'), sessionsOf(world, userId))
    const shown = sessions.slice(0, PAGE_SIZE).map(({ id, device, region, lastActiveAt, isLegacy }) => ({
      sessionId: id,
      deviceName: device.name,
      osName: device.osName,
      osVersion: device.osVersion,
      clientName: device.clientName,
      clientVersion: device.clientVersion,
      location: { region: '', country: region === 'cn' ? 'CN' : 'DE' },
      lastActiveAt,
      isCurrent: id === currentId,
      canRevoke: id !== currentId && !isLegacy,
      source: isLegacy ? 'LEGACY' : 'LOGIN',
    }))
    // A cursor is given only when more remains. With 23 sessions the pages hold 10, 10 and 3, and
    // the last has none; with exactly 10 the first page has none either.
    return {
      data: {
        sessions: shown,
        ...(currentId && { currentSessionId: currentId }),
        ...(sessions.length > PAGE_SIZE && { nextCursor: cursorOf(sessions[PAGE_SIZE - 1]!) }),
        ...counts(userId),
      },
    }
  }

  function revoke(userId: string, sessionId: string): Answer<DataFor<typeof calls.revokeSession>> {
    const session = world.sessions.get(sessionId)
    // A session of another user is answered just like one that does not exist, so the reply does
    // not reveal it.
    if (session?.userId !== userId) return { code: NO_SUCH_SESSION, msg: 'This device is signed out already' }
    endSession(world, session.id)
    return { data: counts(userId) }
  }

  /** For calls that carry the management token of a held sign-in. */
  const held =
    <Given extends AnyCall, Data>(
      handler: (call: Given, login: HeldLogin, token: string) => NoInfer<Answer<Data>>,
    ): Handler<Given, Data> =>
    (call) => {
      const token = withoutBearer(text(call.headers.authorization))
      const login = heldLogins(world).get(token)
      // An unknown token and an expired one get the same answer. Time is checked at each call, so
      // a login still in the map is of no use once it has expired.
      return login && login.expiresAt > Date.now()
        ? handler(call, login, token)
        : { code: MANAGEMENT_EXPIRED, msg: 'Please sign in again', status: 401 }
    }

  return serve(calls, {
    'GET /user/sessions': signedIn(world, (call, user, { sid }) => page(call, user.id, sid)),
    'DELETE /user/sessions/{id}': signedIn(world, (call, user) => revoke(user.id, call.params.id)),
    'POST /user/sessions/revoke-others': signedIn(world, (_call, user, { sid }) => {
      // Spares the session that the request came with.
      for (const { id } of sessionsOf(world, user.id)) if (id !== sid) endSession(world, id)
      return { data: counts(user.id) }
    }),
    'PATCH /user/session-settings': signedIn(world, (call, user) => {
      const requestedMaxDevices = call.body.maxDevices
      const { activeCount, maxDevicesLimit } = counts(user.id)
      // The integer check comes first and rules out text, NaN and a missing value, so the
      // comparisons after it deal with whole numbers only.
      if (
        !Number.isInteger(requestedMaxDevices) ||
        requestedMaxDevices < 1 ||
        requestedMaxDevices > maxDevicesLimit
      ) {
        return { code: INVALID, msg: `Choose 1 to ${maxDevicesLimit} devices` }
      }
      // A lower limit signs nobody out by itself. With 5 devices active and 3 requested, the reply
      // asks for 2 revocations and the old limit stays.
      if (activeCount > requestedMaxDevices) {
        const requiredRevocations = activeCount - requestedMaxDevices
        return {
          code: LIMIT_BELOW_ACTIVE,
          msg: 'Too many devices are signed in',
          data: { activeCount, requiredRevocations, requestedMaxDevices },
        }
      }
      setDeviceLimit(world, user.id, requestedMaxDevices)
      return { data: counts(user.id) }
    }),

    'GET /user/login-management/sessions': held((call, { userId }) => page(call, userId, null)),
    'DELETE /user/login-management/sessions/{id}': held((call, { userId }) => revoke(userId, call.params.id)),
    'POST /user/login-management/complete': held((_call, login, token) => {
      // Taken off hold before entering, so that the token works once: a second call with it is
      // told to sign in again.
      heldLogins(world).delete(token)
      return enter(world, login)
    }),
  })
}
