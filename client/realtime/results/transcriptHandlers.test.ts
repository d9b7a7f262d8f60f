/*
 * Drives the handlers with hand-made service messages and checks the records, the streaming text
 * and the calls to speech players and callbacks. `setUp` turns one mode name into the set of
 * options for it, and `said` builds a result for recognition or translation. Recognition generally
 * goes first, because a translation finds its record by sentence key and creates none. The state
 * is real and shared between the handlers of one task; players and callbacks are mocks.
 */
import { ref } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createLoneTranscript } from './testing/loneTranscript'
import type { TranscriptSpeechPlayer } from './transcriptHandlers'

type Mode = 'pair' | 'one_way' | 'multi_target' | 'speech_share'

/**
 * `satisfies` checks the shape but keeps the mock types, so that tests can read `.mock.calls`
 * without a cast.
 */
const player = () =>
  ({
    resetPlaybackGate: vi.fn(),
    addSentenceToQueue: vi.fn(),
    handleTtsAudioData: vi.fn(),
  }) satisfies TranscriptSpeechPlayer

/**
 * Speech share is a flag of its own rather than a translation mode, so for it the two mode options
 * stay at 'pair' and the flag has to win. The languages matter to the modes with several targets.
 */
function setUp(mode: Mode, languages: { main?: string; audience?: string[]; broadcast?: string } = {}) {
  const { main = 'en', audience = ['en', 'zh', 'ja'], broadcast = 'en' } = languages
  // Two players show whether a text went to the first one or to both.
  const players = [player(), player()] as const
  const calls = {
    upsertSpeaker: vi.fn(),
    triggerDrainingReconnect: vi.fn(),
    syncRemainingTime: vi.fn(),
    reportLateFinalLanguageRevision: vi.fn(),
  }
  // These two are refs so that a test can change them after the handlers are built.
  const isSoftDrainPending = ref(false)
  const mainTarget = ref(main)
  const transcript = createLoneTranscript({
    ...calls,
    ttsSoundList: players,
    speechShareModeEnabled: mode === 'speech_share',
    isLocalMultiTargetMode: mode === 'multi_target',
    localTranslationMode: mode === 'speech_share' ? 'pair' : mode,
    transcriptSegmentationMode: mode === 'speech_share' ? 'pair' : mode,
    normalizedSpeechShareMainTargetLang: mainTarget,
    normalizedSpeechShareAudienceTargetLangs: audience,
    normalizedLocalMultiTargetBroadcastTargetLang: broadcast,
    // A getter, so that the pair follows `mainTarget`: 'de-en' at first, 'de-zh' once the target
    // is 'zh'.
    speechShareMainLangPair: () => `de-${mainTarget.value}`,
    localMultiTargetMainLangPair: `auto-${main}`,
    isSoftDrainPending,
  })
  // Reads the ref at each call, since `clearTranscript` puts a new array in its place.
  const records = () => transcript.sentenceList.value
  return { ...transcript, ...calls, players, isSoftDrainPending, mainTarget, records }
}

/**
 * A final result by default, timed by its id: sentence 2 runs from 2000 to 2900. `more` is spread
 * last, so it can also replace a field with undefined or with a wrong type.
 */
const said = (sentenceId: number, text: string, more: object = {}) => ({
  transType: 'en-zh',
  sentenceId,
  segmentIndex: 0,
  text,
  lang: 'en',
  sentenceEnd: true,
  startMs: sentenceId * 1000,
  endMs: sentenceId * 1000 + 900,
  ...more,
})

beforeEach(() => {
  // Correcting a pair logs to `debug`, and a translation without a record logs to `warn`. Several
  // tests cause these on purpose.
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('two-way mode', () => {
  it('keeps one record a sentence, whose text each result replaces', () => {
    const task = setUp('pair')
    task.handleAsr(said(1, 'Good mor', { sentenceEnd: false, speaker: ' 2 ' }))
    // Segment 1 lands in the same record because this mode folds segments together, hence the key
    // 'sentence:1:0'. This result names no speaker, so the '2' trimmed from the first one has to
    // survive.
    task.handleAsr(said(1, 'Good morning.', { segmentIndex: 1 }))
    task.handleTranslation(said(1, '早上好。', { lang: 'zh' }))
    // `toEqual` passes over properties that are undefined, such as `missed`, which a new record
    // has here without a value.
    expect(task.records()).toEqual([
      {
        key: 'sentence:1:0',
        sentenceId: 1,
        segmentIndex: 0,
        transType: 'en-zh',
        startTime: 1000,
        endTime: 1900,
        speaker: '2',
        source: {
          text: 'Good morning.',
          lang: 'en',
          sentenceEnd: true,
          startTime: 1000,
          endTime: 1900,
          speaker: '2',
        },
        target: {
          text: '早上好。',
          lang: 'zh',
          sentenceEnd: true,
          startTime: 1000,
          endTime: 1900,
          speaker: '2',
        },
      },
    ])
    expect(task.upsertSpeaker).toHaveBeenCalledWith('2')
  })

  it('corrects the language of a sentence and marks the switch to its neighbour', () => {
    const task = setUp('pair')
    task.handleAsr(said(1, 'Hello.'))
    task.handleAsr(said(2, 'Ni hao', { sentenceEnd: false }))
    // The sentence was recognised as 'en-zh', but its translation says 'zh-en'. The translation
    // wins: the record takes its pair, and the source language becomes the first half of it, 'zh'.
    task.handleTranslation(said(2, 'Hello.', { transType: 'zh-en', lang: 'en' }))
    expect(task.records()[1]).toMatchObject({
      transType: 'zh-en',
      source: { lang: 'zh' },
      forceSegmentByLang: true,
      isAfterLangSwitch: true,
    })
  })

  it('keeps a sentence that comes without its pair, and places it by its translation', () => {
    const task = setUp('pair')
    // Without a pair the record gets an empty `transType`, and the text is still kept.
    task.handleAsr(said(1, 'Hello.', { transType: null }))
    expect(task.records()).toMatchObject([{ transType: '', source: { text: 'Hello.' } }])
    task.handleTranslation(said(1, '你好。', { lang: 'zh' }))
    expect(task.records()).toMatchObject([{ transType: 'en-zh', target: { text: '你好。' } }])
    // Filling in an empty pair isn't a correction, so it mustn't force a new segment.
    expect(task.records()[0]?.forceSegmentByLang).toBeUndefined()
  })

  it.each([undefined, null, 7])('does not blank a sentence for a result whose text is %s', (text) => {
    const task = setUp('pair')
    task.handleAsr(said(1, 'Hello.'))
    task.handleTranslation(said(1, '你好。', { lang: 'zh' }))
    // `text` in the last argument replaces the empty string, so the handlers really get undefined,
    // null or 7.
    task.handleAsr(said(1, '', { text }))
    task.handleTranslation(said(1, '', { lang: 'zh', text }))
    expect(task.records()).toMatchObject([{ source: { text: 'Hello.' }, target: { text: '你好。' } }])
  })

  it('keeps a translation without its sentence out of the records, and streaming text apart from them', () => {
    const task = setUp('pair')
    // The translation goes into the stream before its record is looked up. That is why '早' shows
    // up in `textMap` although sentence 9 doesn't exist.
    task.handleTranslation(said(9, '早'))
    // Without an id there is nothing to build a key from, so the text stays in the stream, as a
    // tail because it isn't final.
    task.handleAsr(said(0, 'Hello', { sentenceId: undefined, sentenceEnd: false }))
    expect(task.records()).toEqual([])
    expect(task.textMap.value.get('en-zh')).toMatchObject({
      source: { temp: 'Hello' },
      target: { text: '早' },
    })
  })

  it('speaks a final translation on both players, but not punctuation that follows it', () => {
    const task = setUp('pair')
    task.handleAsr(said(1, 'Hello.'))
    task.handleTranslation(said(1, '你', { lang: 'zh', sentenceEnd: false }))
    task.handleTranslation(said(1, '你好', { lang: 'zh' }))
    // The full stop is joined to the final '你好', giving '你好。' in the record. The words were queued
    // already, so nothing more is to be said.
    task.handleTranslation(said(1, '。', { lang: 'zh' }))
    for (const { addSentenceToQueue } of task.players) {
      expect(addSentenceToQueue.mock.calls).toEqual([['你好', 'en-zh', 'sentence:1:0']])
    }
    expect(task.records()[0]?.target?.text).toBe('你好。')
  })

  it('speaks a repeated final translation once, and a corrected one again', () => {
    const task = setUp('pair')
    task.handleAsr(said(1, 'Hello.'))
    // The second '你好' equals the previous final text and is skipped. '您好' differs from it and
    // isn't punctuation, so it's queued as a text of its own.
    for (const text of ['你好', '你好', '您好']) task.handleTranslation(said(1, text, { lang: 'zh' }))
    expect(task.players[0]!.addSentenceToQueue.mock.calls.map(([text]) => text)).toEqual(['你好', '您好'])
  })

  it('starts a waiting reconnect at the first final translation that found its place', () => {
    const task = setUp('pair')
    task.isSoftDrainPending.value = true
    task.handleAsr(said(1, 'Hello.'))
    // Neither of these may start the reconnect: the first isn't final, and the second has no
    // record for sentence 8.
    task.handleTranslation(said(1, '你', { sentenceEnd: false }))
    task.handleTranslation(said(8, '好'))
    expect(task.triggerDrainingReconnect).not.toHaveBeenCalled()
    task.handleTranslation(said(1, '你好'))
    expect(task.triggerDrainingReconnect).toHaveBeenCalledOnce()
  })

  it('reports a late change of language once a transcript and three times in all', () => {
    const task = setUp('pair')
    // Each round changes the language of a finished sentence twice, which makes ten changes. One
    // report a transcript would give five, and the overall limit leaves three.
    for (let transcript = 0; transcript < 5; transcript++) {
      task.clearTranscript()
      task.handleAsr(said(1, 'Hello.'))
      // The second sentence makes the change a late one in the report: one sentence already
      // follows the one that changes.
      task.handleAsr(said(2, 'Yes.'))
      for (const lang of ['de', 'fr']) task.handleAsr(said(1, 'Hallo.', { lang }))
    }
    expect(task.reportLateFinalLanguageRevision).toHaveBeenCalledTimes(3)
    expect(task.reportLateFinalLanguageRevision).toHaveBeenLastCalledWith(
      expect.objectContaining({
        sentence_id: 1,
        sentence_count: 2,
        later_sentence_count: 1,
        previous_final: true,
      }),
    )
  })
})

it('speaks one-way translations on the first player only', () => {
  const task = setUp('one_way')
  task.handleAsr(said(1, 'Hello.', { transType: 'auto-zh' }))
  task.handleTranslation(said(1, '你好', { transType: 'auto-zh' }))
  // The text goes with the pair it came in, and `matchTargetOnly` tells the player to go by the
  // target half.
  expect(task.players[0].addSentenceToQueue).toHaveBeenCalledWith('你好', 'auto-zh', 'sentence:1:0', {
    matchTargetOnly: true,
  })
  expect(task.players[1].addSentenceToQueue).not.toHaveBeenCalled()
})

describe('multilingual mode', () => {
  it('shows each speaker opposite to the language that is spoken', () => {
    const task = setUp('multi_target')
    const auto = { transType: 'auto-en' }
    // The main target is 'en'. German speech is shown in it, while English speech needs another
    // language, here 'zh'.
    task.handleAsr(said(1, 'Hallo.', { ...auto, lang: 'de' }))
    task.handleAsr(said(2, 'Hello.', { ...auto, lang: 'en-US' }))
    for (const [target, text] of [
      ['en', 'Hello.'],
      ['zh', '你好。'],
      ['ja', 'こんにちは。'],
    ]) {
      // Both sentences get all three translations. The one into 'en' for sentence 2 is refused
      // before it reaches the record or a player, so a single text is queued.
      for (const id of [1, 2])
        task.handleTranslation(said(id, text!, { transType: `auto-${target}`, lang: target }))
    }
    const [german, english] = task.records()
    expect(german).toMatchObject({ transType: 'de-en', target: { text: 'Hello.' } })
    expect(Object.keys(german!.targets!)).toEqual(['en', 'zh', 'ja'])
    // Nothing is translated into the language that it was said in.
    expect(english).toMatchObject({ transType: 'en-zh', target: { text: '你好。' } })
    expect(Object.keys(english!.targets!)).toEqual(['zh', 'ja'])
    // Only the broadcast language is spoken.
    expect(task.players[0].addSentenceToQueue.mock.calls).toEqual([
      ['Hello.', 'auto-en', 'sentence:1:0', { matchTargetOnly: true }],
    ])
  })

  it.each([
    ['zh-TW', 'zh-en'],
    ['zh_HK', 'zh-en'],
    ['en-US', 'en-zh'],
    ['und', 'auto-en'],
  ])('puts speech in %s into the pair %s', (lang, transType) => {
    // The main target is set to the spoken language for the Chinese and English cases, so the pair
    // must turn to the first other audience language: 'en' for Chinese, 'zh' for English. Region
    // codes with a hyphen or an underscore count as their base language. For 'und' there is no
    // language to compare, and the main pair 'auto-en' stays.
    const task = setUp('multi_target', { main: lang.startsWith('zh') ? 'zh' : 'en' })
    task.handleAsr(said(1, 'Yes.', { transType: 'auto-en', lang }))
    expect(task.records()[0]?.transType).toBe(transType)
  })

  it('forgets a translation when its language turns out to be the spoken one', () => {
    const task = setUp('multi_target')
    task.handleAsr(said(1, 'Hal', { transType: 'auto-en', lang: 'de', sentenceEnd: false }))
    // While the sentence passes for German, this is stored under 'en' and shown as its target.
    task.handleTranslation(said(1, 'Hello', { transType: 'auto-en', lang: 'en' }))
    // Now the sentence is English, so the stored 'en' translation has to go from `targets` and
    // from `target`, and the pair turns to 'en-zh'.
    task.handleAsr(said(1, 'Hello', { transType: 'auto-en', lang: 'en' }))
    expect(task.records()[0]).toMatchObject({ transType: 'en-zh', targets: {}, target: null })
  })
})

describe('presentation', () => {
  it('keeps segments apart, takes the audience’s languages only, and follows a new main target', () => {
    const task = setUp('speech_share')
    task.handleAsr(said(7, 'Guten', { lang: 'de' }))
    // Unlike two-way mode, this one keeps the segment index in the key, so both parts of sentence
    // 7 have their own record.
    task.handleAsr(said(7, 'Tag', { lang: 'de', segmentIndex: 1 }))
    task.handleTranslation(said(7, 'Good', { transType: 'auto-en' }))
    task.handleTranslation(said(7, '好', { transType: 'auto-zh' }))
    // French isn't among the audience's languages. The result is dropped before it's streamed, so
    // `textMap` gets no key for it either.
    task.handleTranslation(said(7, 'Bon', { transType: 'auto-fr' }))
    expect(task.records().map((record) => record.key)).toEqual(['sentence:7:0', 'sentence:7:1'])
    expect(task.records()[0]).toMatchObject({ transType: 'de-en', target: { text: 'Good' } })
    expect(Object.keys(task.records()[0]!.targets!)).toEqual(['en', 'zh'])
    expect([...task.textMap.value.keys()]).toEqual(['de-en', 'de-zh'])
    expect(task.players[0].addSentenceToQueue).not.toHaveBeenCalled()

    // Changing the ref alone leaves the records as they are; the projection has to be called after
    // it. The first segment has a stored 'zh' text to show, the second was never translated.
    task.mainTarget.value = 'zh'
    task.projectSpeechShareDisplayTarget()
    expect(task.records().map((record) => record.target?.text)).toEqual(['好', undefined])
  })

  it('plays the service’s speech of the main target with the sentences that it covers', () => {
    const task = setUp('speech_share')
    // The references cover four cases: a pointer to `sentenceRef` gives 'sentence:2:1', the id '3'
    // without a segment gives 'sentence:3:0', and the negative id and null are left out.
    const audio = {
      audioDataBase64: 'AA==',
      sentenceRef: { sentenceId: 2, segmentIndex: 1 },
      sentenceRefs: [{ $ref: '$.data.sentenceRef' }, { sentenceId: '3' }, { sentenceId: -1 }, null],
    }
    // Audio for 'zh' is ignored because the main target is 'en'. The other message is passed on
    // under the main pair, 'de-en'.
    task.handleTtsAudioData({ ...audio, transType: 'auto-zh' })
    task.handleTtsAudioData({ ...audio, transType: 'auto-en' })
    expect(task.players[0].handleTtsAudioData.mock.calls).toEqual([
      ['de-en', { ...audio, transType: 'de-en', sentenceKeys: ['sentence:2:1', 'sentence:3:0'] }],
    ])
  })
})

it('streams text: final parts add up, tails are replaced, and speech in one pair ends the others’ tails', () => {
  const task = setUp('pair')
  const transcript = (transType: string, text: string, more: object = {}) =>
    task.handleTranscript({ transType, result: { transcriptionResult: { text, ...more } } })
  transcript('en-zh', 'Hello wor', { sentenceEnd: false })
  // `finalIndex` is the last final character, counted from 0: index 4 is the 'o' of 'Hello', so '
  // world' remains a tail that can still change.
  transcript('en-zh', 'Hello world', { sentenceEnd: true, finalIndex: 4 })
  expect(task.textMap.value.get('en-zh')?.source).toMatchObject({ text: 'Hello', temp: ' world' })
  // Speech in the other pair drops the tail ' world' but leaves the final 'Hello'.
  transcript('zh-en', '你好', { sentenceEnd: true, beginTime: 500 })
  expect(task.textMap.value.get('en-zh')?.source).toMatchObject({ text: 'Hello', temp: '' })
  expect(task.records()).toEqual([])

  // A message with nothing but the remaining time still has to be passed on.
  task.handleTranscript({ transType: 'en-zh', remainingTime: 60 })
  expect(task.syncRemainingTime).toHaveBeenCalledWith(60)
})

it('survives whatever a broken service sends, and keeps the sentence that it had', () => {
  const task = setUp('pair')
  task.handleAsr(said(1, 'Hello.', { speaker: '1' }))
  task.handleTranslation(said(1, '你好。', { lang: 'zh' }))
  // Records are changed in place, so without a deep copy the later comparison would hold the list
  // against itself.
  const whole = structuredClone(task.records())

  const broken = [
    null,
    7,
    'text',
    [],
    {},
    { sentenceId: 1, text: 5, transType: 'en-zh' },
    { result: 3 },
    { text: {} },
  ]
  // Each value goes through all four handlers. One of them names the existing sentence 1 with a
  // number as its text, which must not touch the record.
  for (const data of broken) {
    task.handleAsr(data)
    task.handleTranslation(data)
    task.handleTranscript(data)
    task.handleTtsAudioData(data)
  }
  // A fractional id mustn't create a record.
  task.handleAsr(said(3, 'Odd number', { sentenceId: 1.5 }))
  expect(task.records()).toEqual(whole)

  const long = 'a'.repeat(1_000_000)
  // Bad fields are replaced one by one while the text is kept: the negative start and the string
  // end become 0, and the numeric language becomes empty. The overlong speaker is refused, so '1'
  // stays.
  task.handleAsr(said(1, long, { startMs: -5, endMs: '9', lang: 4, speaker: long, transType: 'en-zh' }))
  expect(task.records()[0]).toMatchObject({
    startTime: 0,
    endTime: 0,
    speaker: '1',
    source: { lang: '', text: long },
  })
  // A good result repairs the same record, times included.
  task.handleAsr(said(1, 'Hello.'))
  expect(task.records()[0]).toMatchObject({ startTime: 1000, source: { text: 'Hello.' } })
})
