import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { sleep } from '@shared/util/time'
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
  type Fields,
} from './http'
import { attachSockets } from './live/sockets'
import { listen } from './listen'
import { takeFault, type HttpFault } from './pendingFaults'
import { requestAddress } from './requestAddress'
import type { Settings } from './settings'
import { storeWorld } from './storage/storage'
import { issueToken, withoutBearer } from './tokens'
import { translateRefusal } from './wording'
import { World } from './world'

export interface LocalService {
  /** Base address for HTTP calls, without `/api`. */
  url: string
  /** Base address for sockets. */
  wsUrl: string
  port: number
  world: World
  close(): Promise<void>
}

/** The failure or the other data that a test asked for. */
function disturbed(answer: Answer, fault: HttpFault): Answer {
  const { status, code, msg, data, merge } = fault
  if (status || code) return { code: code ?? status!, msg: msg ?? 'Failed on request', data, status }
  if (data !== undefined) return { data }
  return merge && 'data' in answer ? { ...answer, data: { ...(answer.data as Fields), ...merge } } : answer
}

/** A refreshed token for whoever signed the call, when a test wants one handed out. */
function renewedToken(world: World, token: string | undefined): Record<string, string> {
  const claims = world.claims(token)
  const renewal = claims && world.renewals.shift()
  if (!renewal) return {}
  if (renewal.dropOld) world.retiredTokens.add(withoutBearer(token))
  return { 'x-new-token': issueToken(claims) }
}

export interface ServiceOptions {
  /** Where it remembers across restarts. Without one it lives in memory. */
  folder?: string
  /** In place of the defaults, until a reset. */
  settings?: Partial<Settings>
}

/** Starts the stand-in of the cloud service, on the next free port when this one is taken; 0 is any port. */
export async function startService(
  port = 0,
  { folder, settings }: ServiceOptions = {},
): Promise<LocalService> {
  const world = new World()
  Object.assign(world.settings, settings)
  const stopStoring = folder ? storeWorld(world, folder) : null
  const product = compileRoutes(Object.assign({}, ...areas.map((area) => area(world))))
  const control = compileRoutes(controlRoutes(world))

  async function answerCall(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const headers = crossOrigin(request.headers.origin)
    if (request.method === 'OPTIONS') {
      response.writeHead(204, headers).end()
      return
    }
    const address = requestAddress(request)
    if (!address) {
      await sendAnswer(response, { code: 400, msg: 'Malformed address', status: 400 }, headers)
      return
    }
    // A presentation's owner is reached under a path of its own; it is the same service.
    const [, owner = '', pathname = '/'] = /^(\/owner(?=\/))?(.*)$/.exec(address.pathname) ?? []
    const isProduct = pathname.startsWith('/api/')
    const path = isProduct ? pathname.slice('/api'.length) : pathname
    const method = request.method ?? 'GET'
    const found = findRoute(isProduct ? product : control, method, path)
    const raw = await readBody(request)
    const call: Call = {
      method,
      path,
      params: found?.params ?? {},
      query: address.searchParams,
      headers: request.headers,
      body: parseBody(raw, request.headers['content-type']),
      raw,
      base: `http://${request.headers.host}${owner}`,
    }
    const fault = isProduct
      ? takeFault(world.httpFaults, (one) => one.path === path && (!one.method || one.method === method))
      : undefined
    if (fault?.delayMs) await sleep(fault.delayMs)
    if (fault?.drop) {
      request.socket.destroy()
      return
    }
    const notFound = { code: 404, msg: `No such call: ${method} ${path}`, status: 404 }
    // An injected failure skips the handler.
    const fails = Boolean(fault?.status || fault?.code)
    const answer = translateRefusal(
      found && !fails ? await found.handler(call) : notFound,
      request.headers['accept-language'],
    )
    const token = isProduct ? renewedToken(world, request.headers.authorization) : {}
    await sendAnswer(response, fault ? disturbed(answer, fault) : answer, {
      ...headers,
      ...token,
      ...fault?.headers,
    })
  }

  const server = createServer((request, response) => {
    answerCall(request, response).catch((error: unknown) => {
      console.error('[service]', request.method, request.url?.split('?')[0], error)
      if (!response.headersSent) response.writeHead(500)
      response.end()
    })
  })
  const sockets = attachSockets(server, world)
  const taken = await listen(server, port)
  return {
    url: `http://127.0.0.1:${taken}`,
    wsUrl: `ws://127.0.0.1:${taken}`,
    port: taken,
    world,
    async close() {
      sockets.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
      stopStoring?.()
    },
  }
}
