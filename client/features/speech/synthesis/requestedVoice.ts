/** The voice that a synthesis asks for: the user's own, a provider's id as given, or a preset. */
import { useUserConfigStore } from '@/core/deviceSettings'
import {
  getCatalogDefaultVoiceId,
  getClonedVoiceSpeed,
  getVoiceProvider,
  normalizeVoiceCloneConfig,
  supportsVoiceCloneProvider,
  type TtsSynthesizeRequest,
} from '@/realtime/speech'
import type { TtsOptions } from '@/realtime/task'

export type RequestedVoice = Omit<TtsSynthesizeRequest, 'text' | 'transType'>

/** Null unless the player is to use the clone and the service holds one. */
export function cloneProviderOf(options: TtsOptions): string | null {
  const { provider, hasClone } = normalizeVoiceCloneConfig(useUserConfigStore().config.global.voiceClone)
  return options.voiceCloneEnabled && hasClone ? provider : null
}

/** A clone goes by a preset voice of the language, or by this word where there is none. */
export const clonedVoiceId = (target: string): string => getCatalogDefaultVoiceId(target) || 'clone'

export function requestClonedVoice(target: string, options: TtsOptions): RequestedVoice | null {
  const provider = cloneProviderOf(options)
  if (!provider || !supportsVoiceCloneProvider(target, provider)) return null
  return {
    voiceId: clonedVoiceId(target),
    speed: getClonedVoiceSpeed(provider),
    platform: provider,
    voiceKind: 'clone',
    voiceSelectionSource: options.voiceSelectionSource ?? 'unknown',
    voiceResolvedFrom: 'clone',
  }
}

export function requestPresetVoice(options: TtsOptions): RequestedVoice {
  return {
    voiceId: options.voice,
    speed: options.speed,
    platform: options.platform ?? getVoiceProvider(options.voice),
    voiceKind: 'preset',
    voiceSelectionSource: options.voiceSelectionSource ?? 'unknown',
    voiceResolvedFrom: options.voiceResolvedFrom ?? 'unknown',
  }
}

const CLONE_REFUSALS = [
  'Invalid voice specified',
  'requested voice does not exist',
  'is not licensed for use',
]

export const isCloneRefusal = (error: unknown): boolean =>
  error instanceof Error && CLONE_REFUSALS.some((words) => error.message.includes(words))

/** Switches the clone off everywhere. This player's option goes first, so that it keeps what it has queued. */
export function revokeClone(options: TtsOptions): void {
  const { global, modeSelections, panels } = useUserConfigStore().config
  options.voiceCloneEnabled = false
  Object.assign(global.voiceClone, { hasClone: false, clonedVoiceId: '' })
  global.speechShareVoiceCloneEnabled = false
  modeSelections.multiTarget.voiceCloneEnabled = false
  for (const panel of Object.values(panels)) panel.tts.voiceCloneEnabled = false
}
