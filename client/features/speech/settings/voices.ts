/** Voices as the pickers show them: their names, their groups, and where their previews lie. */
import { type MessageKey, ownMessage, t } from '@/locales'
import type { TtsVoiceGroup } from '@/realtime/speech'
import type { SpeechShareVoiceOption } from '../serverConfig/speechShareVoices'

declare global {
  interface ImportMetaEnv {
    /**
     * Both hosts are optional; without the one for its region, a voice that has only paths gets no
     * preview.
     */
    readonly VITE_VOICE_PREVIEW_HOST_CN?: string
    readonly VITE_VOICE_PREVIEW_HOST_GLOBAL?: string
  }
}

/** What the voices of both catalogues have. */
export type Voice = SpeechShareVoiceOption

export interface TtsVoiceGroupTabs<V> {
  /** Empty unless there is a choice. */
  tabs: { value: TtsVoiceGroup; label: string }[]
  activeTab: TtsVoiceGroup | undefined
  voices: readonly V[]
}

/**
 * This order is both that of the tabs and that in which a replacement for an absent preferred
 * group is sought.
 */
const GROUPS = [
  { value: 'mandarin', label: 'ttsConfig.voiceGroupMandarin' },
  { value: 'cantonese', label: 'ttsConfig.voiceGroupCantonese' },
  { value: 'dialect', label: 'ttsConfig.voiceGroupDialect' },
] as const

/**
 * Empty names are passed over like missing ones, down to the id.
 */
export const voiceLabel = (voice: Voice): string =>
  voice.displayName || ownMessage(voice.i18nKey as MessageKey) || voice.id

/**
 * The first voice that matches in either way wins, so an earlier match by id comes before a later
 * one by key.
 */
export const findVoice = (voices: readonly Voice[], keyOrId: string): Voice | undefined =>
  voices.find(({ key, id }) => key === keyOrId || id === keyOrId)

export function buildTtsVoiceGroupTabs<V extends Pick<Voice, 'group'>>(
  voices: readonly V[],
  preferred?: TtsVoiceGroup,
  isGrouped = true,
): TtsVoiceGroupTabs<V> {
  // With grouping off, or no voice that names a group, the list passes through unchanged and no
  // tab is active.
  if (!isGrouped || !voices.some(({ group }) => group)) return { tabs: [], activeTab: undefined, voices }
  const voicesOf = (wanted?: TtsVoiceGroup) => voices.filter(({ group = 'mandarin' }) => group === wanted)
  const present = GROUPS.filter(({ value }) => voicesOf(value).length > 0)
  // With only Cantonese and dialect voices present, a preference for Mandarin leads to Cantonese.
  const activeTab = (present.find(({ value }) => value === preferred) ?? present[0])?.value
  return {
    tabs: present.length > 1 ? present.map(({ value, label }) => ({ value, label: t(label) })) : [],
    activeTab,
    voices: voicesOf(activeTab),
  }
}

export function resolveTtsVoicePreviewUrl(
  voice: Pick<Voice, 'targetLanguage'> & Partial<Pick<Voice, 'previewUrls' | 'previewPaths'>>,
  region: string,
): string | null {
  // The mere presence of addresses decides: a language missing from them gives null and never
  // falls through to the paths.
  if (voice.previewUrls) return voice.previewUrls[voice.targetLanguage] || null
  const path = voice.previewPaths?.[voice.targetLanguage]
  // Every region other than 'cn' uses the global host.
  const configured =
    region === 'cn'
      ? import.meta.env.VITE_VOICE_PREVIEW_HOST_CN
      : import.meta.env.VITE_VOICE_PREVIEW_HOST_GLOBAL
  const host = configured?.trim().replace(/\/+$/, '')
  // Slashes are stripped from both sides of the joint, so a host ending in '/' and the path
  // '/a.mp3' meet with exactly one.
  return host && path ? `${host}/${path.replace(/^\/+/, '')}` : null
}
