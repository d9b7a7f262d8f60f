import { definePort } from '@/core/port'

/** The live task, as far as the choice of its sources goes. */
export interface SourceDialogTaskPort {
  /** It runs or is paused. */
  isLive(): boolean
  /** One of its actions is under way. */
  isActing(): boolean
  /** On an iPhone a live task goes on with its other source. */
  switchIosTranslationAudioSource(
    target: 'internal' | 'microphone',
    microphoneDeviceId?: string | null,
  ): Promise<void>
  interruptAllTts(): void
  /** Loudness of the translation that is being spoken, 0 to 100. */
  speechLevel(): number
}

export const sourceDialogTaskPort = definePort<SourceDialogTaskPort>({
  isLive: () => false,
  isActing: () => false,
  switchIosTranslationAudioSource: async () => {},
  interruptAllTts: () => {},
  speechLevel: () => 0,
})
