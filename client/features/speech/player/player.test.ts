/*
 * Drives one player with a faked clock, a service and a loudspeaker that move at the test's word,
 * and compares what was asked for with what was heard. Text from say waits in asked until answer
 * or fail settles it; a clip from push is ready at once, as the service's own would be. Time
 * passes through run, so limits can be checked to the millisecond. The fixture also loads the
 * voice catalogue, which is why the test of the voice choice creates it too.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { request } from '@/core/http'
import { usePersistentToast } from '@/kit'
import { loadLocale, t } from '@/locales'
import { healthOf } from '../output/health'
import { mergeShortSentences } from '../synthesis/mergeSentences'
import { resolvePanelVoice } from '../synthesis/voiceResolution'
import { createPlayerFixture } from './testing/playerFixture'

/**
 * Nineteen characters or more, so no two are merged and requests can be counted as sentences.
 */
const sentences = (count: number): string[] =>
  Array.from({ length: count }, (_, at) => `This is sentence ${at}.`)

beforeAll(() => loadLocale('en-US'))

describe('playing', () => {
  it('waits for a second of quiet before the next clip, and lets the playing one go on', async () => {
    const fixture = await createPlayerFixture()
    fixture.push('first')
    fixture.push('second')
    // The last reset falls at 1500 ms and the loop ends at 2000, so the gate opens at 2500: 499 ms
    // more is too early, one more is enough.
    for (let result = 0; result < 4; result += 1) {
      fixture.player.resetPlaybackGate()
      await fixture.run(500)
    }
    expect(fixture.player.isPlaying.value).toBe(true)
    fixture.speaker.finish()
    await fixture.run(499)
    expect(fixture.heard()).toEqual(['first'])
    await fixture.run(1)
    expect(fixture.heard()).toEqual(['first', 'second'])
  })

  it('hurries with a backlog, says when it is far behind, and jumps to the newest', async () => {
    const { player, speaker, push, run, heard } = await createPlayerFixture()
    player.resetPlaybackGate()
    sentences(17).forEach(push)
    expect(player.ttsBehindLatest.value).toBe(false)
    await run(1000)
    expect(player.ttsBehindLatest.value).toBe(true)
    for (let clip = 0; clip < 13; clip += 1) speaker.finish()
    // The rate follows what waits behind the clip: the ninth of 17 has eight after it and gets
    // 1.5, the fourteenth has three and gets 1.
    expect(speaker.heard.slice(8).map(({ rate }) => rate)).toEqual([1.5, 1.4, 1.3, 1.2, 1.1, 1])
    player.jumpToLatest()
    // Sentence 13 was playing and is cut off; 14 and 15 are dropped.
    expect(heard().slice(13)).toEqual(['This is sentence 13.', 'This is sentence 16.'])
  })

  it.each([
    ['synthesis is paused', 'pause'],
    ['the clone is lost', 'voice'],
  ])('goes on with the service’s own clips after %s', async (_name, how) => {
    const { player, speaker, push, isServerSpeaking, heard, asked } = await createPlayerFixture()
    isServerSpeaking.value = true
    push('playing')
    push('waiting')
    if (how === 'pause') player.pauseTtsFetchQueue()
    else player.setTtsOptions({ voiceCloneEnabled: true })
    player.resumeTtsFetchQueue()
    push('later')
    speaker.finish()
    // The clip that was playing is lost, but the waiting one stays audio. As text it would have to
    // be synthesised, and would show up in asked.
    expect(heard()).toEqual(['playing', 'waiting', 'later'])
    expect(asked).toEqual([])
  })

  it('finishes the sentence when the voice that speaks it is chosen again', async () => {
    const { player, speaker, say, answer, asked, heard } = await createPlayerFixture()
    await say(...sentences(2))
    await answer()
    // The pickers name a voice by its key.
    player.setTtsOptions({ voice: 'ann', voiceSelectionSource: 'manual' })
    await answer()
    await say('And one more after that.')
    // Ann speaks already, so nothing is stopped, and the one open request is the third sentence's.
    // A requeue would have stopped the clip.
    expect([speaker.stopped, asked.map(({ voiceId }) => voiceId)]).toEqual([[], ['ann-id']])
    speaker.finish()
    expect(heard()).toEqual(sentences(2))
  })

  it.each([
    ['the end is never reported', null, true, 30],
    ['the sound stands still', { source: 'clip', currentTime: 0.5, duration: 1 }, true, 10],
    ['the phone has dropped it', null, false, 2],
  ])('gives a clip up when %s, and says so', async (_name, position, isKept, seconds) => {
    const { speaker, push, run, heard, said } = await createPlayerFixture()
    Object.assign(speaker, { readPlaybackPosition: () => position, hasPlayback: () => isKept })
    push('first')
    push('second')
    await run(seconds * 1000)
    // The second clip meets the same loudspeaker and may be given up as well, hence the look at
    // the first entries alone.
    expect(heard().slice(0, 2)).toEqual(['first', 'second'])
    expect(said()[0]).toBe(t('tts.playbackTemporarilyUnavailable'))
  })

  it('lets a clip take its time as long as it moves', async () => {
    const { speaker, push, run, heard } = await createPlayerFixture()
    // Date.now() follows the faked clock, so the position grows during the run, far beyond the 30
    // seconds that suffice above.
    const readPlaybackPosition = () => ({ source: 'clip', currentTime: Date.now(), duration: 300 })
    Object.assign(speaker, { readPlaybackPosition })
    push('first')
    push('second')
    await run(120_000)
    expect(heard()).toEqual(['first'])
  })

  it('says that a clip is paused only when it stays so', async () => {
    const { player, push, run } = await createPlayerFixture()
    const notices = usePersistentToast().toasts
    const setHealth = (state: 'playing' | 'suspended') =>
      Object.assign(player.playbackHealth, { value: healthOf(state) })
    push('first')
    setHealth('suspended')
    // Less than the 500 ms that the notice waits, and going on clears its timer. The second pause
    // reaches 500 exactly.
    await run(400)
    setHealth('playing')
    await run(1000)
    expect(notices).toEqual([])
    setHealth('suspended')
    await run(500)
    expect(notices).toHaveLength(1)
  })

  it('keeps its queue for a new source, clears it for a new target, and is inert once disposed', async () => {
    const { player, say, config, heard } = await createPlayerFixture()
    await say(...sentences(2))
    // The target is still en, so both sentences stay queued; 1.7 is saved as the upper limit, 1.
    player.setTtsOptions({ langPair: 'ja-en', volume: 1.7 })
    expect([player.ttsBacklogCount.value, config.panels[0].tts.volume]).toEqual([2, 1])
    player.setTtsOptions({ langPair: 'zh-ja' })
    await player.dispose()
    await say('Too late for this one.')
    player.toggleTtsEnabled()
    expect([player.ttsBacklogCount.value, heard(), config.panels[0].tts.enabled]).toEqual([0, [], true])
  })
})

it('holds no address, clip or timer after 1,000 sentences', async () => {
  const { player, speaker, say, answer, addresses, heard, run } = await createPlayerFixture()
  for (const sentence of sentences(1000)) {
    await say(sentence)
    await answer()
    speaker.finish()
  }
  await run(1000)
  expect(heard()).toEqual(sentences(1000))
  expect([addresses.size, player.ttsQueue.value.length, vi.getTimerCount()]).toEqual([0, 0, 0])
})

describe('synthesis', () => {
  // The two voices have different providers in the fake catalogue. Nothing is answered, so the
  // count stands still.
  it.each([
    ['bob-id', 5],
    ['slow-id', 1],
  ])('with %s asks for %i sentences at once', async (voice, count) => {
    const { player, say, asked } = await createPlayerFixture()
    player.setTtsOptions({ voice })
    await say(...sentences(9))
    expect(asked.map(({ text }) => text)).toEqual(sentences(count))
  })

  // Japanese joins without a space and stops at six characters, as four were too few. In English 4
  // + 1 + 8 = 13 still takes in the next sentence, while 15 is enough alone. The last row would
  // come to 4 + 1 + 176 = 181 and stays apart.
  it.each([
    ['zh-ja', ['はい', 'いえ', 'さて', 'また'], 'はいいえさて'],
    ['zh-en', ['Yes.', 'Go on...', 'Seventeen letters', 'No'], 'Yes. Go on... Seventeen letters'],
    ['zh-en', ['Exactly fifteen', 'No'], 'Exactly fifteen'],
    ['zh-en', ['Yes.', 'x'.repeat(176)], 'Yes.'],
  ])('merges in %s %j', (transType, texts, merged) => {
    const waiting = texts.map((text) => ({ id: text, text, transType, timestamp: 0, sentenceKeys: [text] }))
    const { sentence, count } = mergeShortSentences(waiting)
    expect([sentence.text, sentence.sentenceKeys]).toEqual([merged, texts.slice(0, count)])
  })

  // With nothing saved, ann is expected, the first voice key, though defaultVoiceKey is bob. A
  // saved key without a source counts as legacy, and BOB finds bob. A request goes before it,
  // unless marked as a runtime fallback. The fifth row's voice counts as no choice, so ann is a
  // default there, not a fallback.
  it.each([
    [undefined, undefined, 'ann-id', 'default'],
    [{ voice: 'BOB' }, undefined, 'bob-id', 'legacy'],
    [{ voice: 'bob' }, { voice: 'slow' }, 'slow-id', 'manual'],
    [{ voice: 'gone' }, undefined, 'ann-id', 'runtime_fallback'],
    [{ voice: 'male-qn-jingying' }, undefined, 'ann-id', 'default'],
    [
      { voice: 'bob' },
      { voice: 'ann', voiceSelectionSource: 'runtime_fallback' as const },
      'bob-id',
      'legacy',
    ],
  ])('resolves saved %j and requested %j', async (saved, requested, voice, voiceSelectionSource) => {
    await createPlayerFixture()
    expect(resolvePanelVoice('en', saved, requested)).toMatchObject({ voice, voiceSelectionSource })
  })

  it('speaks with the voices at hand while newer ones take their time', async () => {
    const { say, asked, run } = await createPlayerFixture()
    const answer = request.request
    request.request = async (call) => {
      // The sentence must be asked for within two seconds, before a catalogue call begun with it
      // could return at three.
      if (call.url === '/tts/catalog') await sleep(3000)
      return answer(call)
    }
    await run(60_000)
    await say(...sentences(1))
    await run(2000)
    expect(asked).toMatchObject([{ text: sentences(1)[0], voiceId: 'ann-id' }])
    await run(1000)
  })

  it('speaks with a stand-in for a voice that is gone, and keeps the saved choice', async () => {
    const { player, say, asked, config } = await createPlayerFixture()
    player.setTtsOptions({ voice: 'gone' })
    await say(...sentences(1))
    expect(asked).toMatchObject([{ voiceId: 'ann-id', voiceSelectionSource: 'runtime_fallback' }])
    expect(config.panels[0].tts.voice).toBe('gone')
  })

  it('gives a refused clone up everywhere, and goes on with the preset voice', async () => {
    const { config, say, asked, fail, said } = await createPlayerFixture()
    Object.assign(config.global.voiceClone, { provider: 'qwen_audio', hasClone: true })
    for (const panel of [0, 1] as const) config.panels[panel].tts.voiceCloneEnabled = true
    await say(...sentences(2))
    // Just one request is out, as with the slow voice of the same provider; the second sentence
    // follows after the refusal.
    expect(asked).toMatchObject([{ voiceKind: 'clone', voiceId: 'bob-id', speed: 1, platform: 'qwen_audio' }])
    await fail(0, new Error('400: Invalid voice specified'))
    // The refused sentence isn't tried again: the next one goes out in a preset voice, at 1.1
    // instead of the clone's 1.
    expect(asked).toMatchObject([{ text: sentences(2)[1], voiceKind: 'preset', speed: 1.1 }])
    expect([config.global.voiceClone.hasClone, config.panels[1].tts.voiceCloneEnabled]).toEqual([
      false,
      false,
    ])
    expect(said()).toEqual([t('voiceClone.playbackFailedFallbackToast')])
  })

  it('speaks with the clone where there is no other voice', async () => {
    const { player, config, say, asked } = await createPlayerFixture('zh-fr')
    Object.assign(config.global.voiceClone, { provider: 'qwen_audio', hasClone: true })
    player.setTtsOptions({ enabled: true, voiceCloneEnabled: true }, { persist: false })
    await say(...sentences(1))
    // French has no preset voice in the fake catalogue, so the word clone stands where the test
    // above had a preset's id.
    expect(asked).toMatchObject([{ voiceKind: 'clone', voiceId: 'clone' }])
  })

  it('tells of failures and of a backup voice once an incident', async () => {
    const { player, say, fail, answer, said } = await createPlayerFixture()
    await say(...sentences(6))
    await fail()
    await fail()
    expect(player.isAudible.value).toBe(false)
    const backup = { fallbackApplied: true, fallbackReason: 'region_outage', requestedProvider: 'fish' }
    // Six less two failures leaves four to answer. The second backup belongs to the first
    // incident; the plain answer ends it, so the last one is told again.
    for (const result of [backup, backup, { fallbackApplied: false }, backup]) await answer(0, result)
    const told = t('tts.providerFallbackApplied')
    expect(said()).toEqual([t('tts.playbackTemporarilyUnavailable'), told, told])
    expect(player.isAudible.value).toBe(true)
  })

  it.each([
    ['speaks it', false, 1],
    ['drops it when the task has ended meanwhile', true, 0],
  ])('comes back on for a sentence once there is a voice, and %s', async (_name, ends, count) => {
    const { player, config, run, asked } = await createPlayerFixture('zh-de')
    // German has no voice, so the player is off while the saved switch stays on, which lets it
    // come back.
    expect([player.ttsOptions.enabled, config.panels[0].tts.enabled]).toEqual([false, true])
    player.ttsOptions.langPair = 'zh-en'
    player.addSentenceToQueue('Now there is a voice.', 'zh-en', 'key')
    // No run comes between the sentence and the clearing, so it is still on its way when the task
    // ends.
    if (ends) player.clearTtsQueue()
    await run()
    expect(asked).toHaveLength(count)
  })
})
