/*
 * Runs the speech settings against a task fixture whose HTTP answers and socket service are fakes.
 * Each test starts with both voice catalogues loaded, then changes answers or drives the store and
 * looks at what the catalogue holds, what the service received or what the first player's options
 * became. Time is faked, so work in the background moves on only when the fixture is run for a few
 * milliseconds.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createTaskFixture, type TaskFixture } from '@/realtime/task/testing/taskFixture'
import { useUserConfigStore } from '@/core/deviceSettings'
import { request } from '@/core/http'
import { loadLocale, setLocale } from '@/locales'
import { getDefaultVoiceId, refreshProductTtsCatalog } from '@/realtime/speech'
import { ensureSpeechLoaded } from '../load'
import { fakeCatalog, serveVoices } from '../player/testing/fakeVoices'
import {
  refreshSpeechShareTtsCatalog,
  speechShareTtsCatalog,
  speechShareTtsCatalogStatus,
} from './speechShareCatalog'
import { getSpeechShareTtsVoices, isSpeechShareTargetPlayable } from './speechShareVoices'

let fixture: TaskFixture

/**
 * Both catalogues come from the same path, so the answer is swapped between the two refreshes.
 * Forcing them makes each one ask even if a ready catalogue is left from an earlier test.
 */
async function serveCatalogues(): Promise<void> {
  fixture.http['/tts/catalog'] = () => fakeCatalog('product')
  await refreshProductTtsCatalog(true)
  fixture.http['/tts/catalog'] = () => fakeCatalog('speechShare')
  await refreshSpeechShareTtsCatalog(true)
  await fixture.run(10)
}

beforeEach(async () => {
  await loadLocale('en-US')
  await ensureSpeechLoaded()
  vi.useFakeTimers()
  fixture = await createTaskFixture()
  await fixture.run(10)
  await serveCatalogues()
  fixture.servePresentations()
})
// The fixture is disposed of while the fake timers are still in place.
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Collects only what the action itself caused: the count is taken beforehand, and the messages
 * that arrived earlier are cut off.
 */
async function sentBy(act: () => unknown): Promise<unknown[]> {
  const { received } = fixture.service.last
  const before = received.length
  act()
  await fixture.run(10)
  return received.slice(before).map(({ data }) => data)
}

describe('the catalogue of audience voices', () => {
  it('is asked for once by two callers, and outlives an answer that it cannot read', async () => {
    fixture.calls.length = 0
    fixture.http['/tts/catalog'] = () => ({ ...fakeCatalog('speechShare'), schemaVersion: 1, targets: {} })
    // Both calls are forced, so a ready catalogue can't explain the single request: the second
    // caller gets the promise of the first.
    await Promise.all([refreshSpeechShareTtsCatalog(true), refreshSpeechShareTtsCatalog(true)])
    expect(fixture.callsTo('/tts/catalog')).toHaveLength(1)
    expect(getSpeechShareTtsVoices('zh-CN').map(({ key }) => key)).toEqual(['ann', 'bob', 'slow'])
    // 'constructor' exists on every plain object by inheritance, so it would pass for a language
    // if the lookup didn't insist on own keys.
    expect(['ja', 'de', 'constructor'].map((lang) => isSpeechShareTargetPlayable(lang))).toEqual([
      true,
      false,
      false,
    ])
  })

  it('is dropped with its stored copy while the service builds a new one', async () => {
    fixture.http['/tts/catalog'] = () =>
      Promise.reject(Object.assign(new Error('later'), { businessCode: 2020 }))
    expect(await refreshSpeechShareTtsCatalog(true)).toBeNull()
    expect(speechShareTtsCatalogStatus.value).toBe('notReady')
    expect(Object.keys(localStorage).filter((key) => key.includes(':speechShare:'))).toEqual([])
  })
})

it('goes on speaking until the voices can be had in a new interface language', async () => {
  onTestFinished(() => setLocale('en-US'))
  serveVoices(() => {})
  // With requests failing and the locale changed, the region is still the same, so the earlier
  // catalogue stands in for the German one.
  const failing = vi.spyOn(request, 'request').mockRejectedValue(new Error('offline'))
  setLocale('de-DE')
  await fixture.run(10)
  expect(isSpeechShareTargetPlayable('ja')).toBe(true)
  failing.mockRestore()
  // No force is needed: a catalogue that stands in has the status 'unavailable', so a plain
  // refresh asks again.
  void refreshProductTtsCatalog()
  void refreshSpeechShareTtsCatalog()
  await fixture.run(10)
  expect([speechShareTtsCatalog.value?.locale, getDefaultVoiceId('ja')]).toEqual(['de-DE', 'ann-id'])
})

it('tells the service a presentation’s voices, and whether it is to speak', async () => {
  const { store } = fixture
  store.setSpeechShareModeEnabled(true)
  await fixture.start()
  // The subscription comes first, then one message for each of the three pairs, which use the
  // default voice as none has been chosen.
  expect(await sentBy(() => store.setServerTtsOwnerActive(true))).toMatchObject([
    { enabled: true, transTypes: [store.speechShareMainLangPair] },
    ...['en', 'zh', 'ja'].map(() => ({ enabled: true, voiceId: 'bob-id', voiceKind: 'preset' })),
  ])
  // An unknown key would fall back to the default voice, so it is refused and nothing is sent.
  expect(await sentBy(() => store.setSpeechShareTargetVoice('ja', 'nobody'))).toEqual([])
  // A change of voice sends the whole set again; ja is the last pair, hence the last message.
  expect((await sentBy(() => store.setSpeechShareTargetVoice('ja', 'slow'))).at(-1)).toMatchObject({
    voiceId: 'slow-id',
    platform: 'qwen_audio',
    voiceSelectionSource: 'manual',
  })
  expect(await sentBy(() => store.setSpeechShareServerTtsEnabled(false))).toEqual([
    { enabled: false, transTypes: [] },
  ])
  // Four messages are one subscription and three voices, all switched off.
  expect(await sentBy(() => store.setServerTtsOwnerActive(false))).toMatchObject(
    Array.from({ length: 4 }, () => ({ enabled: false })),
  )
})

it('lends the first player to a multilingual task, and gives it back as it was', async () => {
  const { store } = fixture
  const player = store.getTtsSound(0)
  player.setTtsOptions({ volume: 0.3, playbackDelay: 2, voice: 'slow-id' })
  // Copies are needed here, as later changes to the live objects would otherwise show up in the
  // expected values too.
  const before = { ...player.ttsOptions }
  const saved = { ...useUserConfigStore().config.panels[0].tts }

  store.setLocalTranslationMode('multi_target')
  store.setLocalMultiTargetBroadcastTargetLang('ja')
  await fixture.run(10)
  player.checkLanguageSupport()
  // The volume is the shared one for audiences, not the panel's 0.3, and the voice is the default
  // for ja rather than the panel's 'slow-id'.
  expect(player.ttsOptions).toMatchObject({ enabled: true, volume: 0.7, voice: 'bob-id', platform: 'fish' })
  expect(player.ttsOptions.langPair).toMatch(/-ja$/)

  store.setLocalTranslationMode('pair')
  await fixture.run(10)
  expect(player.ttsOptions).toEqual(before)
  expect(useUserConfigStore().config.panels[0].tts).toEqual(saved)
})
