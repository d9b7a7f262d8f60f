/**
 * The shell's own schemes. The debugging protocol can answer a request only in one piece, so it is sent on,
 * unseen by the page, to a server on this machine that streams the shell's answer. Media elements get through
 * this way; the browser refuses a page's `fetch` of a scheme that it doesn't know.
 *
 * Such a scheme has no origin either, and a player takes its second range only from the origin of its first.
 * So the request is first redirected to an alias at the page's own origin.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'
import type { Protocol as ElectronProtocol } from 'electron'
import type { Members } from './settings'

type Handler = Parameters<ElectronProtocol['handle']>[1]

const ALIAS_PATH = '/.private-scheme/'

const handlers = new Map<string, Handler>()
let port: Promise<number> | undefined

export const protocol: Members<ElectronProtocol, 'registerSchemesAsPrivileged' | 'handle'> = {
  registerSchemesAsPrivileged: () => undefined,
  handle: (scheme, handler) => void handlers.set(scheme, handler),
}

export const privatePatterns = (): string[] =>
  [...handlers.keys()].flatMap((scheme) => [`${scheme}:*`, `*${ALIAS_PATH}${scheme}*`])

const handlerOf = (address: string): Handler | undefined => handlers.get(address.split(':', 1)[0]!)

async function answer(
  { url = '/', method, headers }: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const address = decodeURIComponent(url.slice(1))
  const request = new Request(address, { method, headers: headers as Record<string, string> })
  const given = (await handlerOf(address)?.(request)) ?? new Response(null, { status: 404 })
  response.writeHead(given.status, Object.fromEntries(given.headers))
  await pipeline(given.body ?? [], response)
}

async function listen(): Promise<number> {
  // A player that seeks hangs up, and a revoked stream breaks off: both just end the connection.
  const server = createServer(
    (request, response) => void answer(request, response).catch(() => response.destroy()),
  )
  await once(server.unref().listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

/** Where a request of a private scheme is redirected; null for any other. */
export const aliasOf = (address: string, pageAddress: string): string | null =>
  handlerOf(address) ? new URL(ALIAS_PATH + encodeURIComponent(address), pageAddress).href : null

/** Where a request for an alias is answered; null for any other. */
export function servedAddress(alias: string): Promise<string> | null {
  const { pathname } = new URL(alias)
  if (!pathname.startsWith(ALIAS_PATH)) return null
  return (port ??= listen()).then((port) => `http://127.0.0.1:${port}/${pathname.slice(ALIAS_PATH.length)}`)
}
