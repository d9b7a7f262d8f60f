/*
 * Hands the speech controllers and catalogue helpers to speechPort, through which other code
 * reaches them, and reloads both voice catalogues whenever the interface language changes.
 */
import { watch } from 'vue'
import { connectPort } from '@/core/port'
import { getCurrentLocale } from '@/locales'
import { refreshProductTtsCatalog } from '@/realtime/speech'
import { speechPort } from '@/realtime/task'
import { createVoiceCloneController } from './cloneController/createVoiceCloneController'
import { createTtsConfigSync } from './serverConfig/createTtsConfigSync'
import { refreshSpeechShareTtsCatalog } from './serverConfig/speechShareCatalog'
import { isSpeechShareTargetPlayable, speechShareTargetSupportsClone } from './serverConfig/speechShareVoices'

/**
 * loadPlayers is only passed on, not called. The watch isn't immediate, so no catalogue is loaded
 * here at first.
 */
export function connectControllers(loadPlayers: () => void): void {
  connectPort(speechPort, {
    loadPlayers,
    createTtsConfigSync,
    createVoiceCloneController,
    refreshSpeechShareTtsCatalog,
    isSpeechShareTargetPlayable,
    speechShareTargetSupportsClone,
  })
  // Each interface language has catalogues of its own.
  watch(getCurrentLocale, () => {
    void refreshSpeechShareTtsCatalog()
    void refreshProductTtsCatalog()
  })
}
