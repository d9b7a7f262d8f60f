/** The player of one panel: the same object for the life of the store, loaded when it has to speak. */
import { onScopeDispose, watchEffect, type Ref } from 'vue'
import type { SpeechPort } from '../ports'
import { useLatePart } from './latePart'
import type { TtsPlaybackConfig, TtsSound } from './speechTypes'
import { createWaitingPlayer, type WaitingPlayerOptions } from './waitingPlayer'

export interface PanelPlayerOptions extends WaitingPlayerOptions {
  port: SpeechPort
  defaultEnabled: boolean
  playback: Readonly<Ref<TtsPlaybackConfig | null>>
}

export function usePanelPlayer(options: PanelPlayerOptions) {
  const { port, panel, defaultEnabled, isServerSpeaking, playback } = options
  const waiting = createWaitingPlayer(options)

  function create(): TtsSound | null {
    const { langPair } = waiting.player.ttsOptions
    const player = port.createTtsSound(langPair, defaultEnabled, panel, isServerSpeaking, playback)
    if (!player) return null
    waiting.handOver(player)
    onScopeDispose(() => {
      player.dispose().catch((error: unknown) => console.warn('[TransRecord] player not closed:', error))
    })
    return player
  }

  const { part, real } = useLatePart({ port, factory: 'createTtsSound', create, standIn: waiting.player })
  watchEffect(() => {
    if (!real.value && waiting.isWanted.value) port.loadPlayers()
  })
  return {
    player: part,
    /** Something is to be spoken, and the player hasn't loaded yet. */
    isOwed: waiting.player.isBroadcasting,
  }
}
