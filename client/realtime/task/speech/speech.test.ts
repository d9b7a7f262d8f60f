import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTaskWorld, type TaskWorld } from '../testing/taskWorld'
import { resolveBroadcastTarget } from './broadcastTarget'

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

describe('the main language of a presentation', () => {
  let world: TaskWorld
  const answer = (data: object): void => world.service.last.says('speech_share_main_target_response', data)

  beforeEach(async () => {
    vi.useFakeTimers()
    world = await createTaskWorld()
    world.http['/realtime/resolve'] = () => ({
      resolvedPublicModelCode: '1.1',
      wsEndpoint: '/api/ws/asr',
      wsUrl: 'ws://localhost:8080/api/ws/asr',
      ownerApiBaseUrl: 'http://localhost:8080',
      translationMode: 'native',
    })
    world.store.setSpeechShareModeEnabled(true)
    await world.start()
    expect(world.store.normalizedSpeechShareAudienceTargetLangs).toEqual(['en', 'zh', 'ja'])
  })
  afterEach(async () => {
    await world.dispose()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('changes with the service, for this task only', async () => {
    expect(world.store.requestSpeechShareMainTargetLang('ko')).toBe(false)
    expect(world.store.requestSpeechShareMainTargetLang('ja')).toBe(true)
    expect(world.store.requestSpeechShareMainTargetLang('zh')).toBe(false)
    await world.run(10)
    expect(world.service.last.received.at(-1)).toEqual({
      action: 'speech_share_main_target',
      data: { targetLang: 'ja' },
    })
    answer({ success: true, mainTargetLang: 'ja', targetLangs: ['ja', 'en', 'zh'] })
    await world.run(10)
    expect(world.store.normalizedSpeechShareMainTargetLang).toBe('ja')
    expect(world.store.speechShareMainTargetUpdating).toBe(false)

    const stopping = world.store.stopTransTask()
    await world.run()
    await stopping
    expect(world.store.normalizedSpeechShareMainTargetLang).toBe('en')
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
    world.store.requestSpeechShareMainTargetLang('ja')
    reply()
    await world.run(8100)
    expect(world.said().at(-1)).toBe(words)
    expect(world.store.normalizedSpeechShareMainTargetLang).toBe('en')
    expect(world.store.requestSpeechShareMainTargetLang('ja')).toBe(true)
  })
})
