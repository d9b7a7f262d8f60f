/** A panel's player until the real one has loaded: it saves settings and keeps the latest that is to be spoken. */
import { computed, reactive, ref, shallowReactive, type Ref } from 'vue'
import type { PanelIndex, UserConfig } from '@/core/deviceSettings'
import { savePanelTts } from '../../speech/panelSettings'
import { isSpeechLanguageChange, TTS_BUFFER_SIZE, TTS_DEFAULT_SPEED } from '../../speech/playerTuning'
import type { TtsOptions, TtsSound } from './speechTypes'

export interface WaitingPlayerOptions {
  langPair: string
  panel: PanelIndex
  config(): UserConfig
  isServerSpeaking: Readonly<Ref<boolean>>
}

/** What has waited longer is old news by the time that the player comes. */
const FRESH_FOR_MS = 15_000

interface Unspoken {
  readonly saidAt: number
  speak(real: TtsSound): void
}

/**
 * The limit itself is too old: 14,999 ms still counts as fresh, 15,000 ms does not.
 */
const isFresh = ({ saidAt }: Unspoken): boolean => Date.now() - saidAt < FRESH_FOR_MS

const nothing = (): void => {}

export function createWaitingPlayer({ langPair, panel, config, isServerSpeaking }: WaitingPlayerOptions) {
  const ttsOptions = reactive<TtsOptions>({
    ...config().panels[panel].tts,
    langPair,
    autoPlay: false,
    speed: TTS_DEFAULT_SPEED,
    bufferSize: TTS_BUFFER_SIZE,
  })
  // Holds only what was set through `setTtsOptions`, so the defaults copied above are not forced
  // on the real player.
  const changes: Partial<TtsOptions> = {}
  const unspoken = shallowReactive<Unspoken[]>([])
  // The service's speech is kept even when the panel's own switch is off.
  const isWanted = computed(() => ttsOptions.enabled || isServerSpeaking.value)

  const clear = (): void => void unspoken.splice(0)

  function keep(speak: Unspoken['speak']): void {
    if (!isWanted.value) return
    unspoken.push({ saidAt: Date.now(), speak })
    // Entries stand in order of age, so the index of the first fresh one is the number of stale
    // ones before it. With ages of 20, 16, 3 and 0 seconds it is 2, and the first two go. The
    // entry just pushed is fresh, so one is found.
    unspoken.splice(0, unspoken.findIndex(isFresh))
  }

  function setTtsOptions(options: Partial<TtsOptions>, { persist = true } = {}): void {
    // Has to come before the assignment, which overwrites the old pair that the new one is
    // compared with. Text kept for another language, or for a player now switched off, is dropped.
    if (options.enabled === false || isSpeechLanguageChange(ttsOptions.langPair, options.langPair)) clear()
    Object.assign(ttsOptions, options)
    Object.assign(changes, options)
    if (persist) savePanelTts(config(), panel, options)
  }

  const player: TtsSound = {
    ttsOptions,
    isPlaying: ref(false),
    isAudible: computed(() => isWanted.value && ttsOptions.volume > 0),
    playbackHealth: ref({
      state: 'idle',
      audioContextState: 'unavailable',
      trackReadyState: 'none',
      trackMuted: false,
    }),
    lastPlayStatus: ref(null),
    lastPlayTime: ref(null),
    ttsQueue: ref([]),
    currentPlayingText: ref(null),
    currentPlayingTransType: ref(null),
    currentPlayingSentenceKeys: ref([]),
    readPlaybackPosition: () => null,
    isBroadcasting: computed(() => unspoken.length > 0),
    hasPendingPlaySession: () => false,
    isPlaybackInterruptible: ref(false),
    ttsBacklogCount: ref(0),
    ttsBehindLatest: ref(false),
    getTtsState: computed(() => ({
      ...ttsOptions,
      isPlaying: false,
      lastPlayStatus: null,
      lastPlayTime: null,
      queueLength: 0,
    })),
    handleTtsAudioData: (...given) => keep((real) => real.handleTtsAudioData(...given)),
    pauseTtsAudio: clear,
    preparePlayback: async () => false,
    recoverPlayback: async () => false,
    resumeTtsPlayback: nothing,
    clearTtsQueue: clear,
    dispose: async () => clear(),
    pauseTtsFetchQueue: nothing,
    resumeTtsFetchQueue: nothing,
    jumpToLatest: nothing,
    setTtsOptions,
    toggleTtsEnabled() {
      setTtsOptions({ enabled: !ttsOptions.enabled })
      return ttsOptions.enabled
    },
    checkLanguageSupport: nothing,
    addSentenceToQueue: (...given) => keep((real) => real.addSentenceToQueue(...given)),
    resetPlaybackGate: nothing,
  }

  function handOver(real: TtsSound): void {
    // The pair is passed separately because it can be written straight into `ttsOptions`, as
    // `createSpeechPlayers` does, and would then be missing from `changes`. Settings go first so
    // that the speech meets them, and are not saved again.
    real.setTtsOptions({ ...changes, langPair: ttsOptions.langPair }, { persist: false })
    // Age is checked once more, since time has passed since the last entry was added. Emptying the
    // list also ends `isBroadcasting` here, and a second call would have nothing to repeat.
    for (const { speak } of unspoken.splice(0).filter(isFresh)) speak(real)
  }

  return { player, isWanted, handOver }
}
