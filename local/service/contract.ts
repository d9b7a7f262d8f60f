/** Answers calls of the contract. The compiler checks each handler; bodies and answers are checked as they pass. */
import * as v from 'valibot'
import {
  describeIssues,
  file,
  form,
  type PathParameter,
  type QueryOf,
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
  const { issues } = v.safeParse(schema, JSON.parse(JSON.stringify(answer.data ?? null)))
  if (issues) throw new Error(`The answer to ${route} breaks the contract: ${describeIssues(issues)}`)
}

function checked(contract: ServiceCall, handler: Handler<Call<unknown>>): Handler {
  return async (call) => {
    const given = contract.body === form ? await readForm(call) : call.body
    const { output: body, issues } = v.safeParse(contract.body ?? v.unknown(), given)
    if (issues) return { code: BAD_REQUEST, msg: `Invalid request (${describeIssues(issues)})` }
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
