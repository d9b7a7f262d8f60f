/** The speech players of the task, one a panel, driven together. */
import { computed, watch, type Ref } from 'vue'
import { playSilenceOnPress } from '@/kit/audioElement'
import type { TtsSound } from './speechTypes'

/**
 * The two players and the channel list are matched by index, so the position in each is the panel.
 */
export interface SpeechPlayersOptions {
  players: readonly [TtsSound, TtsSound]
  channelInfoList: Readonly<Ref<readonly { langPair: string }[]>>
  /** The service speaks, and the players only play what it sends. */
  isServerSpeaking: Readonly<Ref<boolean>>
}

export function createSpeechPlayers({ players, channelInfoList, isServerSpeaking }: SpeechPlayersOptions) {
  let isRecovering = false

  // Runs in sync with the change, so a player has its new pair before the code that made the
  // change goes on. The getter builds a new array at each run, so the callback can come with equal
  // pairs, which the comparison below skips.
  watch(
    () => players.map((_, panel) => channelInfoList.value[panel]?.langPair),
    (pairs) => {
      for (const [panel, player] of players.entries()) {
        const pair = pairs[panel]
        // A panel without an entry, or with an empty pair, leaves its player with the pair it had.
        if (pair && player.ttsOptions.langPair !== pair) player.ttsOptions.langPair = pair
      }
    },
    { flush: 'sync' },
  )

  const isAnyTtsBroadcasting = computed(() =>
    players.some((player) => (isServerSpeaking.value ? player.isPlaying : player.isBroadcasting).value),
  )

  playSilenceOnPress(() => players.some(({ isAudible }) => isAudible.value))

  function pauseAll(): void {
    for (const player of players) player.pauseTtsAudio()
  }

  // A call during a running recovery is dropped, not queued.
  async function recoverAllTtsPlayback(): Promise<void> {
    if (isRecovering) return
    isRecovering = true
    const interrupted = players.filter((player) => player.isPlaying.value || player.hasPendingPlaySession())
    // A player that rejects neither hides the outcome of the other nor keeps `isRecovering` set.
    // One that resolves to false is not logged.
    const outcomes = await Promise.allSettled(interrupted.map((player) => player.recoverPlayback()))
    isRecovering = false
    for (const outcome of outcomes) {
      if (outcome.status === 'rejected') console.warn('[TransRecord] speech did not recover:', outcome.reason)
    }
  }

  return {
    isAnyTtsBroadcasting,
    pauseAll,
    clearAll: (): void => players.forEach((player) => player.clearTtsQueue()),
    checkLanguageSupport: (): void => players.forEach((player) => player.checkLanguageSupport()),
    getTtsSound: (panel: 0 | 1): TtsSound => players[panel],
    interruptAllTts(): void {
      console.debug('[TransRecord] speech interrupted')
      pauseAll()
    },
    recoverAllTtsPlayback: (): void => void recoverAllTtsPlayback(),
  }
}
