import { definePort } from '@/core/port'

/** The players that speak the translations of the live task. */
export interface VirtualMicSpeechPort {
  /** Both players speak without delay from now on; what is stored of them stays as it is. */
  playAtOnce(): void
}

export const virtualMicSpeechPort = definePort<VirtualMicSpeechPort>({ playAtOnce: () => {} })
