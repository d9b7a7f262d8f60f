/**
 * What a viewer has heard so far, in every language of the share, so that a change of language loses
 * nothing. Each language has a list of its own; a message touches one record in each, and copies nothing.
 */
import { computed, reactive, type Ref, shallowRef } from 'vue'
import { parseLangPair } from '@/realtime/catalogue'
import {
  appendToStream,
  findSentenceByKey,
  finishSentences,
  markSentenceChanged,
  type MissedSpeech,
  type ResultSegment,
  type SentenceRecord,
  type TextMap,
} from '@/realtime/results'
import { buildRealtimeSentenceRefKey, type SentenceRef } from '@/realtime/speakers'
import { viewerPairOf } from '../session/language'

/** One of the service's sentences, whatever the language. */
export interface HeardSentence extends SentenceRef {
  readonly refKey: string
  startTime: number
  /** As recognised; empty for none. */
  rawSpeaker: string
  /** As shown. */
  speaker: string
  readonly missed: MissedSpeech | undefined
}

export interface ViewerTranscriptOptions {
  availableTargetLangs: Readonly<Ref<readonly string[]>>
  selectedTargetLang: Ref<string>
  speakerOf(sentence: HeardSentence): string
}

const createContent = () => ({
  lists: new Map<string, SentenceRecord[]>(),
  sentences: new Map<string, HeardSentence>(),
  textMap: reactive(new Map()) as TextMap,
})

function setSpeaker(record: SentenceRecord, speaker: string): void {
  record.speaker = speaker
  if (record.source) record.source.speaker = speaker
  if (record.target) record.target.speaker = speaker
}

export function createViewerTranscript(options: ViewerTranscriptOptions) {
  const { availableTargetLangs, selectedTargetLang, speakerOf } = options
  const content = shallowRef(createContent())
  let missed: MissedSpeech | undefined
  /** Until the next sentence, which tells of it. */
  let untold: MissedSpeech | undefined

  function listOf(pair: string): SentenceRecord[] {
    const { lists } = content.value
    if (!lists.has(pair)) lists.set(pair, [])
    return lists.get(pair)!
  }

  /** Recognition has the last word on who spoke and when; a translation only fills in. */
  function note(segment: ResultSegment, isRecognition: boolean): HeardSentence | undefined {
    const { sentenceId, segmentIndex, startMs = 0 } = segment
    if (sentenceId === undefined) return undefined
    const refKey = buildRealtimeSentenceRefKey(sentenceId, segmentIndex)
    const { sentences } = content.value
    if (!sentences.has(refKey)) {
      missed = untold ?? missed
      untold = undefined
      sentences.set(refKey, {
        refKey,
        sentenceId,
        segmentIndex,
        startTime: startMs,
        rawSpeaker: '',
        speaker: '',
        missed,
      })
    }
    const sentence = sentences.get(refKey)!
    if (isRecognition) sentence.startTime = startMs
    if (segment.speaker && (isRecognition || !sentence.rawSpeaker)) sentence.rawSpeaker = segment.speaker
    applySpeaker(sentence)
    return sentence
  }

  function applySpeaker(sentence: HeardSentence): void {
    const speaker = speakerOf(sentence)
    if (speaker === sentence.speaker) return
    sentence.speaker = speaker
    for (const [pair, list] of content.value.lists) {
      const record = findSentenceByKey(list, `${pair}_${sentence.refKey}`)
      if (!record) continue
      setSpeaker(record, speaker)
      markSentenceChanged(list, record.key)
    }
  }

  function recordOf(pair: string, sentence: HeardSentence, segment: ResultSegment) {
    const { refKey, sentenceId, segmentIndex, speaker, missed: missedBefore } = sentence
    const { startMs: startTime = 0, endMs: endTime = 0 } = segment
    const [list, key] = [listOf(pair), `${pair}_${refKey}`]
    const known = findSentenceByKey(list, key)
    if (known) return { list, record: known, isNew: false }
    const record: SentenceRecord = {
      key,
      transType: pair,
      sentenceId,
      segmentIndex,
      startTime,
      endTime,
      speaker,
      source: null,
      target: null,
      missed: missedBefore,
    }
    list.push(record)
    return { list, record, isNew: true }
  }

  /** New speech ends the unfinished text of the languages that it doesn't reach. */
  function clearTailsBeside(pairs: readonly string[]): void {
    for (const [pair, { source, target }] of content.value.textMap) {
      if (!pairs.includes(pair)) source.temp = target.temp = ''
    }
  }

  /** A share that has named no languages is read in the first one that comes. */
  function targetOf({ transType }: ResultSegment): string {
    const target = parseLangPair(transType)?.[1] ?? ''
    selectedTargetLang.value ||= target
    return target
  }

  function applyViewerAsr(segment: ResultSegment): void {
    const targets = availableTargetLangs.value.length > 0 ? availableTargetLangs.value : [targetOf(segment)]
    const pairs = targets.filter(Boolean).map(viewerPairOf)
    if (pairs.length === 0) return
    if (segment.beginTime ?? segment.startMs) clearTailsBeside(pairs)
    const sentence = note(segment, true)
    const { text, lang, sentenceEnd, startMs: startTime = 0, endMs: endTime = 0 } = segment
    for (const pair of pairs) {
      appendToStream(content.value.textMap, pair, 'source', segment)
      if (!sentence) continue
      const { list, record } = recordOf(pair, sentence, segment)
      record.startTime = startTime
      record.endTime = endTime
      record.source = { text, lang, sentenceEnd, startTime, endTime, speaker: sentence.speaker }
      markSentenceChanged(list, record.key)
    }
  }

  function applyViewerTranslation(segment: ResultSegment): void {
    const lang = targetOf(segment)
    if (!lang) return
    const pair = viewerPairOf(lang)
    appendToStream(content.value.textMap, pair, 'target', segment)
    const sentence = note(segment, false)
    if (!sentence) return
    const { list, record, isNew } = recordOf(pair, sentence, segment)
    const { startTime, endTime, speaker } = record
    record.target = {
      text: segment.text,
      lang,
      sentenceEnd: segment.sentenceEnd,
      startTime,
      endTime,
      speaker,
    }
    markSentenceChanged(list, record.key, isNew)
  }

  return {
    /** Of the selected language. Readers follow the list's revision log. */
    sentenceList: computed<readonly SentenceRecord[]>(() => listOf(viewerPairOf(selectedTargetLang.value))),
    textMap: computed(() => content.value.textMap),
    sentences: (): HeardSentence[] => [...content.value.sentences.values()],
    applyViewerAsr,
    applyViewerTranslation,
    keepUnfinished: (): void => content.value.lists.forEach((list) => finishSentences(list)),
    /** In place: a new list would take the reader back to the newest text. */
    reapplySpeakers: (): void => content.value.sentences.forEach(applySpeaker),
    /** Speech goes on after one. Who has read nothing yet comes late at most. */
    noteGap(disconnectedMs: number): void {
      if (content.value.sentences.size === 0) return
      untold = { disconnectedMs: Math.max(disconnectedMs, untold?.disconnectedMs ?? 0) }
    },
    reset(): void {
      content.value = createContent()
      missed = untold = undefined
    },
  }
}

export type ViewerTranscript = ReturnType<typeof createViewerTranscript>
