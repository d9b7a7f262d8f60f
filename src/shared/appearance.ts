/*
 * Types the channel that sets the appearance, and checks unknown values against the modes it
 * takes.
 */
import type { AppearanceMode } from './desktop/system'
import type { DesktopBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const SET_APPEARANCE = 'SET_APPEARANCE' as Channel<DesktopBridge['setAppearance']>

/**
 * A mode added to `AppearanceMode` must be added here by hand; the compiler won't ask for it.
 */
export const isAppearanceMode = (value: unknown): value is AppearanceMode =>
  value === 'light' || value === 'dark' || value === 'system'
