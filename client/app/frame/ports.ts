/** What the frame around every page needs of the feature areas. */
import type { Component, Ref } from 'vue'
import { definePort } from '@/core/port'

/** Steers the window that shows the subtitles above other applications. */
export interface FloatingWindowController {
  readonly canOpenMacPip: Readonly<Ref<boolean>>
  readonly pipOpen: Readonly<Ref<boolean>>
  toggleMacPip(): unknown
}

export interface FloatingWindowPort {
  /** Called while a component is set up. Without it there is no floating window to offer. */
  useController:
    | ((options: {
        isSupported: Readonly<Ref<boolean>>
        speakerLabelsSupported: Readonly<Ref<boolean>>
      }) => FloatingWindowController)
    | null
  /** Takes `modelValue`, `variant` and `zIndex`. */
  settingsDialog: Component | null
}

export const floatingWindowPort = definePort<FloatingWindowPort>({
  useController: null,
  settingsDialog: null,
})
