/** Turns the result messages of a running task into streaming text and sentence records. */
import { toValue, type MaybeRefOrGetter } from 'vue'
import { isRecord } from '@shared/util/record'
import { realtimeObservation } from '@/core/diagnostics'
import { langMatches, normalizeLangCode } from '../catalogue/languageCodes'
import {
  normalizeRealtimeSegmentIndexForMode,
  shouldPreserveRealtimeSegmentIndex,
} from '../speakers/sentenceRefs'
import { mergePunctuationOnlyFinal } from './finalText'
import { createLateFinalReport, type LateFinalLanguageRevision } from './lateFinalReport'
import {
  createModeLanguages,
  dropSpokenTargets,
  findTargetForLang,
  isSpokenLanguage,
  type ModeLanguageState,
  targetOfPair,
} from './modeLanguages'
import type { MissedSpeech, SentenceRecord, SentenceSide } from './records'
import { parseResultSegment, parseTranscriptMessage, type ResultSegment } from './resultMessages'
import {
  findSentenceByKey,
  getSentenceRevisionIndex,
  markSentenceChanged,
  sentenceSegmentationSignature,
} from './revision'
import { buildSentenceKey, sentenceKeysFromRefs } from './sentenceKeys'
import { appendToStream, clearStaleTails, type TextMap } from './streamingText'

/** What the results need of a speech player. */
export interface TranscriptSpeechPlayer {
  /**
   * Called on each player for every readable recognition result, with or without a sentence id.
   */
  resetPlaybackGate(): void
  addSentenceToQueue(
    text: string,
    transType: string,
    sentenceKey: string,
    options?: { matchTargetOnly?: boolean },
  ): void
  /**
   * Gets the message as it came, except in speech share, where it's a copy with the main pair and
   * `sentenceKeys` added.
   */
  handleTtsAudioData(langPair: string, message: Record<string, unknown>): void
}

/**
 * Options that can be a ref or a getter are read again at each message, so a change of mode or
 * language takes effect without new handlers.
 */
export interface TranscriptHandlersOptions extends ModeLanguageState {
  readonly textMap: MaybeRefOrGetter<TextMap>
  readonly sentenceList: MaybeRefOrGetter<SentenceRecord[]>
  readonly channelInfoList: MaybeRefOrGetter<readonly { readonly langPair: string }[]>
  /**
   * The order counts. Modes with one voice use the first player, while two-way audio gives each
   * player the pair at the same index of `channelInfoList`.
   */
  readonly ttsSoundList: readonly TranscriptSpeechPlayer[]
  readonly taskStatus: MaybeRefOrGetter<string>
  readonly localTranslationMode: MaybeRefOrGetter<string>
  /** The language spoken aloud in local multi-target translation; empty for none. */
  readonly normalizedLocalMultiTargetBroadcastTargetLang: MaybeRefOrGetter<string>
  /**
   * While this is true, the next final translation that isn't refused calls
   * `triggerDrainingReconnect`.
   */
  readonly isSoftDrainPending: MaybeRefOrGetter<boolean>
  triggerDrainingReconnect(): void
  upsertSpeaker(speakerId: string): void
  syncRemainingTime(seconds: number): void
  syncElapsedTimeFromRealtimePayload(result: Pick<ResultSegment, 'startMs' | 'endMs' | 'beginTime'>): void
  reportLateFinalLanguageRevision?(revision: LateFinalLanguageRevision): void
  readonly captionLatencyProbe?: { markReceived(): void }
  /** What was lost since this was asked last. */
  takeMissedSpeech?(): MissedSpeech | undefined
}

/** A change of language between neighbours is looked for near the end only. */
const LANGUAGE_SWITCH_REACH = 10

/**
 * The handlers share `textMap` for streaming text and `sentenceList` for records.
 * `handleTranscript` feeds the stream alone. `handleAsr` feeds it and creates or updates a record;
 * `handleTranslation` feeds it and fills the record in, but never creates one. Records are changed
 * in place, so each change has to be followed by `markSentenceChanged`, or readers of the list
 * don't learn of it.
 */
export function createTranscriptHandlers(options: TranscriptHandlersOptions) {
  const languages = createModeLanguages(options)
  const watchLateFinal = createLateFinalReport(options.reportLateFinalLanguageRevision, () =>
    toValue(options.transcriptSegmentationMode),
  )
  const isSpeechShare = (): boolean => toValue(options.speechShareModeEnabled)
  const isMultiTarget = (): boolean => toValue(options.isLocalMultiTargetMode)
  // Decides two things that belong together: whether segments keep their own records, and whether
  // a record holds a translation for each language in `targets` or a single `target`.
  const keepsAllTargets = (): boolean =>
    shouldPreserveRealtimeSegmentIndex({ localMultiTarget: isMultiTarget(), speechShare: isSpeechShare() })

  // Recognition and translation must both build their keys with this, or a translation wouldn't
  // find its sentence. In two-way mode segment 1 becomes 0.
  const segmentOf = (result: ResultSegment): number =>
    normalizeRealtimeSegmentIndexForMode(result.segmentIndex, keepsAllTargets())

  function syncRemainingTime(seconds: number | undefined): void {
    // Compares with undefined so that 0 seconds is passed on as well.
    if (seconds !== undefined) options.syncRemainingTime(seconds)
  }

  function handleTranscript(data: unknown): void {
    const message = parseTranscriptMessage(data)
    if (!message) return
    const { transType, transcription, translation } = message
    const textMap = toValue(options.textMap)
    // Comes before the check for a transcription, since a message may bring the time alone.
    syncRemainingTime(message.remainingTime)
    if (!transcription) return
    options.syncElapsedTimeFromRealtimePayload(transcription)
    // Tails are cleared before the new text is added, so that speech in one pair ends what was
    // unfinished in the others.
    clearStaleTails(textMap, transType, transcription.beginTime)
    appendToStream(textMap, transType, 'source', transcription)
    if (translation) appendToStream(textMap, transType, 'target', translation)
  }

  function handleAsr(data: unknown): void {
    // Noted before parsing, so an unreadable message also counts as received.
    realtimeObservation.progress('received')
    options.captionLatencyProbe?.markReceived()
    const result = parseResultSegment(data)
    if (!result) return
    const transType = languages.pairOfRecognition(result)
    for (const player of options.ttsSoundList) player.resetPlaybackGate()
    syncRemainingTime(result.remainingTime)
    options.syncElapsedTimeFromRealtimePayload(result)
    const textMap = toValue(options.textMap)
    // `??` keeps a `beginTime` of 0 and falls back to the start only when there is none.
    clearStaleTails(textMap, transType, result.beginTime ?? result.startMs)
    appendToStream(textMap, transType, 'source', result)
    // Without an id no key can be built, so such a result ends up in the stream alone.
    if (result.sentenceId === undefined) return

    if (result.speaker) options.upsertSpeaker(result.speaker)
    const list = toValue(options.sentenceList)
    const key = buildSentenceKey(result.sentenceId, segmentOf(result))
    const known = findSentenceByKey(list, key)
    // Has to run before the record is changed below, because that happens in place and the earlier
    // state would be lost. The function it may return is called once the change is complete.
    const reportLateFinal = known && watchLateFinal(list, known)
    // A result without a pair leaves the known one as it is.
    if (known && transType && known.transType !== transType) correctPair(known, transType, result.lang)
    const record = known ?? appendRecord(list, key, result, transType)
    applyRecognition(record, result)
    markSentenceChanged(list, key)
    reportLateFinal?.()
  }

  function appendRecord(
    list: SentenceRecord[],
    key: string,
    result: ResultSegment,
    transType: string,
  ): SentenceRecord {
    // `takeMissedSpeech` tells what was lost since it was last asked, so it's called once for each
    // new record and not for updates. When it has nothing, the value of the preceding record
    // carries over.
    const record: SentenceRecord = {
      key,
      sentenceId: result.sentenceId,
      segmentIndex: segmentOf(result),
      transType,
      startTime: 0,
      endTime: 0,
      source: null,
      target: null,
      missed: options.takeMissedSpeech?.() ?? list.at(-1)?.missed,
    }
    // Records stand in order of arrival; neither ids nor times are sorted.
    list.push(record)
    return record
  }

  function correctPair(record: SentenceRecord, transType: string, language: string): void {
    console.debug('[TransRecord] language corrected', record.transType, transType)
    // A sentence that came without a pair only finds its place.
    if (record.transType) {
      // Judged while the record still has its old pair, so this must stay above the assignment to
      // `transType`.
      record.forceSegmentByLang = languages.isCorrectionSwitch(record, language, transType)
    }
    record.transType = transType
  }

  function applyRecognition(record: SentenceRecord, result: ResultSegment): void {
    // A result without a speaker keeps the one known from earlier.
    if (result.speaker) record.speaker = result.speaker
    const speaker = record.speaker || record.source?.speaker
    // The latest result sets the times: one without a start puts it back to 0, even if an earlier
    // result had it.
    record.startTime = result.startMs ?? 0
    record.endTime = result.endMs ?? 0
    // The text replaces the previous one, except that a final result of mere punctuation is joined
    // to it: '你好' and then '。' make '你好。'.
    record.source = {
      text: mergePunctuationOnlyFinal(record.source?.text, result.text, result.sentenceEnd),
      lang: result.lang,
      sentenceEnd: result.sentenceEnd,
      startTime: record.startTime,
      endTime: record.endTime,
      ...(speaker && { speaker }),
    }
    // Comes after the new source, whose language decides what to drop. If a sentence first taken
    // for German turns out to be English, its 'en' translation goes.
    if (isMultiTarget()) dropSpokenTargets(record)
  }

  function handleTranslation(data: unknown): void {
    const result = parseResultSegment(data)
    const pair = result && languages.pairOfTranslation(result)
    // Without a pair the translation isn't streamed either, for example when its language isn't
    // among the audience's.
    if (!result || !pair) return
    options.syncElapsedTimeFromRealtimePayload(result)
    // Streams before the record is looked up, so a translation without a record still appears in
    // the running text.
    appendToStream(toValue(options.textMap), pair.transType, 'target', result)
    // A result without an id skips the records and can still start the reconnect below. One with
    // an id can do so only if it found its place.
    if (result.sentenceId !== undefined && !translateRecord(result, result.sentenceId, pair)) return
    if (result.sentenceEnd && toValue(options.isSoftDrainPending)) options.triggerDrainingReconnect()
  }

  /** False when the translation has no place in the transcript. */
  function translateRecord(
    result: ResultSegment,
    sentenceId: number,
    { transType, target }: { transType: string; target: string },
  ): boolean {
    const list = toValue(options.sentenceList)
    const key = buildSentenceKey(sentenceId, segmentOf(result))
    const record = findSentenceByKey(list, key)
    if (!record) {
      console.warn('[TransRecord] translation received but no source found', key)
      return false
    }
    // Taken before any change, so that `changed` can compare and tell readers whether the
    // segmentation is affected or just the content.
    const signature = sentenceSegmentationSignature(record)
    const changed = (): void =>
      markSentenceChanged(list, key, sentenceSegmentationSignature(record) !== signature)
    // The target half of the pair comes first; the language that the result reports is the
    // fallback. Where targets are kept by language, a translation with neither has no key and is
    // refused.
    const language = target || normalizeLangCode(result.lang)
    if (keepsAllTargets() && !language) return false
    // A translation into the spoken language is useless here, and an earlier one may have been
    // stored before the language was known. Both `targets` and the shown `target` are cleared of
    // it, the latter only if it's in that language.
    if (isMultiTarget() && isSpokenLanguage(record, language)) {
      delete record.targets?.[language]
      if (record.target && langMatches(record.target.lang, language)) record.target = null
      changed()
      return false
    }

    const speaker = result.speaker || record.speaker || record.source?.speaker
    if (speaker) {
      record.speaker = speaker
      options.upsertSpeaker(speaker)
    }
    // Looks under the same language where several are kept. Otherwise punctuation of one
    // translation could be joined to the text of another.
    const previous = keepsAllTargets() ? findTargetForLang(record, language) : record.target
    const side: SentenceSide = {
      text: mergePunctuationOnlyFinal(previous?.text, result.text, result.sentenceEnd),
      lang: result.lang,
      sentenceEnd: result.sentenceEnd,
      startTime: record.startTime,
      endTime: record.endTime,
      ...(speaker && { speaker }),
    }
    if (keepsAllTargets()) applyTarget(record, language, side)
    else applyPairTarget(record, transType, side)
    // Neither punctuation that follows a final translation nor its repetition adds anything to say.
    const spokenBefore =
      previous?.sentenceEnd === true && (side.text !== result.text || side.text === previous.text)
    // With '你好' final before, a '。' makes the joined text differ from the result, and a second
    // '你好' equals the previous text: both stay silent. '您好' meets neither condition and is spoken.
    if (side.sentenceEnd && side.text && !spokenBefore) speak(side.text, transType, language, key)
    markLanguageSwitch(list, record)
    // Comes last, so that the comparison of signatures also sees the pair and the switch mark set
    // above.
    changed()
    return true
  }

  function applyTarget(record: SentenceRecord, language: string, side: SentenceSide): void {
    const named = { ...side, lang: language || side.lang }
    record.targets = { ...record.targets, [language]: named }
    // The shown target is the same object as the entry in `targets`. The other languages are
    // stored without touching what is shown.
    if (languages.isDisplayTarget(record, language)) record.target = named
  }

  function applyPairTarget(record: SentenceRecord, transType: string, side: SentenceSide): void {
    if (transType && transType !== record.transType) {
      // The language is passed as empty because a translation result doesn't report the spoken
      // one. It's taken from the pair instead: 'zh-en' makes the source 'zh'.
      correctPair(record, transType, '')
      if (record.source) record.source = { ...record.source, lang: transType.split('-', 1)[0]! }
    }
    record.target = side
  }

  /** In speech share the service speaks and sends its audio. */
  function speak(text: string, transType: string, target: string, key: string): void {
    const players = options.ttsSoundList
    if (isSpeechShare()) return
    if (isMultiTarget()) {
      // Several translations of a sentence arrive, and one language is read aloud. An empty
      // broadcast language stands for none.
      if (!langMatches(target, toValue(options.normalizedLocalMultiTargetBroadcastTargetLang))) return
      players[0]?.addSentenceToQueue(text, transType, key, { matchTargetOnly: true })
    } else if (toValue(options.localTranslationMode) === 'one_way') {
      players[0]?.addSentenceToQueue(text, transType, key, { matchTargetOnly: true })
    } else {
      for (const player of players) player.addSentenceToQueue(text, transType, key)
    }
  }

  function markLanguageSwitch(list: readonly SentenceRecord[], record: SentenceRecord): void {
    // A key that isn't in the index counts as position 0, which has no neighbour before it, so
    // nothing is marked.
    const position = getSentenceRevisionIndex(list).positions.get(record.key) ?? 0
    const before = list[position - 1]
    // In a list of 30 records, positions 20 to 29 are looked at and position 19 is passed over.
    if (!before || position < list.length - LANGUAGE_SWITCH_REACH) return
    // The mark is set here but not taken back when a later result finds no switch.
    if (languages.isNeighbourSwitch(before, record)) record.isAfterLangSwitch = true
  }

  function handleTtsAudioData(data: unknown): void {
    // Audio that arrives while the task isn't running is dropped.
    if (toValue(options.taskStatus) !== 'running' || !isRecord(data)) return
    const transType = typeof data.transType === 'string' ? data.transType : ''
    const target = targetOfPair(transType)
    const [first] = options.ttsSoundList
    if (isSpeechShare()) {
      if (!langMatches(target, toValue(options.normalizedSpeechShareMainTargetLang))) return
      const pair = toValue(options.speechShareMainLangPair)
      const sentenceKeys = sentenceKeysFromRefs(data.sentenceRefs, data.sentenceRef)
      // The message is copied rather than changed. The player gets the main pair in both places,
      // so 'auto-en' becomes 'de-en', along with the keys of the sentences that the audio covers.
      first?.handleTtsAudioData(pair, { ...data, transType: pair, sentenceKeys })
    } else if (isMultiTarget()) {
      if (!langMatches(target, toValue(options.normalizedLocalMultiTargetBroadcastTargetLang))) return
      first?.handleTtsAudioData(transType, data)
    } else {
      const channels = toValue(options.channelInfoList)
      for (const [index, player] of options.ttsSoundList.entries()) {
        // Each player gets the same message with the pair of its own channel, or an empty pair if
        // there's no channel at its index.
        player.handleTtsAudioData(channels[index]?.langPair ?? '', data)
      }
    }
  }

  /** Points every record at the new main target of a presentation. */
  function projectSpeechShareDisplayTarget(): void {
    if (!isSpeechShare()) return
    const list = toValue(options.sentenceList)
    const main = toValue(options.normalizedSpeechShareMainTargetLang)
    for (const record of list) {
      // Uses the translations already stored in `targets`. A record without one in the new
      // language is left with no text to show until one arrives.
      record.target = findTargetForLang(record, main)
      markSentenceChanged(list, record.key, false)
    }
  }

  return {
    handleTranscript,
    handleAsr,
    handleTranslation,
    handleTtsAudioData,
    projectSpeechShareDisplayTarget,
  }
}
