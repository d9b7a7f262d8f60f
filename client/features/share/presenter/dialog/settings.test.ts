/*
 * Checks the pure language rules by a table, and then the draft built on them, with a catalogue
 * whose arrival the test decides.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { getSpeechShareModels, SPEECH_SHARE_LANGUAGE_CODES } from '@/realtime/catalogue'
import { later, openStores } from '../../testing/stores'
import { chooseSource, selectedTargets, switchRole, toggleTarget } from './settingsRules'
import { useSettingsDraft } from './useSettingsDraft'

/**
 * Pending until give is called, and resolved from then on, so later refreshes finish at once.
 */
const catalogue = later<void>()
vi.mock('@/realtime/catalogue', async (original) => ({
  ...(await original<object>()),
  refreshRealtimeCatalog: () => catalogue.promise,
}))

/**
 * The main target is cut from the first two characters, so the list has to begin with a two-letter
 * code.
 */
const settingsWith = (targets: string) => ({
  sourceLang: 'auto',
  mainTargetLang: targets.slice(0, 2),
  targetLangs: targets.split(' '),
  modelCode: '1.1B2',
})
/**
 * Enough targets to reach the model's limit, so one more is refused.
 */
const TEN = SPEECH_SHARE_LANGUAGE_CODES.slice(0, 10).join(' ')

it.each([
  [toggleTarget, 'en zh', 'de', 'en zh de'],
  [toggleTarget, 'en zh ja', 'en', 'zh ja'],
  [toggleTarget, 'en', 'en', 'speechShare.targetRequired'],
  [toggleTarget, TEN, 'pt', 'speechShare.targetLanguageLimitExceeded'],
  [switchRole, 'en zh ja', 'ja', 'ja en zh'],
  [switchRole, 'en zh ja', 'en', 'zh en ja'],
  [switchRole, 'en', 'en', 'speechShare.targetRequired'],
  [chooseSource, 'en ja', 'en', 'ja'],
  [chooseSource, 'en', 'en', 'zh'],
])('%o of the targets "%s" with %s', (change, targets, code, expected) => {
  // A string is a warning; settings are compared by their targets, main one first.
  const result = change(settingsWith(targets), code)
  expect(typeof result === 'string' ? result : selectedTargets(result).join(' ')).toBe(expected)
})

it('keeps a picked model when the catalogue arrives, and forgets it unless it is confirmed', async () => {
  openStores()
  const isOpen = ref(true)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const draft = scope.run(() =>
    useSettingsDraft({
      configured: () => settingsWith('en zh'),
      isOpen: () => isOpen.value,
      canEdit: () => true,
    }),
  )!
  // Must differ from the model that the catalogue chooses by itself, or the check after reopening
  // would fail.
  const picked = getSpeechShareModels().at(-1)!.publicModelCode
  async function modelAfterReopening(): Promise<string> {
    // Each step needs its own tick: closed and opened within one, the watcher would see no change.
    for (const open of [false, true]) {
      isOpen.value = open
      await nextTick()
    }
    // The draft has attached its own handler to this promise before, so that one has run when the
    // wait ends.
    await catalogue.promise
    return draft.settings.value.modelCode
  }

  draft.pickModel(picked)
  catalogue.give()
  await catalogue.promise
  expect(draft.settings.value.modelCode).toBe(picked)
  expect(await modelAfterReopening()).not.toBe(picked)
  draft.pickModel(picked)
  draft.confirm()
  expect(await modelAfterReopening()).toBe(picked)
})
