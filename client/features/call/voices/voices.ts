/** Looks voices up for a call, and says what a side offers to choose. */
import type { CallTtsConfig } from '@shared/service/callSocket'
import type { Region } from '@/core/region'
import {
  getSpeechShareTtsVoices,
  resolveSpeechShareTtsVoice,
  speechShareTargetSupportsClone,
  type SpeechShareVoiceOption,
  voiceLabel,
} from '@/features/speech'
import type { MessageKey } from '@/locales'
import { hasCallCatalogFailed, isCallLinkCatalogLoaded, readCallCatalog } from './catalog'

export type CallVoice = SpeechShareVoiceOption

export interface CallVoiceOption {
  /** The voice's key. */
  value: string
  label: string
}

export interface CloneFlags {
  cloneAvailable?: boolean
  cloneActive?: boolean
  /** An instant clone is still listening to the voice. */
  cloneCollecting?: boolean
}

export interface CallVoiceSide extends CloneFlags {
  voices: readonly CallVoiceOption[]
  /** Empty for none. */
  current: string
}

export interface CallVoiceSettings {
  /** How the other side hears this one. */
  me: CallVoiceSide
  /** How this side hears the other. */
  peer: CallVoiceSide
  select(side: 'me' | 'peer', voiceKey: string): void
  toggleClone?: () => void
  /** Only while there is a cloned voice to delete. */
  resetClone?: () => void
}

export const getCallLinkVoices = (language: string, region?: Region): CallVoice[] =>
  getSpeechShareTtsVoices(language, readCallCatalog(region))

/** The voice with this key or id, else the language's default. */
export const resolveCallLinkVoice = (language: string, voiceKey?: string | null, region?: Region) =>
  resolveSpeechShareTtsVoice(language, voiceKey, readCallCatalog(region))

export const describeVoiceSide = (language: string, voiceKey: string, region?: Region): CallVoiceSide => ({
  voices: getCallLinkVoices(language, region).map((voice) => ({
    value: voice.key,
    label: voiceLabel(voice),
  })),
  current: resolveCallLinkVoice(language, voiceKey, region)?.voice.key ?? '',
})

/** Until the calls' catalogue is there, that of the audiences answers. */
export const isCallLinkCloneSupported = (language: string, provider?: string | null): boolean =>
  speechShareTargetSupportsClone(language, provider, readCallCatalog() ?? undefined)

export const isInstantCloneSupported = (isAllowed: boolean, language: string, region: Region): boolean =>
  isAllowed && language !== '' && speechShareTargetSupportsClone(language, null, readCallCatalog(region))

/** What stands in place of an empty list of voices. */
export function callLinkVoiceHintKey(
  side: CloneFlags & { voices: readonly unknown[] },
  region?: Region,
): MessageKey | null {
  if (side.voices.length > 0) return null
  if (side.cloneActive) {
    return side.cloneCollecting ? 'callLink.instantCloneCollectingToast' : 'callLink.clonedVoiceInUse'
  }
  if (isCallLinkCatalogLoaded(region)) {
    return side.cloneAvailable ? 'callLink.useCloneForPlayback' : 'callLink.captionOnlyLanguage'
  }
  return hasCallCatalogFailed(region) ? 'common.loadFailed' : 'callLink.loading'
}

/** Asks the service to speak one direction of the call in a stock voice. */
export const presetVoiceConfig = (
  from: string,
  to: string,
  voice: CallVoice | undefined,
  source: 'manual' | 'default',
): CallTtsConfig => ({
  langPair: `${from}-${to}`,
  enabled: true,
  volume: 1,
  autoPlay: false,
  timestamp: Date.now(),
  speed: 1,
  voiceId: voice?.id ?? '',
  platform: voice?.provider,
  voiceKind: 'preset',
  voiceSelectionSource: source,
  voiceResolvedFrom: source,
})
