import { type Ref, toRaw, watch } from 'vue'
import { isRecord } from '@shared/util/record'
import { readStoredConfig, readStoredText, writeStoredConfig } from './storage'
import type { GlobalConfig, UserConfig } from './types'

const SECTIONS = ['panels', 'global', 'meta', 'modeSelections', 'audioSource'] as const

/**
 * What another window has stored, with the single fields laid over it that have changed here, from `before` to
 * `now`. All three come from JSON. A list is one value.
 */
function layChangesOver(stored: unknown, before: unknown, now: unknown): unknown {
  if (!isRecord(stored) || !isRecord(before) || !isRecord(now)) {
    return JSON.stringify(before) === JSON.stringify(now) ? stored : now
  }
  const fields = Object.keys({ ...stored, ...before, ...now })
  // A field that is gone here has no value, and so isn't written.
  return Object.fromEntries(
    fields.map((field) => [field, layChangesOver(stored[field], before[field], now[field])]),
  )
}

/**
 * Writes the configuration after every change, inside the very assignment. What another window has set meanwhile
 * stays.
 *
 * Sliders run through here at every step. So each section is watched by itself, since a change makes its
 * watcher go through all that it watches, and the plain record is serialised, not its reactive view.
 *
 * Answers with what takes over settings that another window has saved. They aren't written again: this window may have
 * slept, and would undo a newer choice.
 */
export function saveChanges(config: Ref<UserConfig>): (settings: Partial<GlobalConfig>) => void {
  const serialize = (): string => JSON.stringify(toRaw(config.value))
  let saved = serialize()
  /** The record in the storage, for as long as nothing in it is another window's. */
  let own: string | null | undefined = readStoredText()

  /** The whole text, unless another window has written: then only what has changed here since `saved`. */
  function joinWithOthers(text: string): string {
    const others = readStoredText() === own ? null : readStoredConfig()
    return others ? JSON.stringify(layChangesOver(others, JSON.parse(saved), JSON.parse(text))) : text
  }
  function saveIfChanged(): void {
    const text = serialize()
    if (text === saved) return
    const joined = joinWithOthers(text)
    if (!writeStoredConfig(joined)) return
    saved = text
    own = joined === text ? text : undefined
  }
  watch(() => ({ ...config.value }), saveIfChanged, { flush: 'sync' })
  for (const section of SECTIONS) {
    watch(() => config.value[section], saveIfChanged, { deep: true, flush: 'sync' })
  }
  return (settings) => {
    const known = JSON.parse(saved) as UserConfig
    saved = JSON.stringify({ ...known, global: { ...known.global, ...settings } })
    config.value.global = { ...toRaw(config.value).global, ...settings }
  }
}
