import { type Ref, toRaw, watch } from 'vue'
import type { UserConfig } from './types'

const SECTIONS = ['panels', 'global', 'meta', 'modeSelections', 'audioSource'] as const

/**
 * Writes the configuration after every change, inside the very assignment. Returns a function that
 * writes it at once whether it changed or not.
 *
 * Sliders run through here at every step. So each section is watched by itself, since a change makes its
 * watcher go through all that it watches, and the plain record is serialised, not its reactive view.
 */
export function saveChanges(config: Ref<UserConfig>, write: (text: string) => boolean): () => void {
  const serialize = (): string => JSON.stringify(toRaw(config.value))
  let saved = serialize()

  const save = (text: string): void => {
    if (write(text)) saved = text
  }
  const saveIfChanged = (): void => {
    const text = serialize()
    if (text !== saved) save(text)
  }
  watch(() => ({ ...config.value }), saveIfChanged, { flush: 'sync' })
  for (const section of SECTIONS) {
    watch(() => config.value[section], saveIfChanged, { deep: true, flush: 'sync' })
  }
  return () => save(serialize())
}
