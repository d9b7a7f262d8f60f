import { createServer, connect, type Socket } from 'node:net'
import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { listen } from '../../local/service/listen'
import { openVisitor, type Stage, type Visitor } from './stage'

/** Within this everybody is back once their line is. */
export const BACK_WITHIN = { timeout: 15_000 }

const TICK_MS = 20
const SOCKS = { VERSION: 5, NO_LOGIN: 0, DOMAIN: 3, IPV4: 1 }

/** The way between one browser and everything that it talks to, and what may happen to it. */
export interface Line {
  /** Nothing passes any more, in neither direction, and nobody is told. What is asked for now is never answered. */
  stand(): void
  /** What stood goes on with all that was said meanwhile. What was asked for meanwhile stays unanswered. */
  goOn(): void
  /** Connections go on, but no new one is ever answered, until this is called with false. */
  swallowNew(isOn: boolean): void
  /** Breaks every connection, and refuses new ones until `goOn`. */
  cut(): void
  /** Bytes a second towards the service; null for no limit. Like a router, it takes everything and keeps it. */
  thin(bytesPerSecond: number | null): void
}

/** One direction of one connection. */
interface Lane {
  waiting: Buffer[]
  to: Socket
  isUp: boolean
}

interface Connection {
  page: Socket
  service: Socket
  lanes: Lane[]
}

function parseTarget(request: Buffer): { host: string; port: number } {
  const isDomain = request[3] === SOCKS.DOMAIN
  const host = isDomain
    ? request.subarray(5, 5 + request[4]!).toString()
    : [...request.subarray(4, 8)].join('.')
  return {
    host: host.endsWith('localhost') ? '127.0.0.1' : host,
    port: request.readUInt16BE(request.length - 2),
  }
}

async function openLine(): Promise<Line & { port: number; close(): Promise<void> }> {
  const connections = new Set<Connection>()
  const sockets = new Set<Socket>()
  let state: 'flowing' | 'standing' | 'cut' = 'flowing'
  let isSwallowing = false
  let rate: number | null = null
  let allowance = 0
  /** What waits for a thin line, by its lane, in the order in which it came: a question waits behind the sound. */
  let arrivals: Lane[] = []

  function pass(lane: Lane, limit = Number.POSITIVE_INFINITY): number {
    let passed = 0
    while (lane.waiting.length > 0 && passed < limit) {
      const chunk = lane.waiting.shift()!
      const part = chunk.subarray(0, limit - passed)
      if (part.length < chunk.length) lane.waiting.unshift(chunk.subarray(part.length))
      if (!lane.to.destroyed) lane.to.write(part)
      passed += part.length
    }
    return passed
  }

  function passAll(): void {
    if (state !== 'flowing') return
    if (rate === null) arrivals = []
    for (const { lanes } of connections) for (const lane of lanes) if (!lane.isUp || rate === null) pass(lane)
  }

  const timer = setInterval(() => {
    if (state !== 'flowing' || rate === null) return
    allowance = Math.min(allowance + (rate * TICK_MS) / 1000, rate)
    for (let lane = arrivals[0]; lane && allowance >= 1; lane = arrivals[0]) {
      const { length } = lane.waiting
      allowance -= pass(lane, Math.min(Math.floor(allowance), lane.waiting[0]?.length ?? 0))
      if (length === 0 || lane.waiting.length < length) arrivals.shift()
    }
  }, TICK_MS)

  function join(page: Socket, service: Socket): void {
    const lanes: Lane[] = [
      { waiting: [], to: service, isUp: true },
      { waiting: [], to: page, isUp: false },
    ]
    const connection = { page, service, lanes }
    connections.add(connection)
    for (const [at, from] of [page, service].entries()) {
      from.on('data', (chunk) => {
        lanes[at]!.waiting.push(chunk)
        if (lanes[at]!.isUp) arrivals.push(lanes[at]!)
        passAll()
      })
      from.on('close', () => {
        // A line that stands tells nobody of an end either.
        const end = (): void => {
          if (state === 'standing') return void setTimeout(end, 100)
          passAll()
          connections.delete(connection)
          lanes[at]!.to.end()
        }
        end()
      })
    }
  }

  async function accept(page: Socket): Promise<void> {
    sockets.add(page)
    page.on('error', () => undefined)
    page.on('close', () => sockets.delete(page))
    if (state === 'cut') return void page.destroy()
    if (state === 'standing' || isSwallowing) return
    const next = (): Promise<Buffer> => new Promise((resolve) => page.once('data', resolve))
    await next()
    page.write(Buffer.from([SOCKS.VERSION, SOCKS.NO_LOGIN]))
    const target = parseTarget(await next())
    const service = connect(target)
    sockets.add(service)
    service.on('close', () => sockets.delete(service))
    service.on('error', () => page.destroy())
    service.on('connect', () => {
      join(page, service)
      page.write(Buffer.from([SOCKS.VERSION, 0, 0, SOCKS.IPV4, 0, 0, 0, 0, 0, 0]))
    })
  }

  const server = createServer((page) => void accept(page))
  return {
    port: await listen(server, 0),
    stand: () => void (state = 'standing'),
    goOn() {
      state = 'flowing'
      passAll()
    },
    swallowNew: (isOn) => void (isSwallowing = isOn),
    cut() {
      state = 'cut'
      for (const socket of sockets) socket.destroy()
    },
    thin(bytesPerSecond) {
      rate = bytesPerSecond
      passAll()
    },
    async close() {
      clearInterval(timer)
      for (const socket of sockets) socket.destroy()
      await new Promise((done) => server.close(done))
    },
  }
}

/** A visitor who reaches the world through a line that may be tampered with, until the test is over. */
export async function openVisitorOnLine(stage: Stage): Promise<Visitor & { line: Line }> {
  const line = await openLine()
  const visitor = await openVisitor(stage, { proxy: `socks5://127.0.0.1:${line.port}` })
  async function close(): Promise<void> {
    await visitor.close()
    await line.close()
  }
  onTestFinished(close)
  return { ...visitor, line, close }
}

export const MISSED_SPEECH = /^Disconnected for \d+ s/
/** For whoever reads what somebody else's line has lost. */
export const MISSED_BY_OTHERS = /^There was an interruption/

/** The text says where words may be missing, and a screen reader says it once. */
export async function expectMissedSpeech(page: Page, words = MISSED_SPEECH): Promise<void> {
  await page.getByRole('log').getByText(words).waitFor()
  await page.locator('[aria-live=polite]').getByText(words).waitFor({ state: 'attached' })
}
