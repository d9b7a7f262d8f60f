/** A presentation that goes on by itself, and the line between it and one viewer, on which anything may happen. */
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { type FakeAnswer, fakeService, ok } from '@/core/http/testing/fakeService'
import { SERVICE_DOMAIN } from '@/core/region/settings'

const LATENCY_MS = 40
/** After this, the service has given up a connection on which nothing came. */
const FORGOTTEN_AFTER_MS = 20_000
const RESENT_SENTENCES = 2
const OWNER = { apiBaseUrl: `https://api-2.${SERVICE_DOMAIN}/api` }

/**
 * "cut" breaks connections and the viewer is told; "frozen" holds messages back and tells nobody.
 */
type Network = 'good' | 'cut' | 'frozen'
type Message = { action: string; data?: Record<string, unknown> }

/**
 * Reads the clock at once, so fake timers must be in place before this is called. The network,
 * tickets and presentation are shared by the sockets, the HTTP answers and the controls that are
 * returned.
 */
export function createFakeShare() {
  let network: Network = 'good'
  let frozenAt = 0
  let acceptsSockets = true
  let isTokenGood = true
  let tickets = 0
  // Tickets are numbered from 1, and those up to this number are refused. After three tickets
  // `expireTickets` sets 3, so ticket 3 is turned away and ticket 4 gets in.
  let expiredTickets = 0
  let isPresenting = true
  let presentedMs = 0
  let presentingSince = Date.now()
  /** When each sentence was said, in ms of the presentation. */
  const sentences: number[] = []
  // Lets a test tell the timers of this fake from those of the viewer.
  let pendingTimers = 0
  // Null means that the request is answered normally; anything else takes the place of the answer.
  let http: () => FakeAnswer | Promise<FakeAnswer> | null = () => null
  const sockets = new Set<ShareSocket>()
  /** What has reached the viewer. */
  const heard = new Map<number, string>()

  const never = (): Promise<never> => new Promise(() => {})
  function later(act: () => void, delayMs = LATENCY_MS): void {
    pendingTimers += 1
    setTimeout(() => {
      pendingTimers -= 1
      act()
    }, delayMs)
  }

  // Finished stretches plus the running one: 5000 ms presented earlier and 2500 ms since the
  // return make 7.5, which `session` reports as 7.
  const elapsed = (): number => (presentedMs + (isPresenting ? Date.now() - presentingSince : 0)) / 1000
  const session = () => ({
    shareCode: 'ROOM',
    status: isPresenting ? 'active' : 'suspended',
    langPairs: ['en-de'],
    elapsedTime: Math.floor(elapsed()),
  })

  /** On the service's side; the viewer's may not know yet that one has ended. */
  class ShareSocket extends FakeSocket {
    private readonly held: Message[] = []

    /**
     * On a cut network the socket breaks after the latency. On a frozen one, or when handshakes
     * are swallowed, it just stays connecting and the service doesn't know it.
     */
    constructor(url: string) {
      super(url)
      if (network === 'cut') later(() => this.breaks())
      if (network !== 'good' || !acceptsSockets) return
      sockets.add(this)
      later(() => this.admit())
    }

    /**
     * Things may have changed during the latency: the viewer may have closed the socket, or the
     * service dropped it. If the network is no longer good, the socket is forgotten and stays
     * connecting.
     */
    private admit(): void {
      if (this.readyState !== 0 || !sockets.has(this)) return
      if (network !== 'good') return void sockets.delete(this)
      this.opens()
      later(() => this.greet(), 0)
    }

    /**
     * The refusal comes after the socket has opened, as a close code. A URL without a ticket
     * yields `Number(null)`, which is 0 and counts as expired.
     */
    private greet(): void {
      const ticket = Number(new URL(this.url).searchParams.get('joinTicket'))
      if (!isTokenGood) return this.ends(4401)
      if (ticket <= expiredTickets) return this.ends(4403)
      this.tell({ action: 'share_status', data: session() })
      const { length } = sentences
      // Of five sentences 4 and 5 are sent again; with one, the lower bound keeps the first id at
      // 1; with none, the loop doesn't run.
      for (let id = Math.max(1, length - RESENT_SENTENCES + 1); id <= length; id++) this.speak(id)
    }

    /**
     * Frozen messages wait in `held`; on a cut network, or before the socket is open, they are
     * lost.
     */
    tell(message: Message): void {
      if (network === 'frozen') this.held.push(message)
      else if (network === 'good' && this.readyState === FakeSocket.OPEN) this.says(message)
    }

    speak(sentenceId: number): void {
      const endMs = sentences[sentenceId - 1]!
      const said = { sentenceId, text: `Sentence ${sentenceId}`, sentenceEnd: true, startMs: endMs, endMs }
      this.tell({ action: 'asr', data: { ...said, transType: 'en-de', lang: 'en' } })
    }

    /**
     * Recorded on delivery rather than in `tell`, so held or lost messages don't count as heard. A
     * sentence sent twice keeps its one entry.
     */
    override says(message: Message): void {
      if (message.action === 'asr') heard.set(Number(message.data?.sentenceId), String(message.data?.text))
      super.says(message)
    }

    override send(data: string): void {
      super.send(data)
      // A socket that the service has dropped gets no pong, which is the sign by which the viewer
      // can notice a dead connection.
      if (data.includes('"ping"')) later(() => sockets.has(this) && this.tell({ action: 'pong' }))
    }

    override close(code?: number, reason?: string): void {
      super.close(code, reason)
      sockets.delete(this)
    }

    goOn(): void {
      // `splice` empties the list first, so a message that is held back again isn't met twice in
      // this loop.
      for (const message of this.held.splice(0)) this.tell(message)
    }

    /**
     * The check on `readyState` keeps a socket that is closing or closed from being closed once
     * more.
     */
    ends(code: number): void {
      sockets.delete(this)
      if (this.readyState < 2) this.closes(code)
    }

    breaks(): void {
      // The error comes before the close with 1006, as in a browser.
      if (this.readyState < 2) this.fails()
      this.ends(1006)
    }
  }

  function tellStatus(): void {
    for (const socket of sockets) socket.tell({ action: 'share_status', data: session() })
  }

  // The order matters: requests outside the share succeed whatever the network does, and a mishap
  // set through `http` shows only while the network is good.
  fakeService(({ url = '' }) => {
    if (!url.includes('/speech_share/')) return ok()
    if (network === 'frozen') return never()
    if (network === 'cut') return Promise.reject(new Error('no network'))
    const mishap = http()
    if (mishap) return mishap
    if (url.endsWith('resolve')) return ok({ ...OWNER, status: session().status })
    if (!url.endsWith('join')) return ok(session())
    tickets += 1
    return ok({ ...OWNER, joinTicket: String(tickets), joinTicketExpiresAt: Date.now() + 60_000 })
  })

  return {
    Socket: ShareSocket,
    heard,
    elapsed,
    // Sockets whose handshake was swallowed aren't counted, as they were never added to the set.
    openSockets: (): ShareSocket[] => [...sockets].filter(({ readyState }) => readyState < 2),
    pendingTimers: (): number => pendingTimers,
    speak(): void {
      if (!isPresenting) return
      sentences.push(Math.ceil(elapsed() * 1000))
      for (const socket of sockets) socket.speak(sentences.length)
    },
    present(isNow: boolean): void {
      // Repeating the present state must change nothing: a second pause would add the time since
      // `presentingSince` again.
      if (isNow === isPresenting) return
      if (isNow) presentingSince = Date.now()
      else presentedMs += Date.now() - presentingSince
      isPresenting = isNow
      tellStatus()
    },
    cut(): void {
      network = 'cut'
      for (const socket of sockets) socket.breaks()
    },
    /** Nothing passes any more, and nobody is told. */
    freeze(): void {
      // Freezing twice keeps the first moment, so the time until the service forgets counts from
      // there.
      if (network === 'good') frozenAt = Date.now()
      network = 'frozen'
    },
    /** What was asked for while the line stood stays unanswered. */
    mend(): void {
      // The former state is remembered because the network has to be good before `goOn`, or the
      // messages would only be held again.
      const before = network
      network = 'good'
      acceptsSockets = true
      http = () => null
      if (before !== 'frozen') return
      const isForgotten = Date.now() - frozenAt >= FORGOTTEN_AFTER_MS
      for (const socket of sockets) {
        // After 25 seconds frozen, the service drops the socket silently and the viewer still
        // believes it open. After 4 seconds, the held messages arrive in their order. A socket
        // that was still connecting is dropped either way.
        if (isForgotten || socket.readyState === 0) sockets.delete(socket)
        else socket.goOn()
      }
    },
    /** The viewer moves to another network, on which the old connections are worth nothing. */
    changeNetwork(): void {
      // The sockets aren't closed, so to the viewer they look alive but stay silent.
      sockets.clear()
      network = 'good'
    },
    failRequests: (): void => void (http = () => ({ status: 502 })),
    swallowRequests: (): void => void (http = never),
    /** New connections are neither accepted nor refused, though the service answers everything else. */
    swallowHandshakes: (): void => void (acceptsSockets = false),
    expireTickets: (): void => void (expiredTickets = tickets),
    drain(): void {
      for (const socket of sockets) {
        socket.tell({ action: 'system_notification', data: { type: 'server_draining' } })
      }
    },
    // Lasts until `renewToken`; `mend` doesn't undo it. Off a good network open sockets aren't
    // told, and the token is checked again only when a new one is greeted.
    refuseToken(): void {
      isTokenGood = false
      if (network === 'good') for (const socket of sockets) socket.ends(4401)
    },
    renewToken: (): void => void (isTokenGood = true),
  }
}
