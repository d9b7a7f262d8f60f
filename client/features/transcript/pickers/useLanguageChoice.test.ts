/*
 * Runs the picker's choice against a real task store, with HTTP requests mocked and the committed
 * choice played by a ref. Each test opens the picker through begin, makes choices as a user would,
 * and then looks at what confirm returns and what reached the task. A two-way choice comes back as
 * an object, while the other modes write to the task and return true. Refusals show as false and
 * as calls of the toast spy, whose count runs on through a test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { toast } from '@/kit/toast'
import { request } from '@/core/http'
import { getRealtimeCatalog, refreshRealtimeCatalog } from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'
import { type LanguageChoice, useLanguageChoice } from './useLanguageChoice'

let scope: ReturnType<typeof effectScope>
let task: ReturnType<typeof useTransRecordStore>
let choice: LanguageChoice
let warning: MockInstance
/**
 * Read through the getter given to useLanguageChoice, so changing it stands for a newly committed
 * pair and sets off the reset watcher.
 */
const shownPair = ref('')

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(request, 'get').mockRejectedValue(new Error('offline'))
  vi.spyOn(console, 'warn').mockReturnValue()
  setActivePinia(createPinia())
  task = useTransRecordStore()
  shownPair.value = 'en-zh'
  // Owns the watchers and computed values made outside a component; stopping it afterwards keeps
  // one test's watchers from reacting in the next.
  scope = effectScope()
  choice = scope.run(() =>
    useLanguageChoice(() => ({ pair: shownPair.value, model: '1.1', translationMode: 'native' })),
  )!
  choice.begin()
  warning = vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
})
afterEach(() => {
  Object.assign(task, { taskStatus: 'idle', currentTaskId: null })
  scope.stop()
  vi.restoreAllMocks()
})

test('two ways: the same language on both sides never stands', () => {
  // English is already the source, so the sides swap: en-zh becomes zh-en. Choosing English as
  // source next empties the target, and the first valid one takes its place.
  choice.chooseTarget('en')
  expect([choice.pair.source, choice.pair.target]).toEqual(['zh', 'en'])
  choice.chooseSource('en')
  expect(choice.pair.source).toBe('en')
  expect(choice.pair.target).not.toBe('en')
  choice.chooseTarget('fr')
  // Comes after the last change of languages, because changing the pair clears the mark for a
  // model picked by the user.
  choice.chooseModel('1.1B2')
  expect(choice.confirm()).toEqual({
    pair: 'en-fr',
    model: '1.1B2',
    translationMode: 'native',
    isUserModel: true,
  })
  // Confirming a two-way choice only hands it back; the task still has its former pair.
  expect(task.channelInfoList[0]!.langPair).not.toBe('en-fr')
})

test('one way: the spoken language can be left open, and the task takes the choice', () => {
  choice.changeMode('one_way')
  choice.chooseSource('auto')
  expect(choice.targets.value.length).toBeGreaterThan(10)
  expect(choice.oneWayModels.value.map(({ id }) => id)).not.toContain('1.0')
  choice.chooseTarget('ja')
  expect(choice.confirm()).toBe(true)
  expect([task.localTranslationMode, task.channelInfoList[0]!.langPair]).toEqual(['one_way', 'auto-ja'])
})

test('languages that come with a mode are the ones that are confirmed', async () => {
  choice.changeMode('one_way')
  shownPair.value = 'auto-zh'
  // The watcher on the committed pair runs in Vue's next flush, so before this the copies still
  // hold the old languages.
  await nextTick()
  expect([choice.pair.source, choice.confirm()]).toEqual(['auto', true])
  expect(task.channelInfoList[0]!.langPair).toBe('auto-zh')
})

test('multilingual: three languages at least, and never more than the model takes', () => {
  choice.changeMode('multi_target')
  const [first, ...others] = [...choice.multi.languages]
  choice.toggleLanguage(first!)
  expect(choice.multi.languages).toEqual(others)
  expect(choice.confirm()).toBe(false)
  expect(warning).toHaveBeenCalledOnce()

  // Two languages are left from the three at the start. Eight of these nine bring the list to ten
  // and the last is refused, which makes the second warning.
  for (const language of ['de', 'fr', 'it', 'es', 'ko', 'ru', 'pt', 'nl', 'pl'])
    choice.toggleLanguage(language)
  expect(choice.multi.languages).toHaveLength(10)
  expect(warning).toHaveBeenCalledTimes(2)
  expect(choice.confirm()).toBe(true)
  expect(task.normalizedSpeechShareAudienceTargetLangs).toEqual(choice.multi.languages)
})

test('nothing changes while a task runs', () => {
  Object.assign(task, { currentTaskId: 1, taskStatus: 'running' })
  choice.changeMode('one_way')
  expect([choice.confirm(), task.localTranslationMode]).toEqual([false, 'pair'])
  // One warning comes from the mode change and one from confirm.
  expect(warning).toHaveBeenCalledTimes(2)
})

test('multilingual: languages that no model serves together can be taken back', async () => {
  // The extra language is offered as a target only, never as a source, to show that such a
  // language can't be picked or kept.
  const model = (publicModelCode: string, sourceLangs: string[]) => ({
    publicModelCode,
    sourceLangs,
    targetLangs: [...sourceLangs, 'ur'],
    maxTargetLangs: 10,
    allowAutoSource: true,
  })
  const speechShare = {
    enabled: true,
    models: [model('1.1', ['sw', 'zh', 'en', 'ja']), model('1.1B2', ['zh', 'en', 'ja', 'vi'])],
  }
  const { modes, ...catalogue } = getRealtimeCatalog()
  // Replaces the rejection set up in beforeEach, so the refresh below loads this catalogue before
  // begin reads it.
  vi.mocked(request.get).mockResolvedValue({ ...catalogue, modes: { ...modes, speechShare } })
  await refreshRealtimeCatalog()
  task.setLocalTranslationMode('multi_target')
  task.speechShareTargetLangs = ['en', 'zh', 'ja', 'ur']
  choice.begin()

  expect(choice.multiLanguages.value).toEqual(['en', 'zh', 'ja', 'sw', 'vi'])
  // Each of the two is a source of just one model. With both chosen no model is left, and taking
  // one back brings a model again without choosing it by hand.
  for (const language of ['sw', 'vi']) choice.toggleLanguage(language)
  expect([choice.multi.model, choice.confirm()]).toEqual(['', false])
  choice.toggleLanguage('vi')
  expect([choice.multi.model, choice.confirm()]).toEqual(['1.1', true])
  expect(choice.multi.languages.toSorted()).toEqual(['en', 'ja', 'sw', 'zh'])
})
