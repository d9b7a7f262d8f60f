import { definePort } from '@/core/port'
import type { t as lookUp } from '@/locales'
import { toast } from './toast'

/** What the live task hears and says. */
export interface EchoRiskPort {
  /** The computer's own sound is captured, alone or mixed in. */
  capturesSystemSound(): boolean
  mode(): string
  /** `auto` while the service finds the language out itself. */
  sourceLanguage(): string
  /** Translations of the panel are spoken aloud. */
  speaks(panel: 0 | 1): boolean
}

export const echoRiskPort = definePort<EchoRiskPort>({
  capturesSystemSound: () => false,
  mode: () => '',
  sourceLanguage: () => '',
  speaks: () => false,
})

/** Warns when the service would hear its own translations again. */
export function checkEchoRiskWarning(t: typeof lookUp): void {
  try {
    const { capturesSystemSound, mode, sourceLanguage, speaks } = echoRiskPort
    if (!capturesSystemSound()) return
    if (mode() === 'one_way' && sourceLanguage() === 'auto' && speaks(0)) {
      console.warn('[EchoWarning] The source language is found out while translations are spoken')
      toast.warning(t('audioControl.autoSourceEchoWarning'))
    } else if (mode() === 'pair' && speaks(0) && speaks(1)) {
      console.warn('[EchoWarning] Both panels speak')
      toast.warning(t('audioControl.echoWarning'))
    }
  } catch (error) {
    console.error('[EchoWarning]', error)
  }
}
