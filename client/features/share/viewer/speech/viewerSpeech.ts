/** The service speaks for an audience; a viewer only chooses whether to listen, how loud, and how much later. */
import { computed, onScopeDispose, reactive, type Ref, shallowReactive, shallowRef, watch } from 'vue'
import type { SpeechShareStatus } from '@shared/service/share'
import { fieldsOf } from '@shared/util/record'
import { useUserConfigStore } from '@/core/deviceSettings'
import { isIosApp, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { isSpeechShareTargetPlayable, loadTtsSound } from '@/features/speech'
import type { ViewerPlaybackController } from '@/features/transcript'
import { playSilenceOnPress } from '@/kit/audioElement'
import { parseLangPair } from '@/realtime/catalogue'
import { buildPrefixedSentenceKeys } from '@/realtime/results'
import { useLateSpeechNotice } from '@/realtime/speech'
import type { TtsSound } from '@/realtime/task'
import { viewerPairOf } from '../session/language'
import { createIosViewerTtsPlayer } from './iosPlayer'
import { createViewerPlayer } from './viewerPlayer'

/**
 * The caller owns these refs and they are only read here. Every later change to them is picked up
 * by the watchers below, so nothing has to be called when the language or the share's status
 * changes.
 */
export interface ViewerSpeechOptions {
  language: Readonly<Ref<string>>
  isWatching: Readonly<Ref<boolean>>
  status: Readonly<Ref<SpeechShareStatus | undefined>>
}

/**
 * The values handed over with this already come from the viewer's stored settings, or from a
 * switch that lasts as long as this object.
 */
const UNSAVED = { persist: false }

const hasIosPlayer = (): boolean => isNativeFeatureSupported(NATIVE_FEATURE.IOS_VIEWER_TTS_NATIVE_PLAYBACK)

/**
 * Inside the iOS app a playable language isn't enough: without the native player the answer is no,
 * which also keeps `isOn` false there.
 */
const isViewerTtsSupported = (lang: string): boolean =>
  isSpeechShareTargetPlayable(lang, true) && (!isIosApp() || hasIosPlayer())

/**
 * `reactive` unwraps the refs among these fields, so whoever holds the controller reads plain
 * values that stay live. It is bound to one sound, so a new one has to be built when the player is
 * replaced.
 */
const toViewerPlaybackController = (sound: TtsSound): ViewerPlaybackController =>
  reactive({
    isPlaying: sound.isPlaying,
    isAudible: sound.isAudible,
    isPlaybackInterruptible: sound.isPlaybackInterruptible,
    ttsBehindLatest: sound.ttsBehindLatest,
    ttsBacklogCount: sound.ttsBacklogCount,
    currentPlayingText: sound.currentPlayingText,
    currentPlayingTransType: sound.currentPlayingTransType,
    currentPlayingSentenceKeys: sound.currentPlayingSentenceKeys,
    readPlaybackPosition: sound.readPlaybackPosition,
    interrupt: sound.pauseTtsAudio,
    jumpToLatest: sound.jumpToLatest,
  })

export function createViewerSpeech({ language, isWatching, status }: ViewerSpeechOptions) {
  const userConfig = useUserConfigStore()
  userConfig.ensureSpeechShareViewerTtsPlaybackConfig()
  const settings = computed(() => userConfig.config.global.speechShareViewerTtsPlayback)

  /** A language without an entry is on. */
  const switches = shallowReactive(new Map<string, boolean>())
  const isSwitchedOn = (lang: string): boolean => switches.get(lang) ?? true
  const isOn = computed(() => isViewerTtsSupported(language.value) && isSwitchedOn(language.value))

  // Fetched while the viewer still chooses a language, so that the click on "Open" finds it there.
  const createTtsSound = shallowRef<Awaited<ReturnType<typeof loadTtsSound>>>()
  // Until this resolves the pair watched below stays empty, so no player is made. Its arrival
  // triggers that watcher by itself if the viewer is watching already.
  void loadTtsSound().then((create) => (createTtsSound.value = create))
  playSilenceOnPress(() => isOn.value)
  useLateSpeechNotice(computed(() => isWatching.value && isOn.value && !createTtsSound.value))

  // The `!` holds because the player calls this for a non-empty pair, and the pair is empty until
  // `createTtsSound` is set; afterwards it isn't unset.
  const player = createViewerPlayer((pair) => {
    const external = hasIosPlayer() ? createIosViewerTtsPlayer() : undefined
    return createTtsSound.value!(pair, true, 0, undefined, settings, false, external)
  })
  const sound = computed(() => player.current.value?.sound)

  // Outside an active presentation this answers false without touching the player, and so without
  // a notice even if `notify` is set.
  const recoverViewerTtsPlayback = async (notify = false): Promise<boolean> =>
    status.value === 'active' && (await player.recover(notify))

  const SYNC = { flush: 'sync' } as const
  // A language met for the first time inherits the choice made for the one before. With "de"
  // switched off, changing to "fr" stores false for "fr"; a language with an entry of its own
  // keeps it.
  watch(language, (next, left) => switches.has(next) || switches.set(next, isSwitchedOn(left)), SYNC)
  // An empty pair takes the player away, which is how leaving the presentation silences it. No
  // immediate run is needed, since the sound factory can't have loaded yet and the pair starts out
  // empty.
  watch(
    () => (isWatching.value && createTtsSound.value ? viewerPairOf(language.value) : ''),
    player.playFor,
    SYNC,
  )
  // A replaced sound triggers this as well, so a new player gets its options. Being synchronous,
  // it does so as soon as `current` is set, which is before `preparePlayback` is asked for.
  watch(
    [sound, isOn, () => settings.value.volume, () => settings.value.playbackDelay],
    ([one, enabled, volume, playbackDelay]) =>
      one?.setTtsOptions({ enabled, volume, playbackDelay }, UNSAVED),
    SYNC,
  )
  watch(
    status,
    (now, before) => {
      if (now === 'suspended') sound.value?.clearTtsQueue()
      // Leaving suspension needn't mean going on: if the share has ended instead, the status check
      // in the recovery answers false.
      if (before === 'suspended') void recoverViewerTtsPlayback()
    },
    SYNC,
  )
  // Besides disposing of the player, this call outdates a `playFor` that still waits for the
  // former one to close, so none is created after the scope has ended.
  onScopeDispose(() => void player.playFor(''))

  // Only the target decides whether audio belongs here. A message for "en-de" is compared by "de"
  // and then relabelled with the pair of the player, so the source language it names makes no
  // difference.
  function applyViewerTtsAudio(data: unknown): void {
    const message = fieldsOf(data)
    const target = typeof message.transType === 'string' && parseLangPair(message.transType)?.[1]
    const playing = player.current.value
    if (status.value !== 'active' || !isOn.value || !target || playing?.pair !== viewerPairOf(target)) return
    const sentenceKeys = buildPrefixedSentenceKeys(playing.pair, message.sentenceRefs, message.sentenceRef)
    playing.sound.handleTtsAudioData(playing.pair, { ...message, transType: playing.pair, sentenceKeys })
  }

  return {
    isOn,
    applyViewerTtsAudio,
    /** The delay counts from the last word that was heard. */
    noteRecognisedSpeech: (): void => sound.value?.resetPlaybackGate(),
    controls: {
      selectedTargetTtsEnabled: computed(() => !language.value || isOn.value),
      selectedTargetPlaybackController: computed(() =>
        sound.value ? toViewerPlaybackController(sound.value) : null,
      ),
      viewerTtsVolume: computed(() => settings.value.volume),
      viewerTtsPlaybackDelay: computed(() => settings.value.playbackDelay),
      recoverViewerTtsPlayback,
      // The choice is stored only for a language that can be played. Switching off also pauses
      // what is being said at the moment, instead of leaving that to the `enabled` option alone.
      setSelectedTargetTtsEnabled(enabled: boolean): void {
        if (isViewerTtsSupported(language.value)) switches.set(language.value, enabled)
        if (!enabled) sound.value?.pauseTtsAudio()
      },
      // The value is kept within 0 to 1, so 1.4 becomes 1. Writing it to the settings is enough,
      // as the options watcher passes it on to the player.
      setViewerTtsVolume(volume: number): void {
        settings.value.volume = Math.min(1, Math.max(0, volume))
      },
      // Negative delays become 0; there is no upper limit here.
      setViewerTtsPlaybackDelay(seconds: number): void {
        settings.value.playbackDelay = Math.max(0, seconds)
      },
    },
  }
}

export type ViewerSpeech = ReturnType<typeof createViewerSpeech>
