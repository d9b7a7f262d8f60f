/** Which translations of a panel are being spoken, and how far the voice has come in them. */
import { computed, onScopeDispose, reactive, type Ref, shallowRef, watch } from 'vue'
import { freezeWhileBackground, isUiForeground } from '@/core/platform'
import { langMatches } from '@/realtime/catalogue'
import {
  alignTextToSentences,
  findTargetForLang,
  getSentenceRevisionIndex,
  getTtsPanelIndexesForMode,
  isSentencePlaying,
  needsCoarsePlaybackHighlight,
  type SentenceRecord,
  type SpokenRange,
} from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { oncePerFrame } from '../panel/oncePerFrame'
import type { PanelProps } from '../panel/panelProps'
import type { TranscriptSource } from '../panel/transcriptSource'
import { type ChineseScript, convertChineseScript } from '../text/chineseScript'
import { createPlaybackProgressPoller, type ReadPlaybackPosition } from './playbackProgress'

/** A sentence that is being spoken: all of it, or the range that the clip covers. */
export interface Reading {
  /**
   * Set together with sharedProgress when a clip spans sentences: the range is this sentence's
   * part, while the progress is that of the whole clip. A reading with readPlaybackPosition alone
   * covers the full sentence.
   */
  readonly range?: SpokenRange
  readonly sharedProgress?: Readonly<Ref<number | null>>
  readonly readPlaybackPosition?: ReadPlaybackPosition
}

export interface SpokenReadingOptions {
  props: PanelProps
  transcript: TranscriptSource
  isPresenter: Readonly<Ref<boolean>>
  panelPair: Readonly<Ref<string>>
  script: Readonly<Ref<ChineseScript>>
}

/** The service cuts its clips where it likes, so their words are looked for in the sentences. */
function useSharedReading({ props, transcript, isPresenter, script }: SpokenReadingOptions) {
  const task = useTransRecordStore()
  const playing = computed(() => {
    // Only the presenter's first panel follows the task's sound. The reactive wrapper unwraps its
    // refs, so it reads like the viewer's controller.
    const presenters = isPresenter.value && props.index === 0 ? reactive(task.getTtsSound(0)) : null
    const player = props.viewerReadonly ? props.viewerTtsPlaybackController : presenters
    return player?.isPlaying ? player : null
  })

  const progress = shallowRef<number | null>(null)
  // Keeps trying while the position or duration is missing, because playing can be true before
  // either is known.
  const poller = createPlaybackProgressPoller(
    () => playing.value?.readPlaybackPosition() ?? null,
    (now) => (progress.value = now),
    { retryMissing: true },
  )
  // Stops the polling in the background as well as in silence; the stop also sets progress to
  // null.
  watch(
    () => playing.value !== null && isUiForeground.value,
    (isFollowed) => (isFollowed ? poller.start() : poller.stop()),
    { immediate: true },
  )
  // Without this a pending frame or retry timer would outlive the panel.
  onScopeDispose(poller.stop)

  const newest = freezeWhileBackground(() => {
    const { currentPlayingText: text, currentPlayingTransType: pair } = playing.value ?? {}
    const keys = playing.value?.currentPlayingSentenceKeys ?? []
    const language = pair?.split('-')[1]
    if (!text || !language) return null
    const index = getSentenceRevisionIndex(transcript.sentenceList)
    // Read only to make the result depend on the revision, so that it is worked out again when
    // that number changes.
    void index.revision
    // The explicit comparison is needed because the default sort compares as text and would put 10
    // before 9.
    const positions = keys.flatMap((key) => index.positions.get(key) ?? []).toSorted((a, b) => a - b)
    // If even one sentence of the clip isn't in the list, no words are marked at all, and isCoarse
    // is judged with zero ranges.
    if (positions.length < keys.length) return null
    // Clip and sentences go through the same conversion; otherwise the same words in two Chinese
    // scripts wouldn't match.
    const shown = (words?: string) => convertChineseScript(words, language, script.value)
    const sentences = positions
      .map((position) => transcript.sentenceList[position]!)
      .map((one) => ({ key: one.key, text: shown((findTargetForLang(one, language) ?? one.target)?.text) }))
    return { language, ranges: alignTextToSentences(sentences, shown(text), keys) }
  })
  // The alignment is passed on through oncePerFrame, and both results below read this copy rather
  // than newest.
  const spoken = oncePerFrame(() => newest.value)

  return {
    isCoarse: computed(() =>
      needsCoarsePlaybackHighlight(playing.value !== null, progress.value, spoken.value?.ranges.size ?? 0),
    ),
    // Gives nothing for a column in another language or a sentence outside the clip. All ranges
    // share one progress ref, so a single poller serves every sentence.
    readingOf({ key }: SentenceRecord, language: string): Reading | undefined {
      const range = langMatches(language, spoken.value?.language) ? spoken.value?.ranges.get(key) : undefined
      return range && { range, sharedProgress: progress }
    },
  }
}

/**
 * Chooses between two ways of following the voice. Viewers and presenters get word ranges within
 * the service's clips; everyone else gets whole sentences from the task's own players.
 */
export function useSpokenReading(options: SpokenReadingOptions) {
  const { props, isPresenter, panelPair } = options
  const task = useTransRecordStore()
  const shared = useSharedReading(options)

  // There are two sounds: panel index 0 uses the first, any other index the second. Players that
  // are silent drop out here, so ownReadingOf finds nothing when none speaks.
  const speakingPlayers = computed(() => {
    const panel = { mode: task.localTranslationMode, isSingleChannel: task.isSingleChannel }
    return getTtsPanelIndexesForMode({ ...panel, panelIndex: props.index })
      .map((index) => task.getTtsSound(index === 0 ? 0 : 1))
      .filter((player) => player.isPlaying.value)
  })

  // With several target languages in one panel the sentence key isn't enough, so the column's
  // language is passed too; otherwise it is null. A sentence without a pair of its own counts as
  // having the panel's.
  function ownReadingOf(sentence: SentenceRecord, language: string): Reading | undefined {
    const player = speakingPlayers.value.find((one) =>
      isSentencePlaying({
        mode: task.localTranslationMode,
        sentenceKey: sentence.key,
        displayTransType: sentence.transType || panelPair.value,
        displayTargetLang: task.isLocalMultiTargetMode ? language : null,
        activeTargetLang: task.normalizedLocalMultiTargetBroadcastTargetLang,
        playingSentenceKeys: one.currentPlayingSentenceKeys.value,
        playingTransType: one.currentPlayingTransType.value,
      }),
    )
    // No range and no shared progress: the receiver gets the player's reader and has to follow the
    // position itself.
    return player && { readPlaybackPosition: player.readPlaybackPosition }
  }

  return {
    /** The service speaks, and its words can't be shown in the text. */
    isCoarse: shared.isCoarse,
    /** Undefined unless the sentence's translation into this language is being spoken. */
    readingOf: (sentence: SentenceRecord, language: string): Reading | undefined =>
      props.viewerReadonly || isPresenter.value
        ? shared.readingOf(sentence, language)
        : ownReadingOf(sentence, language),
  }
}
