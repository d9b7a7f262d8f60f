import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { areas } from './areas/index'
import { controlRoutes } from './control'
import {
  compileRoutes,
  crossOrigin,
  findRoute,
  parseBody,
  readBody,
  sendAnswer,
  type Answer,
  type Call,
} from './http'
import { attachSockets } from './live/sockets'
import { World, type HttpFault } from './world'

export interface LocalService {
  /** Base address for HTTP calls, without `/api`. */
  url: string
  /** Base address for sockets. */
  wsUrl: string
  port: number
  world: World
  close(): Promise<void>
}

const delay = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

function takeFault(world: World, path: string): HttpFault | undefined {
  const fault = world.httpFaults.find((one) => one.path === path)
  if (fault && --fault.times <= 0) world.httpFaults.splice(world.httpFaults.indexOf(fault), 1)
  return fault
}

/** Starts the stand-in of the cloud service; port 0 takes a free one. */
export async function startService(port = 0): Promise<LocalService> {
  const world = new World()
  const product = compileRoutes(Object.assign({}, ...areas.map((area) => area(world))))
  const control = compileRoutes(controlRoutes(world))

  async function answerCall(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const headers = crossOrigin(request.headers.origin)
    if (request.method === 'OPTIONS') {
      response.writeHead(204, headers).end()
      return
    }
    const address = new URL(request.url ?? '/', 'http://localhost')
    const isProduct = address.pathname.startsWith('/api/')
    const path = isProduct ? address.pathname.slice('/api'.length) : address.pathname
    const found = findRoute(isProduct ? product : control, request.method ?? 'GET', path)
    const raw = await readBody(request)
    const call: Call = {
      method: request.method ?? 'GET',
      path,
      params: found?.params ?? {},
      query: address.searchParams,
      headers: request.headers,
      body: parseBody(raw, request.headers['content-type']),
      raw,
    }
    const fault = isProduct ? takeFault(world, path) : undefined
    if (fault?.delayMs) await delay(fault.delayMs)
    let answer: Answer
    if (fault && (fault.status || fault.code)) {
      answer = {
        code: fault.code ?? fault.status!,
        msg: fault.msg ?? 'Failed on request',
        status: fault.status,
      }
    } else if (found) {
      answer = await found.handler(call)
    } else {
      answer = { code: 404, msg: `No such call: ${call.method} ${path}`, status: 404 }
    }
    if (fault?.data !== undefined) answer = { data: fault.data }
    sendAnswer(response, answer, { ...headers, ...fault?.headers })
  }

  const server = createServer((request, response) => {
    answerCall(request, response).catch((error: unknown) => {
      console.error('[service]', request.method, request.url?.split('?')[0], error)
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  const sockets = attachSockets(server, world)
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  const taken = (server.address() as AddressInfo).port
  return {
    url: `http://127.0.0.1:${taken}`,
    wsUrl: `ws://127.0.0.1:${taken}`,
    port: taken,
    world,
    async close() {
      sockets.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
