/** Makes a call of the contract: its parts are checked by the compiler, its answer by its schema. */
import {
  type AnswerOf,
  type BodyOf,
  file,
  type Method,
  type PathParameter,
  type QueryOf,
  type ServiceCall,
} from '@shared/service/contract'
import { request } from './client'
import type { RequestOptions } from './types'

/** May be left out when the call has no such part, or needs none of its fields. */
type Part<Name extends string, Value> = undefined extends Value
  ? { [N in Name]?: Value }
  : Record<never, never> extends Value
    ? { [N in Name]?: Value }
    : { [N in Name]: Value }

/**
 * The brackets stop the conditional type from distributing over never, which would make the result
 * never instead of undefined.
 */
type PathOf<Name extends string> = [Name] extends [never] ? undefined : Record<Name, string | number>

export type CallInput<Call extends ServiceCall> = Part<'path', PathOf<PathParameter<Call['route']>>> &
  Part<'query', QueryOf<Call>> &
  Part<'body', BodyOf<Call>>

export type ServiceCallOptions = Omit<RequestOptions, 'url' | 'method' | 'params' | 'data' | 'schema'>

/**
 * A rest tuple lets the input be omitted only when none of its parts is required.
 */
type CallArguments<Call extends ServiceCall> =
  Record<never, never> extends CallInput<Call>
    ? [input?: CallInput<Call>, options?: ServiceCallOptions]
    : [input: CallInput<Call>, options?: ServiceCallOptions]

interface AnyInput {
  path?: Record<string, string | number>
  query?: unknown
  body?: unknown
}

/**
 * Callers see this typed signature; the loosely typed one below it is for the implementation
 * alone.
 */
export function callService<Call extends ServiceCall>(
  call: Call,
  ...rest: CallArguments<Call>
): Promise<AnswerOf<Call>>
export function callService(
  { route, answer }: ServiceCall,
  { path = {}, query, body }: AnyInput = {},
  options?: ServiceCallOptions,
): Promise<unknown> {
  const [method, template] = route.split(' ') as [Method, string]
  // With list 7 and word "a b", "/lists/{list}/words/{word}" becomes "/lists/7/words/a%20b". A
  // value that is absent leaves an empty segment.
  const url = template.replace(/\{(\w+)\}/g, (_, name: string) => encodeURIComponent(path[name] ?? ''))
  // Later spreads win: options may override the response type, and the query is laid over them
  // last.
  const settings: RequestOptions = {
    ...(answer === file ? { responseType: 'blob' } : { schema: answer }),
    ...options,
    ...(query !== undefined && { params: query }),
  }
  const verb = method.toLowerCase() as Lowercase<Method>
  if (verb === 'get') return request.get(url, settings)
  // The delete method has no body argument, so the body travels in the settings; the branch for
  // get passes none at all.
  if (verb === 'delete') return request.delete(url, { ...settings, data: body })
  return request[verb](url, body, settings)
}
