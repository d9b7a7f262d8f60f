/** The user's cloned voice: its calls, its errors, and which provider may hold it. */
import { createVoiceClone, getVoiceCloneStatus, resetVoiceClone } from '@shared/service/speech'
import type { VoiceCloneConfig, VoiceCloneProvider } from '@/core/deviceSettings'
import type { AuthCredentials } from '@/core/credentials'
import { callService, describeFailure } from '@/core/http'
import { getCurrentRegion } from '@/core/region'
import { t } from '@/locales'

export type { VoiceCloneStatus } from '@shared/service/speech'

const CREATE_TIMEOUT_MS = 60_000

export const voiceCloneApi = {
  status: (provider?: string) =>
    callService(getVoiceCloneStatus, { query: provider ? { provider } : undefined }, { showError: false }),
  reset: (provider?: string, credentialSnapshot?: AuthCredentials, showError = true) =>
    callService(
      resetVoiceClone,
      { body: provider ? { provider } : {} },
      {
        credentialSnapshot,
        showError,
      },
    ),
  create(audio: Blob, provider?: string) {
    const form = new FormData()
    form.append('audio', new File([audio], 'sample.wav', { type: audio.type }))
    if (provider) form.append('provider', provider)
    // The platform writes the multipart header: only it knows the boundary between the parts.
    return callService(
      createVoiceClone,
      { body: form },
      {
        timeout: CREATE_TIMEOUT_MS,
        showError: false,
      },
    )
  },
}

const NO_VOICE_CODE = 2012
const CREATE_FAILED_CODE = 2013

export function voiceCloneErrorMessage(error: unknown): string {
  const { businessCode, responseMessage } = describeFailure(error)
  if (businessCode === NO_VOICE_CODE) return t('voiceClone.errors.noAudio')
  if (businessCode === CREATE_FAILED_CODE) return t('voiceClone.errors.createFailed')
  return responseMessage || (error instanceof Error && error.message) || t('voiceClone.enableFailedToast')
}

export function getDefaultVoiceCloneProvider(region: string = 'global'): VoiceCloneProvider {
  return region === 'global' ? 'fish' : 'qwen_audio'
}

const PROVIDERS: readonly string[] = ['qwen_audio', 'qwen3', 'fish']

const isProvider = (value: unknown): value is VoiceCloneProvider => PROVIDERS.includes(String(value))

/** Older records name no provider; their clone ids tell it. */
function statedProvider({
  provider,
  clonedVoiceId,
}: Partial<VoiceCloneConfig>): VoiceCloneProvider | undefined {
  if (isProvider(provider)) return provider
  return clonedVoiceId?.trim().toLowerCase().startsWith('qwen') ? 'qwen3' : undefined
}

/** A clone stays only with a provider that the region still uses. The id is the service's to know. */
export function normalizeVoiceCloneConfig(
  config: Partial<VoiceCloneConfig> | null | undefined,
): Pick<VoiceCloneConfig, 'provider' | 'hasClone' | 'clonedVoiceId'> {
  const region = getCurrentRegion()
  const stated = statedProvider(config ?? {})
  const isKept = stated === 'qwen_audio' || (stated === 'fish' && region === 'global')
  return {
    provider: isKept ? stated : getDefaultVoiceCloneProvider(region),
    hasClone: isKept && config?.hasClone === true,
    clonedVoiceId: '',
  }
}
