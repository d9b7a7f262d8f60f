/** What the usage caches are made of. */
import { createLatest, type IsCurrent } from '@shared/util/latest'

export type Clock = () => number

/** Holds so many values until they expire, and gives up the least recently used one for a new one. */
export function createExpiringTable<Value>(limit: number, now: Clock) {
  const entries = new Map<string, { value: Value; savedAt: number; lifeMs: number }>()
  return {
    get(key: string): { value: Value; ageMs: number } | undefined {
      const entry = entries.get(key)
      if (!entry) return undefined
      entries.delete(key)
      const ageMs = now() - entry.savedAt
      if (ageMs >= entry.lifeMs) return undefined
      entries.set(key, entry)
      return { value: entry.value, ageMs }
    },
    set(key: string, value: Value, lifeMs: number): void {
      entries.delete(key)
      entries.set(key, { value, savedAt: now(), lifeMs })
      const [oldest] = entries.keys()
      if (entries.size > limit) entries.delete(oldest!)
    },
    clear: (): void => entries.clear(),
  }
}

export type ExpiringTable<Value> = ReturnType<typeof createExpiringTable<Value>>

/** Ties tables, and the requests that fill them, to one account in one workspace. */
export function createCacheScope(accountKey: () => string, tables: readonly { clear(): void }[]) {
  const generation = createLatest()
  const running = new Map<string, Promise<unknown>>()
  let heldKey = accountKey()

  function clear(): void {
    heldKey = accountKey()
    generation.cancel()
    running.clear()
    for (const table of tables) table.clear()
  }

  /** Comes before every look into a table: another account finds them empty. */
  function enter(): IsCurrent {
    if (accountKey() !== heldKey) clear()
    const [isSameGeneration, key] = [generation.hold(), heldKey]
    return () => isSameGeneration() && accountKey() === key
  }

  /** One request a key at a time: a second caller gets the answer of the first. */
  function share<Value>(key: string, ask: () => Promise<Value>): Promise<Value> {
    const known = running.get(key)
    if (known) return known as Promise<Value>
    const request: Promise<Value> = Promise.resolve()
      .then(ask)
      .finally(() => running.get(key) === request && running.delete(key))
    running.set(key, request)
    return request
  }

  return { clear, enter, share }
}
