/**
 * Joins the bridge's script world to the page's. Both see the same document, so events on a node that only
 * they hold pass at once between them, their details copied. Functions and promises can't be copied: the
 * other side gets a stand-in that calls back.
 */
import { clone } from './wire'

export type Side = 'bridge' | 'page'

const FUNCTION = '$function'
const PROMISE = '$promise'

type Answer = { value: unknown } | { error: string }

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' &&
  value !== null &&
  (Object.getPrototypeOf(value) === Object.prototype || Object.getPrototypeOf(value) === null)

const carriesCalls = (value: unknown): boolean =>
  typeof value === 'function' ||
  value instanceof Promise ||
  ((Array.isArray(value) || isRecord(value)) && Object.values(value).some(carriesCalls))

export function joinWorlds(node: EventTarget, own: Side) {
  const other: Side = own === 'bridge' ? 'page' : 'bridge'
  const functions = new Map<number, (...args: unknown[]) => unknown>()
  const waiting = new Map<number, (answer: Answer) => void>()
  let lastId = 0
  let lastAnswer: Answer = { value: undefined }

  const tell = (kind: string, detail: unknown): void =>
    void node.dispatchEvent(new CustomEvent(`${other}-${kind}`, { detail }))
  const hear = <Detail>(kind: string, listener: (detail: Detail) => void): void =>
    node.addEventListener(`${own}-${kind}`, (event) => listener((event as CustomEvent<Detail>).detail))

  function send(value: unknown): unknown {
    if (typeof value === 'function') {
      const id = ++lastId
      functions.set(id, value as (...args: unknown[]) => unknown)
      return { [FUNCTION]: id }
    }
    if (value instanceof Promise) {
      const id = ++lastId
      value.then(
        (result) => tell('settled', { id, answer: { value: send(result) } }),
        (error: unknown) => tell('settled', { id, answer: { error: messageOf(error) } }),
      )
      return { [PROMISE]: id }
    }
    // Above all this refuses a proxy, such as Vue makes of whatever is reactive.
    if (!carriesCalls(value)) return clone(value)
    if (Array.isArray(value)) return value.map(send)
    return Object.fromEntries(Object.entries(value as object).map(([key, item]) => [key, send(item)]))
  }

  function call(id: number, args: unknown[]): unknown {
    tell('call', { id, args: send(args) })
    // The other side has answered by now: events are heard before they return.
    const answer = lastAnswer
    if ('error' in answer) throw new Error(answer.error)
    return receive(answer.value)
  }

  function receive(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(receive)
    if (!isRecord(value)) return value
    const functionId = value[FUNCTION]
    if (typeof functionId === 'number') return (...args: unknown[]) => call(functionId, args)
    const promiseId = value[PROMISE]
    if (typeof promiseId === 'number') {
      return new Promise((resolve, reject) =>
        waiting.set(promiseId, (answer) =>
          'error' in answer ? reject(new Error(answer.error)) : resolve(receive(answer.value)),
        ),
      )
    }
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, receive(item)]))
  }

  function run(id: number, args: unknown[]): Answer {
    try {
      return { value: send(functions.get(id)?.(...args)) }
    } catch (error) {
      return { error: messageOf(error) }
    }
  }

  hear<{ id: number; args: unknown[] }>('call', ({ id, args }) =>
    tell('answer', run(id, receive(args) as unknown[])),
  )
  hear<Answer>('answer', (answer) => (lastAnswer = answer))
  hear<{ id: number; answer: Answer }>('settled', ({ id, answer }) => {
    waiting.get(id)?.(answer)
    waiting.delete(id)
  })

  return {
    publish: (name: string, value: unknown): void => tell('publish', { name, value: send(value) }),
    onPublish: (listener: (name: string, value: unknown) => void): void =>
      hear<{ name: string; value: unknown }>('publish', ({ name, value }) => listener(name, receive(value))),
  }
}

/** Event by which the bridge's side hands the page's side their common node, before any page script runs. */
export const HANDSHAKE = 'rovuze-worlds'

/** Under this name the bridge's side tells how the shell answers captures of the screen. */
export const DISPLAY_CAPTURE = 'display-capture'
