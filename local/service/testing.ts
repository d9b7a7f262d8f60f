/*
 * Drives a running service from outside: `clientOf` sends HTTP requests, and `Line` holds a
 * WebSocket with the messages it has heard. The token from `signIn` is passed by the test to the
 * calls that need it. `open` first resolves an address and a launch token, then connects and
 * speaks; `begin` and `present` go on from there. Heard messages are never dropped, so a wait also
 * finds one that came before it.
 */
import { WebSocket } from 'ws'
import type { Faults } from './faults'
import type { Fields } from './http'
import type { LocalService } from './server'

/** A small client of the service, for its own tests. */

export interface Envelope {
  success: boolean
  code: number
  msg: string
  data: Fields
}

export type Heard = Fields & { action: string; data: Fields }

/**
 * 2048 samples in 128 ms are 16 a millisecond, or 16 kHz; the two constants have to change
 * together.
 */
const FRAME_SAMPLES = 2048
const FRAME_MS = 128
/**
 * Peak of the tone in 16-bit samples, which end at 32767; level 0 is silence.
 */
const SPEECH = 8000

/** One frame of a steady tone, or of silence. */
export const frame = (level: number): Buffer =>
  Buffer.from(Int16Array.from({ length: FRAME_SAMPLES }, (_, i) => Math.sin(i / 5) * level).buffer)

/** A list that can be waited on. */
class Ear {
  readonly heard: Heard[] = []
  private readonly waiting = new Set<() => void>()

  hear(message: Heard): void {
    this.heard.push(message)
    for (const check of this.waiting) check()
  }

  /** The first message that fits, now or later. */
  next(fits: (message: Heard) => boolean): Promise<Heard> {
    // Never settles if nothing fits. The search starts at the first message, so a second wait for
    // the same thing gets the same message again.
    return new Promise((resolve) => {
      const check = (): void => {
        const found = this.heard.find(fits)
        if (!found) return
        this.waiting.delete(check)
        resolve(found)
      }
      // Added before it runs, because a check that succeeds at once takes itself out of the set.
      this.waiting.add(check)
      check()
    })
  }
}

export class Line {
  private readonly ear = new Ear()
  readonly opened: Promise<void>
  /** The code with which the line was closed. */
  readonly closed: Promise<number>
  private readonly socket: WebSocket

  constructor(address: string) {
    this.socket = new WebSocket(address)
    this.socket.on('message', (raw) => this.ear.hear(JSON.parse(String(raw)) as Heard))
    this.opened = new Promise((resolve) => this.socket.on('open', resolve))
    this.closed = new Promise((resolve) => this.socket.on('close', resolve))
  }

  get heard(): Heard[] {
    return this.ear.heard
  }

  say(action: string, data?: Fields): void {
    this.socket.send(JSON.stringify({ action, data }))
  }

  hears(action: string, fits: (data: Fields) => boolean = () => true): Promise<Heard> {
    return this.ear.next((message) => message.action === action && fits(message.data))
  }

  /** With 1001 for a page that is gone. */
  close(code: number): void {
    this.socket.close(code)
  }

  /** Sends sound: speech, or silence. */
  sound(ms: number, level = SPEECH): void {
    const pcm = frame(level)
    // Rounds up to whole frames and sends them at once, not at the pace of speech: 1000 ms make 8
    // frames, or 1024 ms.
    for (let sent = 0; sent < ms; sent += FRAME_MS) this.socket.send(pcm)
  }

  /** Speaks until so many sentences have come back whole. */
  async speak(sentences: number): Promise<void> {
    const ended = (): number =>
      this.heard.filter(({ action, data }) => action === 'asr' && data.sentenceEnd).length
    // Counted from what has come so far, so a line can speak repeatedly.
    const wanted = ended() + sentences
    while (ended() < wanted) {
      this.sound(1000)
      // Counted before the ping, since `hears('pong')` would be content with an older pong. The
      // ping follows the sound on the same socket, and waiting for its answer lets messages arrive
      // between two rounds.
      const pongs = this.heard.filter(({ action }) => action === 'pong').length
      this.say('ping')
      await this.ear.next(() => this.heard.filter(({ action }) => action === 'pong').length > pongs)
    }
  }
}

export function clientOf(service: LocalService) {
  async function call(
    method: string,
    path: string,
    { body, token, headers }: { body?: Fields; token?: string; headers?: Record<string, string> } = {},
  ) {
    // Redirects are left for the test to look at, and `headers` comes last so that it can replace
    // a default such as the region.
    const response = await fetch(service.url + path, {
      method,
      redirect: 'manual',
      headers: {
        ...(body && { 'content-type': 'application/json' }),
        ...(token && { authorization: `Bearer ${token}` }),
        'x-region': 'global',
        ...headers,
      },
      body: body && JSON.stringify(body),
    })
    // An answer that is no JSON object gives an empty envelope, whose fields are undefined
    // whatever the type says.
    const text = await response.text()
    return { response, envelope: (text.startsWith('{') ? JSON.parse(text) : {}) as Envelope }
  }

  async function signIn(target = 'ada@example.com', headers?: Record<string, string>): Promise<string> {
    const body = { type: 'email', target, code: '000000' }
    const { envelope } = await call('POST', '/api/user/loginWithVerifyCodeAndInvite', { body, headers })
    return envelope.data.token as string
  }

  async function resolve(token: string, body: Fields = {}): Promise<Fields> {
    return (await call('POST', '/api/realtime/resolve', { body, token })).envelope.data
  }

  /** Opens a line and says `start` or `resume` on it, without waiting for the answer. */
  async function open(token: string, action: 'start' | 'resume', data: Fields): Promise<Line> {
    const launch = await resolve(token, { speechShareMode: data.speechShareMode })
    const address = launch.wsUrl ?? `${service.wsUrl}${String(launch.wsEndpoint)}`
    const line = new Line(`${String(address)}?token=${token}&lang=en-US`)
    // Sending while the socket still connects would throw.
    await line.opened
    line.say(action, { ...data, launchToken: launch.launchToken })
    return line
  }

  /** A line whose task runs. */
  async function begin(token: string, data: Fields): Promise<Line> {
    const line = await open(token, 'start', data)
    await line.hears('start_response')
    return line
  }

  /** A presentation in German and Japanese that runs. */
  async function present(token: string): Promise<{ line: Line; code: string }> {
    const line = await begin(token, {
      speechShareMode: true,
      diarizationEnabled: true,
      transLangList: ['en-de', 'en-ja'],
      speechShareMainTargetLang: 'de',
    })
    // The task id is fixed, so this works only for the first task of a fresh world.
    const { envelope } = await call('POST', '/api/speech_share/session', { token, body: { taskId: 1001 } })
    return { line, code: String(envelope.data.shareCode) }
  }

  const ask = (faults: Faults) => call('POST', '/_local/faults', { body: faults as Fields })

  return { call, signIn, resolve, open, begin, present, ask }
}
