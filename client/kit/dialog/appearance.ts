/*
 * Mirrors the appearance held by the page's head script in two refs that all callers of
 * useAppearance share read-only. setMode only forwards to that script; the refs follow when a
 * 'rovuze:appearance' event runs read() again.
 */
import { readonly, ref } from 'vue'

export type AppearanceMode = 'system' | 'light' | 'dark'
export type ResolvedAppearance = 'light' | 'dark'

interface PageAppearance {
  readonly mode: AppearanceMode
  readonly resolved: ResolvedAppearance
  setMode(mode: AppearanceMode): void
}

declare global {
  interface Window {
    /** Set by the script in the head of the page, before anything is drawn. */
    __rovuzeAppearance?: PageAppearance
  }
}

const mode = ref<AppearanceMode>('system')
const resolved = ref<ResolvedAppearance>('light')

function read(): void {
  mode.value = window.__rovuzeAppearance?.mode ?? 'system'
  resolved.value = window.__rovuzeAppearance?.resolved ?? 'light'
}
// Without this first call the refs would keep their defaults until the next event.
read()
window.addEventListener('rovuze:appearance', read)

export function useAppearance() {
  return {
    mode: readonly(mode),
    resolved: readonly(resolved),
    setMode: (value: AppearanceMode): void => window.__rovuzeAppearance?.setMode(value),
  }
}
