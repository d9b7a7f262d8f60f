import { definePort } from '@/core/port'
import type { VoiceCloneConfig, VoiceCloneProvider } from './types'

/** What the configuration asks of the catalogues of interpretation models and voices. */
export interface CatalogPort {
  normalizeModelCode(code: unknown): string
  getDefaultModelForPair(source: string, target: string, region: string): string
  isModelSupportedForPair(source: string, target: string, model: string): boolean
  getDefaultVoiceCloneProvider(region: string): VoiceCloneProvider
  normalizeVoiceCloneConfig(
    config: Partial<VoiceCloneConfig>,
  ): Pick<VoiceCloneConfig, 'provider' | 'hasClone' | 'clonedVoiceId'>
  /** The voices of a language, or null while the voice catalogue is not ready. */
  getVoices(language: string): readonly { id: string; key: string }[] | null
}

const defaultCloneProvider = (region: string): VoiceCloneProvider =>
  region === 'global' ? 'fish' : 'qwen_audio'

export const catalogPort = definePort<CatalogPort>({
  normalizeModelCode: (code) => String(code ?? '').trim() || '1.1',
  getDefaultModelForPair: (_source, _target, region) => (region === 'cn' ? '1.0' : '1.1'),
  isModelSupportedForPair: () => true,
  getDefaultVoiceCloneProvider: defaultCloneProvider,
  normalizeVoiceCloneConfig: ({ provider }) => ({
    provider: provider ?? 'qwen_audio',
    hasClone: false,
    clonedVoiceId: '',
  }),
  getVoices: () => null,
})
