/** Names where system audio comes from, and what to check when it stays silent. */
import { t, type MessageKey } from '@/locales'
import type { SystemAudioSourceType } from '../types'

/**
 * Labels without a known word are sorted by length alone: "system audio" has 12 characters, fewer
 * than 20, and counts as a tab, while 20 or more count as a screen.
 */
const SHORT_LABEL = 20

/**
 * The order decides, because the first entry with a matching word wins: a label holding both
 * "window" and "desktop" gives web-window. The words are compared with a lowercased label, so they
 * must be lowercase themselves.
 */
const LABEL_WORDS: [SystemAudioSourceType, string[]][] = [
  ['web-tab', ['tab', '标签', '页面']],
  ['web-window', ['window', '窗口', '应用']],
  ['web-screen', ['screen', '屏幕', '桌面', 'desktop']],
]

export function detectSystemAudioSourceType(
  stream: MediaStream,
  fromDesktopShell: boolean,
): SystemAudioSourceType {
  if (fromDesktopShell) return 'desktop-desktop'
  const label = stream.getAudioTracks()[0]?.label.toLowerCase()
  // Only a stream without an audio track gets here; a track whose label says nothing is still
  // sorted by its length below.
  if (label === undefined) return 'unknown'
  console.debug('[AudioStream] system audio track:', label)
  const named = LABEL_WORDS.find(([, words]) => words.some((word) => label.includes(word)))
  return named?.[0] ?? (label.length < SHORT_LABEL ? 'web-tab' : 'web-screen')
}

const DESKTOP_CHECKS: MessageKey[] = [
  'audio.suggestions.desktopDesktop.checkAudio',
  'audio.suggestions.desktopDesktop.checkVolume',
  'audio.suggestions.desktopDesktop.checkSettings',
]

const CHECKS: Record<SystemAudioSourceType, MessageKey[]> = {
  'desktop-desktop': DESKTOP_CHECKS,
  'desktop-desktop-excluding-self': DESKTOP_CHECKS,
  'web-tab': [
    'audio.suggestions.webTab.checkTabAudio',
    'audio.suggestions.webTab.checkTabVolume',
    'audio.suggestions.webTab.checkTabSelection',
  ],
  'web-window': [
    'audio.suggestions.webWindow.checkWindowAudio',
    'audio.suggestions.webWindow.checkWindowVolume',
    'audio.suggestions.webWindow.checkWindowSelection',
  ],
  'web-screen': [
    'audio.suggestions.webScreen.checkScreenAudio',
    'audio.suggestions.webScreen.checkAppVolume',
    'audio.suggestions.webScreen.checkScreenSettings',
  ],
  unknown: [
    'audio.suggestions.unknown.checkConfig',
    'audio.suggestions.unknown.checkVolume',
    'audio.suggestions.unknown.reselect',
  ],
}

/** A numbered checklist, a line each. */
export function buildSystemAudioSuggestion(
  type: SystemAudioSourceType,
  { includeMacSystemAudioPermission = false } = {},
): string {
  // Copied because the push below would otherwise lengthen the shared list, and each later call
  // would show the permission line again. The fallback covers a type that has no entry at run
  // time.
  const keys = [...(CHECKS[type] ?? CHECKS.unknown)]
  if (includeMacSystemAudioPermission) {
    keys.push('audio.suggestions.macSystemAudioPermission.checkPermission')
  }
  return keys.map((key, index) => `${index + 1}. ${t(key)}`).join('\n')
}
