import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { connectPort } from '@/core/port'
import { usePersistentToast } from '@/kit'
import { speechPort } from '../ports'
import { createTaskFixture, type TaskFixture } from '../testing/taskFixture'
import { resolveBroadcastTarget } from './broadcastTarget'
import { createWaitingPlayer } from './waitingPlayer'

describe('the language that is spoken aloud', () => {
  const audience = ['en', 'ja', 'de']
  it.each([
    ['none when none is wanted', '', audience, ''],
    ['the one that is wanted', 'ja', audience, 'ja'],
    ['the main one without a choice', null, audience, 'en'],
    ['the first playable one instead', 'ja', ['de'], 'de'],
    ['none when nothing can be played', 'ja', [], ''],
  ])('is %s', (_name, configured, playable, spoken) => {
    const choice = {
      configured,
      audience,
      mainTarget: 'en',
      normalize: (lang: string) => lang,
      isPlayable: (lang: string) => playable.includes(lang),
    }
    expect(resolveBroadcastTarget(choice)).toBe(spoken)
  })
})

it('says that it can’t speak while the player is still loading, and then begins with what is new', async () => {
  vi.useFakeTimers()
  const { store, run, dispose } = await createTaskFixture()
  onTestFinished(async () => {
    await dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const notices = () => usePersistentToast().toasts.map(({ message }) => message)
  const player = store.getTtsSound(0)
  const say = (text: string) => player.addSentenceToQueue(text, player.ttsOptions.langPair, text)
  player.toggleTtsEnabled()
  for (const minute of [1, 2, 3]) {
    say(`Said in minute ${minute}.`)
    await run(60_000)
  }
  expect(notices()).toEqual(['Voice playback is still loading, so nothing can be read aloud yet.'])
  say('Said just now.')

  const addSentenceToQueue = vi.fn()
  const undo = connectPort(speechPort, {
    createTtsSound(langPair, _isOn, panel, isServerSpeaking) {
      const config = () => useUserConfigStore().config
      return {
        ...createWaitingPlayer({ langPair, panel, config, isServerSpeaking }).player,
        addSentenceToQueue,
      }
    },
  })
  onTestFinished(undo)
  await run(10)
  expect(addSentenceToQueue.mock.calls.map(([text]) => text)).toEqual(['Said just now.'])
  expect(notices()).toEqual([])
})

describe('the main language of a presentation', () => {
  let fixture: TaskFixture
  const answer = (data: object): void => fixture.service.last.says('speech_share_main_target_response', data)

  beforeEach(async () => {
    vi.useFakeTimers()
    fixture = await createTaskFixture()
    fixture.servePresentations()
    fixture.store.setSpeechShareModeEnabled(true)
    await fixture.start()
    expect(fixture.store.normalizedSpeechShareAudienceTargetLangs).toEqual(['en', 'zh', 'ja'])
  })
  afterEach(async () => {
    await fixture.dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('changes with the service, for this task only', async () => {
    expect(fixture.store.requestSpeechShareMainTargetLang('ko')).toBe(false)
    expect(fixture.store.requestSpeechShareMainTargetLang('ja')).toBe(true)
    expect(fixture.store.requestSpeechShareMainTargetLang('zh')).toBe(false)
    await fixture.run(10)
    expect(fixture.service.last.received.at(-1)).toEqual({
      action: 'speech_share_main_target',
      data: { targetLang: 'ja' },
    })
    answer({ success: true, mainTargetLang: 'ja', targetLangs: ['ja', 'en', 'zh'] })
    await fixture.run(10)
    expect(fixture.store.normalizedSpeechShareMainTargetLang).toBe('ja')
    expect(fixture.store.speechShareMainTargetUpdating).toBe(false)

    const stopping = fixture.store.stopTransTask()
    await fixture.run()
    await stopping
    expect(fixture.store.normalizedSpeechShareMainTargetLang).toBe('en')
  })

  it('can be chosen during a pause, and holds from the resume on', async () => {
    await Promise.all([fixture.store.pauseTransTask(), fixture.run(100)])
    expect(fixture.store.requestSpeechShareMainTargetLang('ja')).toBe(true)
    expect(fixture.store.normalizedSpeechShareMainTargetLang).toBe('ja')
    await fixture.resume()
    expect(fixture.service.last.received[0]?.data).toMatchObject({
      speechShareMainTargetLang: 'ja',
      speechShareAudienceTargetLangs: ['ja', 'en', 'zh'],
    })
    await Promise.all([fixture.store.stopTransTask(), fixture.run()])
    expect(fixture.store.normalizedSpeechShareMainTargetLang).toBe('en')
  })

  it.each([
    ['no answer comes', () => undefined, 'Operation failed'],
    ['the service refuses', () => answer({ success: false, message: 'Not now' }), 'Not now'],
    [
      'the answer names no language',
      () => answer({ success: true, mainTargetLang: 'xx', targetLangs: [] }),
      'Operation failed',
    ],
  ])('stays when %s', async (_name, reply, words) => {
    fixture.store.requestSpeechShareMainTargetLang('ja')
    reply()
    await fixture.run(8100)
    expect(fixture.said().at(-1)).toBe(words)
    expect(fixture.store.normalizedSpeechShareMainTargetLang).toBe('en')
    expect(fixture.store.requestSpeechShareMainTargetLang('ja')).toBe(true)
  })
})
