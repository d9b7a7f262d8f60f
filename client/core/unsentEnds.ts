/**
 * What a person has ended while the service couldn't be reached, kept until the service has heard of it, also after
 * the window was closed. Each end is sent by one window: when that is gone, by any other of the same person.
 */
import { onScopeDispose, type Ref, watch } from 'vue'
import * as v from 'valibot'
import type { Timers } from '@shared/util/timers'
import { isSameId } from './account/workspace'
import { readLocalText, removeLocalText, writeLocalMark } from './platform/localText'
import { watchLineReturn } from './socket/lineReturn'
import { holdMarkOf, isMarkHeld } from './windowMarks'

const LOOK_AGAIN_MS = 10_000

const id = v.union([v.string(), v.number()])
export const unsentEnd = v.object({
  id,
  /** The workspace that it ran in, and the person who ended it. */
  accountId: v.nullable(id),
  identity: v.nullable(v.string()),
})
export type UnsentEnd = v.InferOutput<typeof unsentEnd>

export interface UnsentEndsOptions<End extends UnsentEnd> {
  storageKey: string
  schema: v.GenericSchema<unknown, End>
  timers: Pick<Timers, 'after'>
  identity(): string | null
  /** The one that this window sends. */
  sent: Readonly<Ref<End | null>>
  /** Sends one that a closed window has left. */
  takeOver(end: End): void
}

export interface UnsentEnds<End extends UnsentEnd> {
  /** False where nothing can be kept. */
  add(end: End): boolean
  remove(id: UnsentEnd['id']): void
  has(id: UnsentEnd['id']): boolean
  /** Looks for one to take over. */
  look(): Promise<void>
}

/** Held by the window that sends the end. */
const markOf = ({ id: ended }: UnsentEnd): string => `rovuze-unsent-end-${ended}`

export function createUnsentEnds<End extends UnsentEnd>(options: UnsentEndsOptions<End>): UnsentEnds<End> {
  const { storageKey, timers, identity, sent } = options
  let callOffLook = (): void => {}
  let isDisposed = false

  /** Of every window, and of everybody who uses this browser. */
  function read(): End[] {
    try {
      return v.parse(v.array(options.schema), JSON.parse(readLocalText(storageKey) ?? '[]'))
    } catch {
      // By another version of the client.
      return []
    }
  }

  function write(ends: readonly End[]): boolean {
    if (ends.length > 0) return writeLocalMark(storageKey, JSON.stringify(ends))
    removeLocalText(storageKey)
    return true
  }

  const has = (ended: UnsentEnd['id']): boolean => read().some((end) => isSameId(end.id, ended))
  const without = (ended: UnsentEnd['id']): End[] => read().filter((end) => !isSameId(end.id, ended))

  async function look(): Promise<void> {
    for (const left of read()) {
      if (left.identity !== identity()) continue
      const isSentElsewhere = await isMarkHeld(markOf(left))
      if (isDisposed || sent.value) return
      if (!isSentElsewhere && has(left.id)) return options.takeOver(left)
      callOffLook()
      callOffLook = timers.after(LOOK_AGAIN_MS, look)
    }
  }

  holdMarkOf(() => sent.value && markOf(sent.value))
  watch(identity, look, { immediate: true })
  const stopWatching = watchLineReturn(look)
  onScopeDispose(() => {
    isDisposed = true
    callOffLook()
    stopWatching()
  })

  return {
    add: (end) => write([...without(end.id), end]),
    remove: (ended) => void (has(ended) && write(without(ended))),
    has,
    look,
  }
}
