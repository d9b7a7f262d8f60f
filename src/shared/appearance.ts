import type { AppearanceMode } from './desktop/system'

export const SET_APPEARANCE = 'SET_APPEARANCE'

export const isAppearanceMode = (value: unknown): value is AppearanceMode =>
  value === 'light' || value === 'dark' || value === 'system'
