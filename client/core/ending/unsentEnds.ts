/**
 * What a person has ended goes on at the service, and costs, until that has heard of it. So each end is kept in the
 * browser and sent until it has arrived: by the window that ended it, and once that is gone by any other of the same
 * person, unless they have gone back to the meeting.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import * as v from 'valibot'
import { sleep } from '@shared/util/time'
import { signedAs } from '../account/userApi'
import { isSameId } from '../account/workspace'
import type { AuthCredentials } from '../credentials/record'
import { credentialIdentityKey } from '../credentials/token'
import type { ServiceCallOptions } from '../http/callService'
import { describeFailure, isGone, outcomeOf } from '../http/errors'
import { untilAnswered } from '../http/untilAnswered'
import { readLocalText, removeLocalText, writeLocalMark } from '../platform/localText'
import { watchLineReturn } from '../socket/lineReturn'
import { holdMark } from '../windowMarks'

const id = v.union([v.string(), v.number()])
export const unsentEnd = v.object({
  id,
  /** The workspace that it ran in, and the person who ended it. */
  accountId: v.nullable(id),
  identity: v.nullable(v.string()),
  /** A meeting that is resumed may be ended anew. */
  endedAt: v.optional(v.number(), 0),
})
export type UnsentEnd = v.InferOutput<typeof unsentEnd>

const TAKE_OVER_AFTER_MS = 30_000

/**
 * For ends that another window keeps from now on. Most arrive at once, and a page that is loaded anew sends its own,
 * since its person wants to know of it.
 */
export function onEndsKeptElsewhere(storageKey: string, takeOver: () => void): void {
  const { start } = useTimeoutFn(takeOver, TAKE_OVER_AFTER_MS, { immediate: false })
  useEventListener('storage', ({ key }) => key === storageKey && start())
}

export interface UnsentEndsOptions<End extends UnsentEnd> {
  storageKey: string
  schema: v.GenericSchema<unknown, End>
  identity(): string | null
  /** Reactive. Filled with those that this window has sent in vain. */
  delayed: Set<UnsentEnd>
  tellService(end: End, request: ServiceCallOptions): Promise<unknown>
  /** An end that is repeated may be refused because the one before has arrived. */
  isOver(end: End, refusal: unknown): boolean | Promise<boolean>
  onSent?(end: End): void
  onRefused(end: End, refusal: unknown): void
}

export function createUnsentEnds<End extends UnsentEnd>(options: UnsentEndsOptions<End>) {
  const { storageKey, identity, delayed } = options
  /** Of this window, whether it sends them or waits until another is gone. */
  const taken = new Set<string>()
  const requests = new Map<End, AbortController>()
  /** Where the browser keeps nothing. */
  let ownList: string | null = null
  let isDisposed = false

  /** Of every window, and of everybody who uses this browser. */
  function read(): End[] {
    try {
      return v.parse(v.array(options.schema), JSON.parse(ownList ?? readLocalText(storageKey) ?? '[]'))
    } catch {
      // By another version of the client.
      return []
    }
  }

  function write(ends: readonly End[]): void {
    const list = JSON.stringify(ends)
    if (ends.length === 0) removeLocalText(storageKey)
    ownList = ends.length > 0 && !writeLocalMark(storageKey, list) ? list : null
    callOffForgotten()
  }

  const keyOf = (end: UnsentEnd): string => `rovuze-unsent-end-${end.id}-${end.endedAt}`
  const isKept = (end: End): boolean => read().some((one) => keyOf(one) === keyOf(end))
  const isWanted = (end: End): boolean => !isDisposed && end.identity === identity() && isKept(end)

  /** An end that is on its way would still end the meeting that the person has gone back to. */
  function callOffForgotten(): void {
    for (const [end, request] of requests) if (!isKept(end)) request.abort()
  }

  function forget(ended: UnsentEnd['id']): void {
    write(read().filter((end) => !isSameId(end.id, ended)))
    for (const end of delayed) if (isSameId(end.id, ended)) delayed.delete(end)
  }

  /** For the next window, or until the person is back. */
  function keep(end: End): void {
    forget(end.id)
    write([...read(), end])
  }

  async function tellService(end: End): Promise<void> {
    const request = new AbortController()
    requests.set(end, request)
    try {
      await options.tellService(end, { accountContextSnapshot: end.accountId, signal: request.signal })
    } catch (error) {
      const isOver = outcomeOf(error) === 'refused' && (isGone(error) || (await options.isOver(end, error)))
      if (!isOver) throw error
    } finally {
      requests.delete(end)
    }
  }

  /** False when the service refuses. */
  async function deliver(end: End, underWay?: Promise<unknown>): Promise<boolean> {
    let isSent: boolean
    try {
      isSent = await untilAnswered(
        () => tellService(end),
        () => isWanted(end) && delayed.add(end),
        () => isWanted(end),
        underWay,
      )
    } catch (refusal) {
      // Of somebody who isn't signed in any more only the sign-in was refused.
      const { businessCode, status = businessCode } = describeFailure(refusal)
      if (status !== 401 && isWanted(end)) {
        forget(end.id)
        options.onRefused(end, refusal)
      }
      return false
    } finally {
      delayed.delete(end)
    }
    if (isSent && isKept(end)) {
      forget(end.id)
      if (end.identity === identity()) options.onSent?.(end)
    }
    return true
  }

  async function take(end: End, work: () => Promise<boolean>): Promise<boolean> {
    taken.add(keyOf(end))
    try {
      return await work()
    } finally {
      taken.delete(keyOf(end))
    }
  }

  /** Sends each that is left, as soon as no other window does. Without such locks it may arrive twice. */
  function takeOver(): void {
    const { locks } = navigator as { locks?: LockManager }
    for (const end of read()) {
      if (end.identity !== identity() || taken.has(keyOf(end))) continue
      const work = async (): Promise<boolean> => isWanted(end) && (await deliver(end))
      // Not at once: a page that was only put aside takes its end back.
      void take(end, () => locks?.request(keyOf(end), { mode: 'exclusive' }, work) ?? sleep(0).then(work))
    }
  }

  async function sendAs(credential: AuthCredentials, end: End): Promise<void> {
    try {
      await options.tellService(end, { ...signedAs(credential), accountContextSnapshot: end.accountId })
      forget(end.id)
    } catch (error) {
      // What the service has answered in another way is left for the owner, who alone may hear of it.
      if (outcomeOf(error) === 'unknown') throw error
    }
  }

  watch(identity, takeOver, { immediate: true })
  onEndsKeptElsewhere(storageKey, takeOver)
  useEventListener('storage', callOffForgotten)
  const stopWatching = watchLineReturn(takeOver)
  onScopeDispose(() => {
    isDisposed = true
    stopWatching()
  })

  return {
    keep,
    tellService,
    /** The first try may be under way. False when the service refuses. */
    send(end: End, underWay?: Promise<unknown>): Promise<boolean> {
      const letGo = holdMark(keyOf(end), { mode: 'exclusive' })
      keep(end)
      return take(end, () => deliver(end, underWay)).finally(letGo)
    },
    /** The person has gone back to it, or it is over in another way. */
    withdraw(ended: UnsentEnd['id'] | null): void {
      // A sign-out takes a meeting off the screen, but whoever ended it still wants it to end.
      const own = read().find((end) => isSameId(end.id, ended) && end.identity === identity())
      if (own) forget(own.id)
    },
    /** Of somebody who signs out, or did so without a line. Rejects while the service can't be reached. */
    async sendEndsOf(credential: AuthCredentials): Promise<void> {
      const owner = credentialIdentityKey(credential.token)
      const own = read().filter((end) => end.identity === owner)
      await Promise.all(own.map((end) => sendAs(credential, end)))
    },
    has: (ended: UnsentEnd['id']): boolean => read().some((end) => isSameId(end.id, ended)),
  }
}
