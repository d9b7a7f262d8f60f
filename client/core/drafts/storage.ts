/** Where drafts lie: in local storage or the tab's own, or in this page's memory while that is full or denied. */
import * as v from 'valibot'
import { shallowReactive } from 'vue'
import {
  readLocalText,
  readTabText,
  removeLocalText,
  removeTabText,
  writeLocalMark,
  writeTabMark,
} from '../platform/localText'

const PREFIX = 'rovuze_draft'
const LONGEST_STAY_MS = 30 * 24 * 60 * 60 * 1000
/** Of all drafts together. The newest one stays, whatever its length. */
const MOST_CHARACTERS = 1_000_000

const storedFields = v.record(v.string(), v.object({ from: v.string(), to: v.string(), at: v.number() }))
/** Each with the time when it was last typed in. */
export type StoredFields = v.InferOutput<typeof storedFields>

export interface StoredDraft {
  key: string
  text: string
  fields: StoredFields
  changedAt: number
}

/** What couldn't be stored. An older state of it may still lie in the storage, and is better than none. */
const inMemory = shallowReactive(new Map<string, string>())

/** They would go with the page. */
export const hasUnstoredDrafts = (): boolean => inMemory.size > 0

export const readText = (key: string): string | null =>
  inMemory.get(key) ?? readLocalText(key) ?? readTabText(key)

export function writeText(key: string, text: string, isForTab: boolean): void {
  if ((isForTab ? writeTabMark : writeLocalMark)(key, text)) inMemory.delete(key)
  else inMemory.set(key, text)
}

export function removeText(key: string): void {
  inMemory.delete(key)
  removeLocalText(key)
  removeTabText(key)
}

function keysIn(storage: () => Storage): string[] {
  try {
    return Object.keys(storage())
  } catch {
    // A denied storage holds nothing.
    return []
  }
}

function keysUnder(start: string): string[] {
  const keys = [keysIn(() => localStorage), keysIn(() => sessionStorage), [...inMemory.keys()]].flat()
  return [...new Set(keys)].filter((key) => key.startsWith(start))
}

function parseFields(text: string | null): StoredFields {
  try {
    return v.parse(storedFields, JSON.parse(text ?? ''))
  } catch {
    // Nothing of ours, so there is nothing to offer.
    return {}
  }
}

function readDraft(key: string): StoredDraft {
  const text = readText(key) ?? ''
  const fields = parseFields(text)
  return { key, text, fields, changedAt: Math.max(0, ...Object.values(fields).map(({ at }) => at)) }
}

/** All of one thing's drafts begin with it: each window has its own, so that none overwrites another's. */
export const keyOfThing = (owner: string, thing: string): string => [PREFIX, owner, thing, ''].join('|')

export function removeDraftsOf(owner: string): void {
  for (const key of keysUnder(`${PREFIX}|${owner}|`)) removeText(key)
}

/** Older versions kept an invoice recipient, bank account included, where others who use the computer can read it. */
const isExposed = (key: string): boolean => key.includes('|invoice-title:') && readLocalText(key) !== null

/** The newest first. Drafts that nobody came back for go, and the oldest of too many. */
export function readDrafts(): StoredDraft[] {
  const drafts = keysUnder(`${PREFIX}|`)
    .map(readDraft)
    .toSorted((a, b) => b.changedAt - a.changedAt)
  let characters = 0
  return drafts.filter(({ key, text, changedAt }, at) => {
    // However long the newest is, it stays and leaves room for others.
    characters += at === 0 ? Math.min(text.length, MOST_CHARACTERS / 2) : text.length
    const isInTime = Date.now() - changedAt < LONGEST_STAY_MS
    const stays = isInTime && characters <= MOST_CHARACTERS && !isExposed(key)
    if (!stays) removeText(key)
    return stays
  })
}
