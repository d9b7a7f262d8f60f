import { useAuthStore } from '../account/authStore'
import {
  keyOfThing,
  readDrafts,
  readText,
  removeDraftsOf,
  removeText,
  type StoredFields,
  writeText,
} from './storage'

/** A crash costs no more than this of what was typed. */
const WRITE_AFTER_MS = 500

/** What a field had when the person began to change it, and what they made of it. */
export interface Change {
  readonly from: string
  readonly to: string
}

/** By a name that the field keeps. */
export type Changes = Readonly<Record<string, Change>>

export interface Draft {
  /** What the same person left unsaved here, in this window or another. */
  readonly earlier: { readonly changes: Changes; readonly changedAt: number } | null
  /** Takes all changes that are unsaved now, in place of the ones before and of the earlier ones. */
  keep(changes: Changes): void
  /** Once it is saved or given up. */
  clear(): void
  /** Another window may have deleted it with its account. */
  isKept(): boolean
}

const waiting = new Map<() => void, ReturnType<typeof setTimeout>>()

function writeNow(write: () => void): void {
  clearTimeout(waiting.get(write))
  waiting.delete(write)
  write()
}

function writeAll(): void {
  for (const write of waiting.keys()) writeNow(write)
}

/** Several windows may have typed in one field: the last one to do so counts. */
function newestOf(drafts: readonly { fields: StoredFields }[]): StoredFields {
  const newest: StoredFields = {}
  for (const [name, field] of drafts.flatMap(({ fields }) => Object.entries(fields))) {
    if (field.at > (newest[name]?.at ?? 0)) newest[name] = field
  }
  return newest
}

const changesOf = (fields: StoredFields): Changes =>
  Object.fromEntries(Object.entries(fields).map(([name, { from, to }]) => [name, { from, to }]))

/**
 * For the account that is signed in now; who signs in later doesn't see it. `thing` names what is edited. With
 * `isForTab` it goes with the tab, since others who use the computer could read it.
 */
export function openDraft(thing: string, { isForTab = false } = {}): Draft {
  const owner = useAuthStore().identityKey
  if (!owner) return { earlier: null, keep: () => {}, clear: () => {}, isKept: () => false }

  // What was typed here a moment ago may not have been written yet.
  writeAll()
  window.addEventListener('pagehide', writeAll)
  document.addEventListener('visibilitychange', writeAll)

  const prefix = keyOfThing(owner, thing)
  const key = prefix + Math.random().toString(36).slice(2)
  let replaced = readDrafts().filter((one) => one.key.startsWith(prefix))
  let fields = newestOf(replaced)
  const changedAt = replaced[0]?.changedAt

  function write(): void {
    if (Object.keys(fields).length === 0) removeText(key)
    else writeText(key, JSON.stringify(fields), isForTab)
    // A window that is still open may have typed on in its own.
    for (const old of replaced) if (readText(old.key) === old.text) removeText(old.key)
    replaced = []
  }

  return {
    earlier: changedAt === undefined ? null : { changes: changesOf(fields), changedAt },
    keep(changes) {
      const now = Date.now()
      fields = Object.fromEntries(
        Object.entries(changes).map(([name, { from, to }]) => {
          const before = fields[name]
          return [name, { from, to, at: before?.to === to ? before.at : now }]
        }),
      )
      if (!waiting.has(write)) waiting.set(write, setTimeout(writeNow, WRITE_AFTER_MS, write))
    },
    clear() {
      fields = {}
      writeNow(write)
    },
    isKept: () => waiting.has(write) || readDrafts().some((one) => one.key.startsWith(prefix)),
  }
}

/** At each start: their owners may never open an editor again. */
export function removeOldDrafts(): void {
  readDrafts()
}

/** With its account, which is being deleted. A mere sign-out leaves them: the same person may come back. */
export function forgetDrafts(owner: string): void {
  writeAll()
  removeDraftsOf(owner)
}
