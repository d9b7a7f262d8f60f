/** Sheets of the system that native modules open: sharing on Windows, sign-in with Apple on macOS. */
import { SHELL_CALL } from '@shared/shellCalls'
import { signInWithAppleNative } from '../nativeModules/appleSignIn'
import { loadWindowsShareModule } from '../nativeModules/windowsShare'
import type { Shell } from '../shell'

const TITLE_LIMIT = 256
const TEXT_LIMIT = 16_384

/**
 * The length is that of the untrimmed text, so surrounding spaces count towards the limit, while a
 * text of nothing but spaces is refused.
 */
const isShareable = (value: unknown, limit: number): value is string =>
  typeof value === 'string' && value.length <= limit && value.trim() !== ''

export function serveNativeSheets({ channels, windows }: Shell): void {
  channels.answer(
    SHELL_CALL.SHARE_TEXT,
    async (_event, title, text) => {
      // Checked before the module is loaded, so bad content costs no loading and gets the same
      // error whether or not sharing is available.
      if (!isShareable(title, TITLE_LIMIT) || !isShareable(text, TEXT_LIMIT)) {
        throw new Error('Invalid share content')
      }
      const module = loadWindowsShareModule()
      if (!module) throw new Error('Windows sharing unavailable')
      // The non-null assertion leans on the isMainWindowOnly rule below; without that rule,
      // windows.main could be null here.
      await module.show(windows.main!.getNativeWindowHandle(), title, text)
    },
    { isMainWindowOnly: true, refusal: 'Invalid share window' },
  )
  channels.answer(SHELL_CALL.DESKTOP_MAC_APPLE_SIGN_IN, signInWithAppleNative)
}
