/** The service's part in one call after another, without a network. Everything takes a moment. */
import { vi } from 'vitest'
import { CallLinkBusinessCode, type CallLinkSession } from '@shared/service/call'
import { CALL_GUEST_SOCKET_PATH, GUEST_NOT_READY_REASON } from '@shared/service/callSocket'
import { AxiosError } from 'axios'
import { sleep, withinTime } from '@shared/util/time'
import { BusinessError } from '@/core/http'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { ANSWER_LIMIT_MS, callLinkApi } from '../api/callLinkApi'

const { ENDED, SEAT_TAKEN, ACTIVE_EXISTS } = CallLinkBusinessCode
/**
 * One way. A request takes this twice, so 40 ms from asking to hearing the answer.
 */
const LATENCY_MS = 20

const voice = (key: string) => ({ key, voiceId: `${key}-id`, provider: 'fish', displayName: key })
const target = {
  presetSupported: true,
  cloneSupported: true,
  voiceKeys: ['ava', 'bo', 'cy', 'di'],
  defaultVoiceKey: 'ava',
}
export const CALL_CATALOG = {
  scope: 'call_link',
  targets: { en: target, zh: target },
  voices: Object.fromEntries(target.voiceKeys.map((key) => [key, voice(key)])),
}

/**
 * Epoch counts the joins so far, and secret stays null until the first of them succeeds.
 */
const createCall = (code: string) => ({
  code,
  status: 'waiting' as CallLinkSession['status'],
  epoch: 0,
  secret: null as string | null,
  /** Also once its guest has withdrawn, who may come back as long as nobody else has asked. */
  isSeatFree: true,
  ticket: '',
  host: null as FakeSocket | null,
  guest: null as FakeSocket | null,
})

function refuse(businessCode: number): never {
  throw new BusinessError('refused', { businessCode })
}

const unanswered = (): AxiosError => new AxiosError('Network Error', AxiosError.ERR_NETWORK)

export function installFakeCallService() {
  const faults = {
    /** Every request fails at once, and no socket opens. */
    isOffline: false,
    /** New sockets neither open nor fail. */
    swallowsHandshakes: false,
    ignoresStarts: false,
    omitsStartAnswer: false,
    ignoresPings: false,
  }
  /** How many requests of each kind are carried out without their answer being heard. */
  let lostAnswers: Partial<Record<keyof typeof callLinkApi, number>> = {}
  /** What waits in a line that stands; null while it flows. */
  let held: (() => void)[] | null = null
  // Starts with a call that has ended, so the first createSession is accepted and
  // getCurrentSession without a code answers null.
  let call = { ...createCall('none'), status: 'ended' as CallLinkSession['status'] }
  let calls = 0
  // The same for the whole of a call, and different for the next: the first call has 1001, the
  // second 1002.
  const taskId = (): number => 1000 + calls

  // Whatever crosses the line goes through here, so that standing it holds back requests and
  // messages alike, in their order.
  const pass = (run: () => void): unknown => (held ? held.push(run) : run())

  // The line and the socket are looked at on delivery, not on sending: a message to a socket that
  // has closed meanwhile is dropped.
  function tell(socket: FakeSocket | null, action: string, data?: object, beside?: object): void {
    const say = (): unknown =>
      socket?.readyState === FakeSocket.OPEN && socket.says({ action, data, ...beside })
    setTimeout(() => pass(say), LATENCY_MS)
  }

  // Tells both sides whether the other is there. A guest who finds the host present also gets the
  // start_response, which the host receives from start instead.
  function greet(): void {
    const state = call.host && call.guest ? 'connected' : 'peer_left'
    for (const socket of [call.host, call.guest]) tell(socket, 'call_state', { state })
    if (state === 'connected') tell(call.guest, 'start_response', { taskId: taskId() })
  }

  function leave(socket: FakeSocket): void {
    // Found by identity, so a socket that was replaced or has left already changes nothing. That
    // makes it harmless to call this again when a cut socket is closed later.
    const side = call.host === socket ? 'host' : call.guest === socket ? 'guest' : null
    if (side) call[side] = null
    if (side && call.status === 'active') greet()
  }

  // Both sides are told before the call forgets their sockets. The guest hears "declined" if the
  // host ends a call that was still waiting, and "ended" otherwise. The sockets stay open, as
  // closing them is left to the clients.
  function end(isByHost = false): void {
    tell(call.guest, 'call_state', { state: isByHost && call.status === 'waiting' ? 'declined' : 'ended' })
    tell(call.host, 'call_state', { state: 'ended' })
    Object.assign(call, { status: 'ended', host: null, guest: null })
  }

  function start(socket: FakeSocket): void {
    if (faults.ignoresStarts) return
    if (call.status === 'ended') return tell(socket, 'error')
    // Asked of a waiting call only: in an active one, a host may come back and start again while
    // the guest is away.
    if (call.status === 'waiting' && !call.guest)
      return tell(socket, 'error', {}, { reasonCode: GUEST_NOT_READY_REASON })
    // The new socket takes the place before the old one is closed, so when the old one leaves, it
    // is no longer the host and the call isn't disturbed.
    const before = call.host
    Object.assign(call, { status: 'active', host: socket })
    // One device at a time. Why its line ends, the other isn't told.
    if (before !== socket && before?.readyState === FakeSocket.OPEN) before.closes(1000)
    // Just the answer is left out. The call has become active all the same, and greet still tells
    // both sides.
    if (!faults.omitsStartAnswer) tell(socket, 'start_response', { taskId: taskId() })
    greet()
  }

  class ServedSocket extends FakeSocket {
    constructor(url: string) {
      super(url)
      // A socket that was closed during the latency doesn't arrive any more.
      setTimeout(() => this.readyState === 0 && this.arrive(new URL(url)), LATENCY_MS)
    }

    private arrive({ pathname, searchParams }: URL): void {
      // Such a handshake isn't queued: it stays unanswered even after the line flows again, and
      // the client has to give up by itself.
      if (held || faults.swallowsHandshakes) return
      const isGuest = pathname === CALL_GUEST_SOCKET_PATH
      // Each join issues another ticket, so one from an earlier join is turned away, as is any
      // ticket for an ended call. A host is let in without a check and takes its place only with
      // "start".
      const isAdmitted = !isGuest || (searchParams.get('ticket') === call.ticket && call.status !== 'ended')
      if (faults.isOffline || !isAdmitted) return this.closes(1006)
      this.opens()
      if (!isGuest) return
      call.guest = this
      if (call.status === 'active') greet()
      else tell(this, 'call_state', { state: 'waiting_host' })
    }

    override send(data: string | ArrayBuffer): void {
      super.send(data)
      // On a standing line this is heard when it flows again. Binary data gives false, which
      // matches no action.
      pass(() => this.hear(typeof data === 'string' && JSON.parse(data).action))
    }

    private hear(action: unknown): void {
      if (action === 'start') start(this)
      if (action === 'stop') end(true)
      if (action === 'ping' && !faults.ignoresPings) tell(this, 'pong')
    }

    override close(code?: number): void {
      super.close(code)
      // The seat is freed before leave clears call.guest, or the comparison would fail. A line
      // that was cut doesn't come this way, so its guest keeps the seat. In an active call the
      // seat isn't freed either.
      pass(() => {
        if (call.guest === this && call.status === 'waiting') call.isSeatFree = true
        leave(this)
      })
      setTimeout(() => this.closes(1000), LATENCY_MS)
    }
  }

  // Joined and online differ after a cut: the seat is still taken, but its socket is gone.
  const session = (): CallLinkSession => ({
    callCode: call.code,
    status: call.status,
    hostLang: 'en',
    guestLang: 'zh',
    guestName: 'Li',
    guestJoined: !call.isSeatFree,
    guestOnline: call.guest !== null,
    taskId: call.status === 'active' ? taskId() : undefined,
  })

  function requireCall(code: string): void {
    if (code !== call.code || call.status === 'ended') refuse(ENDED)
  }

  function requireSeat(code: string, epoch: number, secret: string | null | undefined): void {
    requireCall(code)
    // With a secret it has to be the seat's own, without one the seat has to be free. The epoch
    // must be the current one too: after a first join it is 1, and whoever still expects 0 is
    // refused.
    const maySit = secret ? secret === call.secret : call.isSeatFree
    if (epoch !== call.epoch || !maySit) refuse(SEAT_TAKEN)
  }

  function serve<Name extends keyof typeof callLinkApi>(
    name: Name,
    handle: (
      ...given: Parameters<(typeof callLinkApi)[Name]>
    ) => Awaited<ReturnType<(typeof callLinkApi)[Name]>>,
  ): void {
    // A request that fails offline has changed nothing, while one with a lost answer has been
    // carried out. On a standing line it waits before it is handled, and is still handled later
    // even if the caller's time limit has passed. A refusal is thrown at once and uses up no lost
    // answer.
    async function carryOut(given: Parameters<typeof handle>): Promise<ReturnType<typeof handle>> {
      await sleep(LATENCY_MS)
      if (faults.isOffline) throw unanswered()
      await new Promise<void>((resolve) => pass(resolve))
      const answer = handle(...given)
      await sleep(LATENCY_MS)
      if (!lostAnswers[name]) return answer
      lostAnswers[name] -= 1
      throw unanswered()
    }
    // The cast picks one name so that the spy gets a single signature; the real types are those of
    // handle.
    vi.spyOn(callLinkApi, name as 'getTtsCatalog').mockImplementation((...given) =>
      withinTime(ANSWER_LIMIT_MS, carryOut(given as Parameters<typeof handle>), unanswered),
    )
  }

  serve('getTtsCatalog', () => CALL_CATALOG)
  serve('createSession', () => {
    if (call.status !== 'ended') refuse(ACTIVE_EXISTS)
    call = createCall(`call${(calls += 1)}`)
    return session()
  })
  // With a code, the latest call is reported even after its end. Without one, an ended call gives
  // null.
  serve('getCurrentSession', (code) => (code || call.status !== 'ended' ? session() : null))
  serve('endCurrentSession', (code) => code === call.code && end(true))
  serve('resolvePublic', (code) => {
    requireCall(code)
    const seat = { guestEpoch: call.epoch, seatTaken: !call.isSeatFree }
    return { ...session(), ...seat, hostName: 'Ada', instantCloneAvailable: true }
  })
  serve('joinPublic', (code, { expectedGuestEpoch, guestSecret }) => {
    requireSeat(code, expectedGuestEpoch, guestSecret)
    // The earlier guest is told while call.guest is still theirs, and leaves before the new ticket
    // counts.
    tell(call.guest, 'call_state', { state: 'ended', reason: 'replaced' })
    if (call.guest) leave(call.guest)
    // A returning guest keeps the secret, a new one gets another. For call1 the first is "secret
    // of call1" at epoch 0, and a new guest at epoch 1 gets "secret of call11". The tickets are
    // call1.1 and call1.2.
    call.secret = guestSecret ?? `secret of ${code}${call.epoch || ''}`
    call.epoch += 1
    call.isSeatFree = false
    call.ticket = `${code}.${call.epoch}`
    return { guestEpoch: call.epoch, guestSecret: call.secret, ticket: call.ticket, status: call.status }
  })
  for (const name of ['declineInvitation', 'endAsGuest'] as const) {
    serve(name, (...[code, epoch, secret]) => {
      requireSeat(code, epoch, secret)
      end()
    })
  }
  // The list is shared by all fake sockets, so it starts empty for openSockets to count those of
  // this test.
  FakeSocket.all = []
  vi.stubGlobal('WebSocket', ServedSocket)

  return {
    faults,
    // Accessors, because a test replaces the whole object and serve must see the new one.
    get lostAnswers() {
      return lostAnswers
    },
    set lostAnswers(counts) {
      lostAnswers = counts
    },
    /** Connections stay open, and nothing passes in either direction until the line flows again. */
    stand(): void {
      // Standing twice keeps what already waits.
      held ??= []
    },
    flow(): void {
      const waiting = held ?? []
      // Set before the queue runs, so that whatever it sends in turn goes through at once and
      // isn't queued again.
      held = null
      for (const run of waiting) run()
    },
    end,
    tell,
    // A function, since each new call is another object.
    call: () => call,
    openSockets: (): FakeSocket[] => FakeSocket.all.filter(({ readyState }) => readyState <= FakeSocket.OPEN),
    cut(side: 'host' | 'guest', code = 1006): void {
      const socket = call[side]
      // The service forgets the socket before the client hears of the close, so a client that
      // reacts at once meets the state after the cut.
      if (socket) leave(socket)
      socket?.closes(code)
    },
    migrate: (side: 'host' | 'guest'): void =>
      tell(call[side], 'system_notification', { type: 'call_migrate' }),
  }
}
