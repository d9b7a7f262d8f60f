/**
 * A large dictionary that is fetched when text first needs it. Until it has arrived the text shows as
 * it is; whoever asked in a template or a computed value is asked again when it comes.
 */
import { shallowRef } from 'vue'

/** Text is drawn many times a second, and a dictionary that failed must not be asked for each time. */
const RETRY_MS = 30_000

export interface OnDemand<T> {
  /** What was fetched, or null while it is on its way. */
  use(): T | null
  load(): Promise<void>
}

export function onDemand<T extends object>(name: string, fetch: () => Promise<T>): OnDemand<T> {
  const loaded = shallowRef<T | null>(null)
  let loading: Promise<void> | undefined
  let failedAt = -Infinity

  function load(): Promise<void> {
    loading ??= fetch().then(
      (value) => {
        loaded.value = value
      },
      (error: unknown) => {
        loading = undefined
        failedAt = Date.now()
        console.warn(`[Transcript] ${name} could not be loaded`, error)
      },
    )
    return loading
  }

  return {
    use() {
      if (!loaded.value && Date.now() - failedAt > RETRY_MS) void load()
      return loaded.value
    },
    load,
  }
}
