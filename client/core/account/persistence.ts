import type { PiniaPlugin, StateTree } from 'pinia'
import { onScopeDispose, watch } from 'vue'
import { isRecord } from '@shared/util/record'

/**
 * Stores that declare `persist` keep the picked fields as one JSON record in local storage, under
 * the store's id. All windows of a profile share the record, so each takes over what another wrote.
 */
export interface PersistOptions<Store> {
  pick: readonly string[]
  /**
   * Takes over a record: at the start, and whenever another window has written it. The record is
   * outside input: take only what is valid.
   */
  restore(record: Record<string, unknown>, store: Store): void
  /** Reactive. While it holds, another window's record waits: it is neither taken over nor overwritten. */
  isHeld?(store: Store): boolean
  /** Actions by which a person chooses, and which answer whether they did. That replaces a record that waits. */
  choices?: readonly string[]
}

declare module 'pinia' {
  // The names of the type parameters must equal those of the original declaration.
  export interface DefineStoreOptionsBase<S extends StateTree, Store> {
    persist?: PersistOptions<Store>
  }
}

function parseRecord(text: string | null): Record<string, unknown> {
  if (text === null) return {}
  try {
    const record: unknown = JSON.parse(text)
    if (isRecord(record)) return record
  } catch {
    // Unreadable text counts as an empty record and is replaced by the next write.
  }
  return {}
}

/** The plugin that saves and restores such stores. */
export function createPersistence(): PiniaPlugin {
  return ({ store, options: { persist } }) => {
    if (!persist) return
    const key = store.$id
    /** The record as this window knows it; null while there is none. */
    let known: string | null = null

    const takeOver = (text: string | null): void => {
      known = text
      persist.restore(parseRecord(text), store)
    }

    const isHeld = (): boolean => persist.isHeld?.(store) === true
    let stopWaiting: (() => void) | undefined
    const catchUp = (): void => {
      stopWaiting?.()
      const stored = localStorage.getItem(key)
      if (stored === null || stored === known) return
      if (isHeld()) stopWaiting = watch(isHeld, catchUp)
      else takeOver(stored)
    }

    const save = (): void => {
      const text = JSON.stringify(
        Object.fromEntries(persist.pick.map((field) => [field, store.$state[field]])),
      )
      if (text === known) return
      try {
        const stored = localStorage.getItem(key)
        // Another window was faster. Its record holds, or the two would overwrite each other in turn.
        if (stored !== null && stored !== known) return catchUp()
        localStorage.setItem(key, text)
        known = text
      } catch (error) {
        console.warn(`[persistence] "${key}" could not be saved`, error)
      }
    }

    try {
      takeOver(localStorage.getItem(key))
    } catch (error) {
      console.warn(`[persistence] "${key}" could not be restored`, error)
    }
    store.$subscribe(save, { detached: true })
    const { choices } = persist
    if (choices) {
      store.$onAction(({ name, after }) => {
        if (choices.includes(name)) after((isDone) => isDone && (known = localStorage.getItem(key)))
      }, true)
    }
    const follow = (event: StorageEvent): void => {
      // An event can be older than what was written since; the record itself never is.
      if (event.key === key) catchUp()
    }
    window.addEventListener('storage', follow)
    onScopeDispose(() => {
      window.removeEventListener('storage', follow)
      stopWaiting?.()
    })
  }
}
