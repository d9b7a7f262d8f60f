/** Answers calls of the contract. The compiler checks each handler; queries, bodies and answers are checked as they pass. */
import * as v from 'valibot'
import {
  file,
  form,
  object,
  type PathParameter,
  type QueryOf,
  readStrictly,
  type ServiceCall,
} from '../../src/shared/service/contract'
import { isRecord } from '../../src/shared/util/record'
import { text, type Answer, type Call, type Handler, type Routes } from './http'

const BAD_REQUEST = 400

type BodyAt<C> = C extends { body: infer S extends v.GenericSchema } ? v.InferOutput<S> : unknown

/** What the handler of a call is given. */
export type CallTo<C extends ServiceCall> = Call<
  BodyAt<C>,
  PathParameter<C['route']>,
  keyof NonNullable<QueryOf<C>> & string
>

/** The data that it has to answer with. */
export type DataFor<C extends ServiceCall> = v.InferInput<C['answer']>

export type HandlerFor<C extends ServiceCall> = Handler<CallTo<C>, DataFor<C>>

type CallsOf<Exports> = Extract<Exports[keyof Exports], ServiceCall>

type Handlers<Exports> = {
  [Route in CallsOf<Exports>['route']]?: HandlerFor<Extract<CallsOf<Exports>, { route: Route }>>
}

/** The calls among the exports of a contract file. */
export const callsIn = (exported: object): ServiceCall[] =>
  Object.values(exported).filter((one) => isRecord(one) && 'route' in one && 'answer' in one)

async function readForm({ headers, raw }: Call): Promise<FormData | null> {
  const type = text(headers['content-type'])
  if (!type.startsWith('multipart/form-data')) return null
  return new Response(new Uint8Array(raw), { headers: { 'content-type': type } }).formData()
}

/** An answer that the client would reject is a fault of this service, and fails loudly. */
function checkAnswer({ route, answer: schema }: ServiceCall, answer: Answer): void {
  if ('code' in answer || 'plain' in answer) return
  if (schema === file) throw new Error(`${route} has to answer with a file`)
  const { faults } = readStrictly(schema, JSON.parse(JSON.stringify(answer.data ?? null)))
  if (faults.length > 0) throw new Error(`The answer to ${route} breaks the contract: ${faults.join('; ')}`)
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** A query is all text, so a number or a flag may be spelt out. What isn't given is the handler's to choose. */
function findQueryFaults({ query }: ServiceCall, given: Call['query']): string[] {
  return Object.entries(query?.entries ?? {}).flatMap(([name, schema]) => {
    const text = given.get(name)
    if (text === null) return []
    const faultsOf = (value: unknown): string[] =>
      readStrictly(object({ [name]: schema }), { [name]: value }).faults
    return faultsOf(parseJson(text)).length === 0 ? [] : faultsOf(text)
  })
}

function checked(contract: ServiceCall, handler: Handler<Call<unknown>>): Handler {
  return async (call) => {
    const given = contract.body === form ? await readForm(call) : call.body
    const { output: body, faults } = readStrictly(contract.body ?? v.unknown(), given)
    faults.push(...findQueryFaults(contract, call.query))
    if (faults.length > 0) return { code: BAD_REQUEST, msg: `Invalid request (${faults.join('; ')})` }
    const answer = await handler({ ...call, body })
    checkAnswer(contract, answer)
    return answer
  }
}

/** Routes for calls of a contract file (`import * as calls from …`), each under its route string. */
export function serve<Calls extends object>(calls: Calls, handlers: Handlers<Calls>): Routes {
  const byRoute = handlers as Record<string, Handler<Call<unknown>> | undefined>
  return Object.fromEntries(
    callsIn(calls).flatMap((contract) => {
      const handler = byRoute[contract.route]
      return handler ? [[contract.route, checked(contract, handler)]] : []
    }),
  )
}
