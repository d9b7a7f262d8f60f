/** The speech player of one panel or one listener: speaks finished translations, in their order. */
import { computed, effectScope, ref, watch, type Ref } from 'vue'
import { iosBroadcastActive } from '@/audio/phone'
import type { PanelIndex } from '@/core/deviceSettings'
import { TTS_BEHIND_LATEST_BACKLOG } from '@/realtime/speech'
import type { TtsPlaybackConfig, TtsSound } from '@/realtime/task'
import { createOutput } from '../output/createOutput'
import type { NativeTtsPlayer } from '../output/types'
import { createPlayerNotices } from '../synthesis/playerNotices'
import { createIntake } from './intake'
import { useOptionChanges } from './optionChanges'
import { usePausedNotice } from './pausedNotice'
import { createPlayback } from './playback'
import { createPlayerSettings, type PlayerSettingsOptions } from './playerSettings'

/**
 * The disposed flag is shared: createTtsSound raises it before it tears anything down, so that
 * work which was waiting can see it.
 */
interface PlayerOptions extends PlayerSettingsOptions {
  isServerSpeaking: Readonly<Ref<boolean>>
  isDisposed: Ref<boolean>
  externalPlayer?: NativeTtsPlayer
}

/**
 * Builds the parts in the order in which they need each other: the settings, then the output that
 * reads their volume, then the playback on top of both. Intake and option changes act on that
 * playback, and watchers tie it to the permission to speak.
 */
function usePlayer(given: PlayerOptions): TtsSound {
  const { isServerSpeaking, isDisposed, externalPlayer, panel } = given
  const settings = createPlayerSettings(given)
  const { options, volume } = settings
  // While iosBroadcastActive holds, nothing is allowed. Otherwise one reason is enough: with the
  // option off, audio from the service still plays as long as isServerSpeaking is true.
  const isAllowed = computed(() => !iosBroadcastActive.value && (options.enabled || isServerSpeaking.value))
  const notices = createPlayerNotices(settings.persists)
  const output = createOutput({
    panel,
    volume,
    isAllowed,
    externalPlayer,
    onUnplayable: notices.showUnavailable,
  })
  const playback = createPlayback({ settings, output, notices, isServerSpeaking })
  const { queue, gate, exposed } = playback
  const { isPlaying } = output
  const onBlocked = () => output.report('tts_blocked')

  // The queue is moved on whether or not the recovery succeeded, since a clip that can't go on has
  // failed and the next may be due. The answer speaks of the output alone.
  async function recoverPlayback(): Promise<boolean> {
    const isRecovered = !isDisposed.value && (await output.recover())
    playback.advance()
    return isRecovered
  }

  usePausedNotice(playback.isHeld, () => void recoverPlayback())

  // Synchronous, so that the waiting clips are gone before the line after the change runs. A
  // deferred watcher would miss a switch off and on within one tick and leave the old queue
  // standing.
  watch(isAllowed, (isOn) => isOn || playback.clear(), { flush: 'sync' })
  watch(
    isServerSpeaking,
    (isOn) => {
      // From now on the intake refuses sentences, so those that wait for synthesis here go too,
      // and only audio stays. When the service stops speaking, the queue is merely moved on.
      if (isOn) queue.keepOnlyAudio()
      playback.advance()
    },
    { flush: 'sync' },
  )

  return {
    ...exposed,
    ...createIntake({ settings, playback, isServerSpeaking, isAllowed, isDisposed, onBlocked }),
    ...useOptionChanges(settings, playback, notices),
    ttsOptions: options,
    isPlaying,
    isAudible: computed(
      () => isAllowed.value && volume.value > 0 && exposed.lastPlayStatus.value !== 'error',
    ),
    playbackHealth: output.health,
    ttsQueue: queue.ready,
    ttsBacklogCount: queue.backlog,
    isBroadcasting: computed(() => exposed.hasPendingPlaySession() || queue.backlog.value > 0),
    isPlaybackInterruptible: computed(() => isAllowed.value && isPlaying.value),
    ttsBehindLatest: computed(
      () => !playback.isPaused.value && gate.isOpen.value && queue.backlog.value >= TTS_BEHIND_LATEST_BACKLOG,
    ),
    getTtsState: computed(() => ({
      ...options,
      isPlaying: isPlaying.value,
      lastPlayStatus: exposed.lastPlayStatus.value,
      lastPlayTime: exposed.lastPlayTime.value,
      queueLength: queue.ready.value.length,
    })),
    readPlaybackPosition: output.readPosition,
    preparePlayback: async () => !isDisposed.value && (await output.prepare()),
    recoverPlayback,
    // A clip that is under way belongs to the output, which continues it. With none, the queue has
    // to start the next.
    resumeTtsPlayback: () => (exposed.hasPendingPlaySession() ? output.resume() : playback.advance()),
    pauseTtsAudio: playback.clear,
    clearTtsQueue: playback.clear,
    pauseTtsFetchQueue: playback.pause,
    resumeTtsFetchQueue: playback.resume,
    jumpToLatest: playback.jumpToLatest,
    checkLanguageSupport: settings.checkLanguageSupport,
    resetPlaybackGate: gate.noteSpeech,
    // Closing the output and clearing the queue both begin before the first wait, so the caller
    // finds the queue empty as soon as this call returns its promise.
    async dispose() {
      notices.releaseFallback()
      const closing = output.dispose()
      playback.clear()
      await closing
    },
  }
}

/**
 * Owns the player's lifetime. The pair, panel and flags are passed on as given, and without a ref
 * from the caller the service counts as silent.
 */
export function createTtsSound(
  langPair: string,
  defaultEnabled = true,
  panelIndex: PanelIndex = 0,
  serverTtsOwnerActive: Readonly<Ref<boolean>> = ref(false),
  playbackConfig?: Readonly<Ref<TtsPlaybackConfig | null>>,
  persistToUserConfig = true,
  externalPlayer?: NativeTtsPlayer,
): TtsSound {
  // Detached, so that a component which happens to create the player doesn't end its watchers when
  // it is unmounted. They run until dispose stops the scope.
  const scope = effectScope(true)
  const isDisposed = ref(false)
  const player = scope.run(() =>
    usePlayer({
      langPair,
      defaultEnabled,
      panel: panelIndex,
      isServerSpeaking: serverTtsOwnerActive,
      playbackConfig,
      persists: persistToUserConfig,
      externalPlayer,
      isDisposed,
    }),
  )!
  return {
    ...player,
    // These would write a setting or start a timer; the other calls find a disposed player empty.
    setTtsOptions: (...given) => void (isDisposed.value || player.setTtsOptions(...given)),
    // Still answers with the option as it stands, because callers expect the resulting state, but
    // changes nothing.
    toggleTtsEnabled: () => (isDisposed.value ? player.ttsOptions.enabled : player.toggleTtsEnabled()),
    resetPlaybackGate: () => void (isDisposed.value || player.resetPlaybackGate()),
    async dispose() {
      if (isDisposed.value) return
      // The flag comes first, then the watchers stop, and only then is the output closed, so that
      // clearing sets off no reaction. A second call returns at once and doesn't wait for the
      // first.
      isDisposed.value = true
      scope.stop()
      await player.dispose()
    },
  }
}
