import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Fields, fieldsOf } from '../../src/shared/util/record'
import { sendBody } from './sendBody'

export { type Fields, fieldsOf as fields }

/** What a handler sees of one call. Paths are below the service's `/api`. */
export interface Call<Body = Fields, Parameter extends string = string, Query extends string = string> {
  method: string
  path: string
  params: { [Name in Parameter]: string }
  query: { get(name: Query): string | null }
  headers: IncomingMessage['headers']
  /** Body as JSON; an empty record when there is none. */
  body: Body
  raw: Buffer
  /** Base address under which the caller reached the service, without `/api`. */
  base: string
}

/** A call as code that serves many routes sees it: whatever its body, parameters and query are. */
export type AnyCall = Call<unknown, never, never>

export interface Refusal {
  code: number
  msg: string
  data?: unknown
  status?: number
}

/** Data may be left out only where the caller can do without. */
type Success<Data> = object &
  (undefined extends Data ? { data?: Data } : { data: Data }) & {
    headers?: Record<string, string>
  }

/** An answer in the service's envelope, or a plain one (redirects, files). */
export type Answer<Data = unknown> =
  | Success<Data>
  | Refusal
  | { plain: Buffer | string; type: string; status?: number; headers?: Record<string, string> }

export interface Handler<Given = Call, Data = unknown> {
  (call: Given): Answer<Data> | Promise<Answer<Data>>
}

/** Every endpoint of an area: "METHOD /path/{parameter}" to its handler. */
export type Routes = Record<string, Handler>

export interface Route {
  method: string
  pattern: RegExp
  names: string[]
  handler: Handler
}

const ALLOWED_HEADERS = [
  'Accept-Language',
  'Authorization',
  'Content-Type',
  'X-Account-Context',
  'X-Amz-Content-Sha256',
  'X-Amz-Date',
  'X-Amz-Security-Token',
  'X-Build-Version',
  'X-Client-Capabilities',
  'X-Device-Id',
  'X-Device-Model',
  'X-Device-Type',
  'X-Distribution-Channel',
  'X-OS-Version',
  'X-Onboarding-Experiment',
  'X-Onboarding-Token',
  'X-Platform',
  'X-Platform-Version',
  'X-Platform-Version-Code',
  'X-Region',
  'X-TimeZone',
  'X-Web-Version',
  'X-Web-Version-Code',
]

export const crossOrigin = (origin: string | undefined): Record<string, string> => ({
  'access-control-allow-origin': origin ?? '*',
  'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
  'access-control-allow-headers': ALLOWED_HEADERS.join(', '),
  'access-control-expose-headers': 'x-new-token, content-disposition, date',
  'access-control-max-age': '600',
  vary: 'origin, accept-encoding',
})

/** Text of a field, trimmed; empty for anything else. */
export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Paths without parameters come first, so that `/task/recent` is no task with the id "recent". */
export function compileRoutes(routes: Routes): Route[] {
  const compiled = Object.entries(routes).map(([key, handler]) => {
    const [method = 'GET', path = '/'] = key.split(' ')
    const names: string[] = []
    const source = path.replace(/\{(\w+)\}/g, (_, name: string) => {
      names.push(name)
      return '([^/]+)'
    })
    return { method, pattern: new RegExp(`^${source}$`), names, handler }
  })
  return compiled.toSorted((a, b) => a.names.length - b.names.length)
}

export function findRoute(routes: Route[], method: string, path: string) {
  for (const route of routes) {
    const found = route.method === method ? route.pattern.exec(path) : null
    if (!found) continue
    const params = Object.fromEntries(
      route.names.map((name, index) => [name, decodeURIComponent(found[index + 1] ?? '')]),
    )
    return { handler: route.handler, params }
  }
  return null
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = []
  for await (const piece of request) pieces.push(piece as Buffer)
  return Buffer.concat(pieces)
}

export function parseBody(raw: Buffer, type: string | undefined): Fields {
  if (!raw.length || !type?.includes('json')) return {}
  try {
    const parsed: unknown = JSON.parse(raw.toString('utf8'))
    // A list passes too: the contract of a call that takes one checks it.
    return parsed && typeof parsed === 'object' ? (parsed as Fields) : {}
  } catch {
    return {} // a broken body reads as an empty one; the endpoint then misses its fields
  }
}

export async function sendAnswer(
  response: ServerResponse,
  answer: Answer,
  headers: Record<string, string>,
): Promise<void> {
  if ('plain' in answer) {
    const plainHeaders = { ...headers, 'content-type': answer.type, ...answer.headers }
    return sendBody(response, answer.status ?? 200, plainHeaders, answer.plain)
  }
  const failed = 'code' in answer
  const envelope = failed
    ? { success: false, code: answer.code, msg: answer.msg, data: answer.data ?? null }
    : { success: true, code: 0, msg: '', data: answer.data ?? null }
  const envelopeHeaders = {
    ...headers,
    'content-type': 'application/json; charset=utf-8',
    'cache-control': 'no-store',
    ...(!failed && answer.headers),
  }
  await sendBody(response, failed ? (answer.status ?? 200) : 200, envelopeHeaders, JSON.stringify(envelope))
}
