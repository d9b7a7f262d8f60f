import { computed, inject, type InjectionKey, type Ref } from 'vue'
import { useWindowSize } from '@/kit'

export const WIDE_WIDTH = 1000
export const MOBILE_WIDTH = 640

/** How much room a page has. */
export interface SettingsContentLayout {
  /** As narrow as a phone. */
  mobile: Readonly<Ref<boolean>>
  /** Beside the sidebar, with room for two columns. */
  wide: Readonly<Ref<boolean>>
}

export const SETTINGS_CONTENT_LAYOUT_KEY: InjectionKey<SettingsContentLayout> =
  Symbol('settings-content-layout')

/** Inside the panel a page follows the panel's width, elsewhere the window's. */
export function useSettingsContentLayout(): SettingsContentLayout {
  const provided = inject(SETTINGS_CONTENT_LAYOUT_KEY, undefined)
  if (provided) return provided
  const { width } = useWindowSize()
  return {
    mobile: computed(() => width.value < MOBILE_WIDTH),
    wide: computed(() => width.value >= WIDE_WIDTH),
  }
}
