/** The two sockets of a call, and what may be said on each. */
import * as v from 'valibot'
import { toCallroomId } from '../../../src/shared/service/call'
import {
  type CallRequestAction,
  type CallRequestData,
  callRequests,
  type CallTtsConfig,
  GUEST_NOT_READY_REASON,
} from '../../../src/shared/service/callSocket'
import { describeIssues } from '../../../src/shared/service/contract'
import { launches } from '../areas/realtime'
import { cloneOf } from '../areas/voiceClone'
import type { Connection, Message } from '../live/connection'
import { idOf, VOICES } from '../speech/voices'
import type { TokenClaims } from '../tokens'
import type { World } from '../world'
import { type Call, callsOf } from './call'
import { connectCall, hear, setCloned, setInstantClone } from './relay'
import type { CallSide } from './side'

/**
 * The WebSocket close code for a policy violation, sent when a host's socket names no call of
 * theirs.
 */
const REFUSED = 1008

/**
 * Partial, because each side handles only some actions; `act` gets the schema's output type
 * through the same key.
 */
type Handlers = { [Action in CallRequestAction]?: (data: CallRequestData<Action>) => void }

/**
 * `hear` is optional because a refused host's line takes messages and does nothing with them.
 */
interface CallLine {
  take(message: Message): void
  hear?(pcm: Buffer): void
}

/**
 * Without a reason code the spread adds nothing, so the key is left out of the message instead of
 * being sent as undefined.
 */
const refuse = (connection: Connection, msg: string, reasonCode?: string): void =>
  connection.post({ action: 'error', msg, ...(reasonCode && { reasonCode }) })

function serveSide(
  world: World,
  call: Call,
  side: CallSide,
  connection: Connection,
  handlers: Handlers,
): CallLine {
  // A message without data is checked as an empty object, so an action whose fields are all
  // optional may leave it out. Invalid data is answered with an error and never reaches the
  // handler.
  function act<Action extends CallRequestAction>(action: Action, data: unknown): void {
    const { output, issues } = v.safeParse(callRequests[action], data ?? {})
    if (issues) refuse(connection, `Invalid ${action} (${describeIssues(issues)})`)
    else handlers[action]?.(output)
  }
  connection.callSide = side.name
  return {
    take(message) {
      // Answered before the push below, which keeps pings out of the recorded messages.
      if (message.action === 'ping') return connection.post({ action: 'pong' })
      side.messages.push(message)
      // An action that this side has no handler for is recorded and gets no reply. The check on
      // own keys also makes the cast hold, since the handlers' keys are request actions.
      if (Object.hasOwn(handlers, message.action)) act(message.action as CallRequestAction, message.data)
    },
    // Sound counts only while this connection is the one attached to the side. A host's frames are
    // dropped until `start` has attached it, and so are those of a socket that another has
    // replaced.
    hear: (pcm) => void (side.connection === connection && hear(world, call, side, pcm)),
  }
}

function hostHandlers(world: World, call: Call, connection: Connection): Handlers {
  const { host, guest } = call

  function start(data: CallRequestData<'start'>): void {
    // The token is deleted before any check, so a start that is refused uses it up as well. An
    // unknown token finds no launch and fails the comparison of user ids.
    const launch = launches(world).get(data.launchToken ?? '')
    launches(world).delete(data.launchToken ?? '')
    if (launch?.userId !== call.owner.userId) return refuse(connection, 'The launch has expired')
    if (call.status === 'ended') return refuse(connection, 'The call has ended')
    // Only a waiting call is connected here. A start on one that is already active skips this step
    // and just attaches the new connection.
    if (call.status === 'waiting') {
      if (!guest.connection) return refuse(connection, 'The guest is not ready', GUEST_NOT_READY_REASON)
      connectCall(world, call, data, launch.model)
    }
    call.attach(host, connection)
    connection.answer('start', { action: 'start_response', data: { taskId: call.task?.id } }, () =>
      call.greet(),
    )
  }

  function setVoice({ langPair, enabled, voiceId, voiceSelectionSource }: CallTtsConfig): void {
    // With a host of "en" and a guest of "zh", "en-zh" sets the host's voice; any other pair falls
    // to the guest.
    const side = langPair === `${host.lang}-${guest.lang}` ? host : guest
    // The guest's own choice stands, unless the host has made one.
    if (side === guest && guest.voice?.voiceId && voiceSelectionSource === 'default') return
    side.voice = enabled ? { voiceId } : null
  }

  return {
    start,
    stop: () => call.end('host_ended'),
    tts_config: setVoice,
    // Enabling without a stored clone passes false, the same as disabling.
    enableVoiceClone: () => setCloned(call, host, cloneOf(world, connection.claims).hasClone),
    disableVoiceClone: () => setCloned(call, host, false),
  }
}

function guestHandlers(world: World, call: Call, connection: Connection): Handlers {
  return {
    tts_config({ voiceId, requestId = 0 }) {
      // An unknown voice is answered with `applied: false` and leaves the guest's voice as it was.
      const applied = VOICES.some((voice) => idOf(voice) === voiceId)
      connection.answer(
        'tts_config',
        { action: 'call_guest_voice_result', data: { applied, requestId } },
        () => {
          if (applied) call.guest.voice = { voiceId }
        },
      )
    },
    call_account_clone({ enabled, requestId }) {
      // The clone belongs to the account in the seat. The claims that `admitGuest` makes up carry
      // the fixed id "guest", so they can't be used to find it.
      const claims = call.seat?.claims
      const isReady = enabled && Boolean(claims && cloneOf(world, claims).hasClone)
      const state = isReady ? 'ready' : enabled ? 'unavailable' : 'off'
      const answer = { action: 'call_account_clone_state', data: { state, requestId } } as const
      connection.answer('call_account_clone', answer, () => setCloned(call, call.guest, isReady))
    },
    call_clone_consent: ({ enabled }) => setInstantClone(call, enabled),
  }
}

const findCall = (world: World, query: URLSearchParams): Call | undefined =>
  [...callsOf(world).values()].find(({ code }) => toCallroomId(code) === query.get('callroom'))

/** A ticket stands in for a sign-in, once. Null for any but that of the latest join. */
export function admitGuest(world: World, query: URLSearchParams): TokenClaims | null {
  const call = findCall(world, query)
  // The ticket has to be present before it is compared: a used one is null, which would equal the
  // null of a query that names no ticket.
  if (!call?.seat?.ticket || call.seat.ticket !== query.get('ticket') || call.status === 'ended') return null
  call.seat.ticket = null
  return { id: 'guest', sid: `guest of ${call.code}`, target: '', region: call.region, loginType: 'guest' }
}

/** For a connection that was admitted. */
export function guestActions(world: World, connection: Connection, query: URLSearchParams): CallLine {
  // The assertion relies on `admitGuest` having found the call with the same query.
  const call = findCall(world, query)!
  // Attached before anything is said, because `tell` drops its message while the side has no
  // connection.
  call.attach(call.guest, connection)
  if (call.status === 'active') call.greet()
  else call.guest.tell('call_state', { state: 'waiting_host' })
  return serveSide(world, call, call.guest, connection, guestHandlers(world, call, connection))
}

/**
 * Unlike the guest, the host isn't attached here but in `start`, once the launch token has been
 * accepted.
 */
export function hostActions(world: World, connection: Connection, query: URLSearchParams): CallLine {
  const call = findCall(world, query)
  if (call?.owner.userId === connection.claims.id) {
    return serveSide(world, call, call.host, connection, hostHandlers(world, call, connection))
  }
  connection.close(REFUSED, 'no such call')
  return { take: () => {} }
}
