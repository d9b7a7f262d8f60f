/** Calls: the host's session, and the seat that a guest takes with the link alone. */
import * as calls from '../../../src/shared/service/call'
import { signedIn, workspaceOf } from '../access'
import { Call, callsOf, randomWord } from '../call/call'
import { serve, type CallTo } from '../contract'
import { text, type AnyCall, type Answer, type Refusal, type Routes } from '../http'
import { regionOf } from '../login'
import type { World } from '../world'
import { voiceCatalogue } from './speech'

const { NOT_FOUND, ENDED, SEAT_TAKEN, ACTIVE_EXISTS, DISABLED } = calls.CallLinkBusinessCode
/**
 * One refusal for all that maySit turns down, so a guest cannot tell an outdated epoch from a
 * wrong secret.
 */
const TAKEN: Refusal = { code: SEAT_TAKEN, msg: 'Somebody else has joined this call' }

/** The user's call that goes on; with a code, that very call even after its end. */
const callOf = (world: World, userId: string, code?: string | null): Call | undefined =>
  [...callsOf(world).values()].find(
    (call) => call.owner.userId === userId && (code ? call.code === code : call.status !== 'ended'),
  )

/** Wraps an endpoint of a link. A call is known in its own region only. */
function ofLink<Given extends AnyCall & { params: { callCode: string } }, Data>(
  world: World,
  handler: (call: Call, request: Given) => NoInfer<Answer<Data>>,
): (request: Given) => Answer<Data> {
  return (request) => {
    // Looked up at each request, since calls come and go after the routes are built.
    const call = callsOf(world).get(request.params.callCode)
    // A call that does not exist has no region and fails the same comparison, so a wrong region
    // and an unknown code get the same answer.
    if (call?.region !== regionOf(request)) return { code: NOT_FOUND, msg: 'No such call' }
    // Handlers behind a link can rely on a call that has not ended.
    return call.status === 'ended' ? { code: ENDED, msg: 'The call has ended' } : handler(call, request)
  }
}

/** A free seat is anybody's who knows of the latest join. */
const maySit = (call: Call, epoch: number, secret: string | null | undefined): boolean =>
  epoch === call.epoch && (secret ? secret === call.seat?.secret : !call.takenSeat)

/**
 * Seats a guest, either a new one or the present one coming back with their secret. Each join
 * raises the epoch: if two guests both saw epoch 4, the first is seated and moves it to 5, and the
 * second, still sending 4, gets TAKEN.
 */
function join(world: World, call: Call, { body, headers }: CallTo<typeof calls.joinCall>) {
  if (!maySit(call, body.expectedGuestEpoch, body.guestSecret)) return TAKEN
  // A guest who comes back may still have an old connection. It is told that it was replaced and
  // is detached before the seat is given anew.
  if (call.guest.connection) {
    call.guest.dismiss('ended', 'replaced')
    call.detach(call.guest)
  }
  // Without a secret this is a new person, who must not speak with the voice of the guest before.
  // It has to precede the next line, or a voice just chosen would be lost.
  if (!body.guestSecret) call.guest.forgetVoice()
  if (body.voiceId) call.guest.voice = { voiceId: body.voiceId }
  // maySit has already matched the secret with the seat, so a returning guest keeps name and
  // secret, and a guestName in the body is ignored.
  const own = body.guestSecret ? call.seat : null
  const { name, secret } = own ?? { name: text(body.guestName), secret: randomWord() }
  // Renewed at each join, even when the secret stays the same.
  const ticket = randomWord()
  call.seat = { name, secret, ticket, claims: world.claims(headers.authorization) }
  call.epoch += 1
  call.expectGuest()
  // Read only now, so that the guest receives the raised epoch, which their next request has to
  // name, and the status after expectGuest.
  const { epoch: guestEpoch, status, connectedMs: connectedDurationMs } = call
  return { data: { guestEpoch, guestSecret: secret, status, ticket, connectedDurationMs } }
}

export function callRoutes(world: World): Routes {
  return serve(calls, {
    'POST /call_link/session': signedIn(world, (request, user) => {
      if (world.settings.calls === 'off') return { code: DISABLED, msg: 'Calls are not available' }
      const earlier = callOf(world, user.id)
      if (earlier && !earlier.isAbandoned) return { code: ACTIVE_EXISTS, msg: 'A call is in progress' }
      // Ending the abandoned call before the new one is stored leaves the user with one ongoing
      // call, which callOf relies on when no code is given.
      earlier?.end('host_gone')
      const owner = { userId: user.id, workspace: workspaceOf(request) }
      const call = new Call(owner, regionOf(request), request.body.hostLang, request.body.guestLang)
      callsOf(world).set(call.code, call)
      return { data: call.session }
    }),
    'GET /call_link/session/current': signedIn(world, (request, user) => {
      const call = callOf(world, user.id, request.query.get('callCode'))
      // Asking for the session doubles as a sign that the host is still there.
      if (call) call.hostSeenAt = Date.now()
      return { data: call?.session ?? null }
    }),
    'DELETE /call_link/session/current': signedIn(world, (request, user) => {
      // Without a matching call there is nothing to end, and the answer is still a success.
      callOf(world, user.id, request.query.get('callCode'))?.end('host_ended')
      return {}
    }),
    'GET /call_link/tts-catalog': (request) => ({
      data: voiceCatalogue(request, 'call_link', request.query.get('locale')),
    }),

    'GET /call_link/public/{callCode}/resolve': ofLink(world, (call) => ({
      data: {
        hostName: world.users.get(call.owner.userId)?.nickname,
        hostLang: call.host.lang,
        guestLang: call.guest.lang,
        status: call.status,
        guestEpoch: call.epoch,
        seatTaken: call.takenSeat !== null,
        instantCloneAvailable: true,
      },
    })),
    'POST /call_link/public/{callCode}/join': ofLink(world, (call, request) => join(world, call, request)),
    'POST /call_link/public/{callCode}/decline': ofLink(world, (call, { body }) => {
      // The secret is optional here, so someone who was never seated can decline while the seat is
      // free.
      if (!maySit(call, body.guestEpoch, body.guestSecret)) return TAKEN
      // A connected call is not declined but ended, through the route below.
      if (call.status === 'active') return { code: ACTIVE_EXISTS, msg: 'The call has connected' }
      call.end('guest_declined')
      return {}
    }),
    'POST /call_link/public/{callCode}/end': ofLink(world, (call, { body }) => {
      // The secret is demanded first, because maySit alone would let anyone through while the seat
      // is free.
      if (!body.guestSecret || !maySit(call, body.guestEpoch, body.guestSecret)) return TAKEN
      call.end('guest_ended')
      return {}
    }),
  })
}
