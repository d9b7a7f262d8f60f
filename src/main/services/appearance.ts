/** The light, dark or system look, which the client chooses and the window's frame follows. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { app, nativeTheme } from 'electron'
import { isAppearanceMode, SET_APPEARANCE } from '@shared/appearance'
import type { AppearanceMode } from '@shared/desktop/system'
import type { Shell } from '../shell'
import { applyMainWindowTheme } from '../window/theme'

const appearanceFile = (): string => join(app.getPath('userData'), 'appearance.json')

export function readMainAppearanceMode(): AppearanceMode {
  try {
    const mode: unknown = JSON.parse(readFileSync(appearanceFile(), 'utf8'))
    return isAppearanceMode(mode) ? mode : 'system'
  } catch {
    return 'system' // nothing chosen yet, or an unreadable file
  }
}

export function serveAppearance({ channels, windows }: Shell): void {
  channels.answer(SET_APPEARANCE, (_event, options) => {
    const mode = (options as { mode?: unknown } | null | undefined)?.mode
    if (!isAppearanceMode(mode)) throw new Error('Invalid appearance mode')
    nativeTheme.themeSource = mode
    applyMainWindowTheme(windows.main)
    try {
      // At once: of two quick choices the later one must be kept.
      writeFileSync(appearanceFile(), JSON.stringify(mode))
    } catch (error) {
      console.warn('[shell] The appearance mode is not kept:', error)
    }
  })
}
