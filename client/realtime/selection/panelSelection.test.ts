/*
 * Checks what createPanelSelection makes of a user's choices, with the real configuration store
 * and catalogue functions. A test gets its selection from setUp, acts through setters or writes a
 * ref directly, lets the watchers run with settle, then compares what is shown and saved. The
 * table near the end does the same with small Step functions, run one after another. Store, scope
 * and saved configuration are new for each test, but the catalogue snapshot is module state, so
 * tests that change it have to put it back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope, nextTick, ref } from 'vue'
import { catalogPort, useUserConfigStore } from '@/core/deviceSettings'
import { request } from '@/core/http'
import { connectPort } from '@/core/port'
import { buildLegacyFallbackCatalog } from '../catalogue/fallbackCatalog'
import { getDefaultModelForPair, isModelSupportedForPair } from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { createPanelSelection } from './panelSelection'

vi.mock('@/kit/toast', () => ({ toast: {} }))

// The region with three models, one of which doesn't serve every pair in both directions.
vi.hoisted(() => localStorage.setItem('app_region', 'cn'))

let scope: EffectScope

/**
 * The port gets the catalogue functions first, so they are in place when the selection reads its
 * saved choices. The refs are spread into the result and stay live, while saved and pairs are
 * functions because a plain value would freeze what was there at set-up.
 */
function setUp() {
  connectPort(catalogPort, { normalizeModelCode, getDefaultModelForPair, isModelSupportedForPair })
  const userConfig = useUserConfigStore()
  const taskStatus = ref('idle')
  const showWarning = vi.fn()
  const showInfo = vi.fn()
  const open = () => createPanelSelection({ userConfig, taskStatus, showWarning, showInfo })
  const selection = scope.run(open)!
  const pairs = () => selection.channelInfoList.value.map((channel) => channel.langPair)
  return {
    ...selection,
    userConfig,
    saved: () => userConfig.config.modeSelections,
    taskStatus,
    showWarning,
    showInfo,
    pairs,
    // Opens a second selection on the same store while the first lives on. Only what was written
    // to the configuration can reach it, so it stands for a restart.
    reopen: () => scope.run(open)!,
  }
}

/** Watchers answer each other; after this every one of them has had its say. */
const settle = async () => {
  for (let turn = 0; turn < 5; turn++) await nextTick()
}

/**
 * Kept outside the function so that it only grows: a second call lands a minute after the previous
 * one, in whichever test it comes.
 */
let now = Date.now()
async function offerModelsWithout(...gone: string[]): Promise<void> {
  const { models, ...rest } = buildLegacyFallbackCatalog('cn')
  const answer = { ...rest, models: models.filter(({ publicModelCode }) => !gone.includes(publicModelCode)) }
  const get = vi.spyOn(request, 'get').mockResolvedValue(answer)
  // What was fetched before is no longer fresh.
  vi.setSystemTime((now += 60_000))
  // Has to finish before the spy is removed, or the fetch could reach the real request. The
  // snapshot it fills stays when the spy is gone.
  await refreshRealtimeCatalog()
  get.mockRestore()
}

beforeEach(() => {
  scope = effectScope()
  setActivePinia(createPinia())
})

afterEach(() => {
  // Without this, watchers of a finished test would go on reacting to catalogue changes made by
  // later ones.
  scope.stop()
  localStorage.removeItem('rovuze_user_config')
})

describe('panels', () => {
  it('turns the second panel round with the first, and saves both', async () => {
    const selection = setUp()
    selection.setTransLang(0, 'en-ja')
    expect(selection.pairs()).toEqual(['en-ja', 'ja-en'])
    // The pairs are compared before and after settling: the setter turns the second panel at once,
    // and the watcher on the first panel's languages, which runs later, mustn't undo it.
    await settle()
    expect(selection.pairs()).toEqual(['en-ja', 'ja-en'])
    expect(selection.saved().pair).toMatchObject({ channel0LangPair: 'en-ja', channel1LangPair: 'ja-en' })
    selection.setTransLang(2, 'de-en')
    expect(selection.pairs()).toEqual(['en-ja', 'ja-en'])
  })

  it('keeps both panels on pairs of model 1.0, and says so', async () => {
    const selection = setUp()
    selection.setSelectedModel('1.0')
    await settle()
    // Written past the setters, so the second panel holds languages that no rule has looked at.
    // The next choice has to replace pt-en by ja-zh, the reverse of zh-ja, with exactly one
    // notice.
    selection.channelInfoList.value[1]!.langPair = 'pt-en'
    selection.setTransLang(0, 'zh-ja')
    expect(selection.pairs()).toEqual(['zh-ja', 'ja-zh'])
    expect(selection.showInfo.mock.calls).toEqual([['language.channelsMustUseSameModelTip']])
  })

  it.each(['dual', 'single'] as const)(
    'keeps languages that were chosen in the second panel, and the model that came with them (%s)',
    async (mode) => {
      const selection = setUp()
      selection.setChannelMode(mode)
      for (const [pair, back] of [
        ['ja-en', 'en-ja'],
        ['pt-it', 'it-pt'],
      ] as const) {
        selection.setSelectedModel('1.0')
        await settle()
        // There is no settling between the languages and the model that follows, so the watcher
        // sees only their joint result. The model isn't marked as the user's own and still has to
        // hold.
        selection.setTransLang(1, pair)
        selection.setSelectedModel('1.1', { markUserSelection: false })
        await settle()
        expect([...selection.pairs(), selection.selectedModel.value]).toEqual([back, pair, '1.1'])
      }
      expect(selection.channelMode.value).toBe(mode)
      expect(selection.showWarning).not.toHaveBeenCalled()
    },
  )

  it('needs two panels for a pair that model 1.0 translates one way only', async () => {
    const selection = setUp()
    selection.setSelectedModel('1.0')
    selection.setChannelMode('single')
    selection.userConfig.setSingleChannelIndex(0)
    await settle()
    selection.setTransLang(0, 'de-en')
    // Checked without settling, because the setter itself changes the mode. The store is asked as
    // well, so it isn't enough that the screen shows two panels.
    expect(selection.channelMode.value).toBe('dual')
    expect(selection.userConfig.isSingleChannelMode()).toBe(false)
    expect(selection.showWarning).toHaveBeenCalledWith('language.notBidirectionalSwitchToDualChannel')
  })

  it.each(['dual', 'single'] as const)(
    'keeps model 1.0 for languages of the second panel that it translates one way only (%s)',
    async (mode) => {
      const selection = setUp()
      selection.setChannelMode(mode)
      await settle()
      selection.setTransLang(1, 'fr-zh')
      selection.setSelectedModel('1.0')
      await settle()
      const restarted = selection.reopen()
      await settle()
      for (const { selectedModel, channelInfoList, channelMode } of [selection, restarted]) {
        const [first, second] = channelInfoList.value.map(({ langPair }) => langPair)
        expect([selectedModel.value, second, channelMode.value]).toEqual(['1.0', 'fr-zh', 'dual'])
        expect(isModelSupportedForPair(...(first!.split('-') as [string, string]), '1.0')).toBe(true)
      }
    },
  )

  it('lets a running task go to one panel only with reverse pairs, and leaves its panels alone', async () => {
    const selection = setUp()
    selection.taskStatus.value = 'running'
    expect(selection.canSwitchToSingleChannel.value).toBe(true)
    selection.channelInfoList.value[1]!.langPair = 'ja-en'
    expect(selection.canSwitchToSingleChannel.value).toBe(false)
    selection.selectedModel.value = '1.1B2'
    await settle()
    // The watch in createPanelSelection follows neither the model nor the second panel, and
    // reconciling does nothing unless the status is idle. So ja-en stays, although it isn't the
    // reverse of en-zh in the first panel.
    expect(selection.pairs()[1]).toBe('ja-en')
  })
})

describe('model', () => {
  it('takes a choice by its base model and remembers it for these languages', async () => {
    const selection = setUp()
    selection.activeModelCode.value = '1.0'
    selection.setSelectedModel('1.1C')
    await settle()
    expect([selection.selectedModel.value, selection.activeModelCode.value]).toEqual(['1.1', null])
    expect(selection.getPreferredAsrModel('pair', 'zh', ['en'])).toBe('1.1')
    expect(selection.getModelSelectionSource()).toBe('manual')
    // The source is worked out by comparison: 1.1 was remembered for the languages shown before,
    // but nothing for de-fr, so the same question now gives default.
    selection.setTransLang(0, 'de-fr')
    await settle()
    expect(selection.getModelSelectionSource()).toBe('default')
  })

  it('replaces a pair and a model that the catalogue doesn’t offer', async () => {
    const selection = setUp()
    selection.setTransLang(0, 'xx-yy')
    await settle()
    expect(selection.pairs()).toEqual(['en-zh', 'zh-en'])
    selection.selectedModel.value = ''
    await settle()
    expect(selection.selectedModel.value).toBe('1.1')
  })
})

describe('modes', () => {
  it('keeps the choices of each mode apart and brings them back, also after a restart', async () => {
    const selection = setUp()
    selection.setTransLang(0, 'en-ja')
    await settle()

    selection.setLocalTranslationMode('one_way')
    selection.setOneWayModeSelection({ langPair: 'auto-ko' })
    await settle()
    expect(selection.actualTransLangList.value).toEqual(['auto-ko'])
    // A plain reversal of auto-ko would read ko-auto, so the second panel can't simply mirror the
    // one-way pair.
    expect(selection.pairs()[1]).not.toContain('auto')

    selection.setLocalTranslationMode('multi_target')
    selection.setSpeechShareMainTargetLang('de', 'multi_target')
    selection.setSpeechShareTargetLangs(['de', 'en', 'ja'], 'multi_target')
    await settle()
    expect(selection.transLangList.value).toEqual(['de', 'en', 'ja'])
    expect(selection.activeTransLangList.value).toEqual(['auto-de', 'auto-en', 'auto-ja'])
    expect(selection.localMultiTargetBillingMultiplier.value).toBe(2)

    selection.setSpeechShareModeEnabled(true)
    selection.setSpeechShareSourceLang('fr')
    await settle()
    // The presentation has targets of its own: en first, then zh and ja. The de, en, ja of the
    // multilingual mode mustn't leak in, although both modes share their fields.
    expect(selection.transLangList.value).toEqual(['fr-en', 'fr-zh', 'fr-ja'])
    expect(selection.saved().activeMode).toBe('speech_share')
    expect(selection.reopen().speechShareMainLangPair.value).toBe('fr-en')

    selection.setSpeechShareModeEnabled(false)
    await settle()
    expect(selection.transLangList.value).toEqual(['de', 'en', 'ja'])
    selection.setLocalTranslationMode('one_way')
    await settle()
    expect(selection.transLangList.value).toEqual(['auto-ko'])
    selection.setLocalTranslationMode('pair')
    await settle()
    expect(selection.transLangList.value).toEqual(['en-ja', 'ja-en'])
  })

  it('keeps the multilingual languages while a presentation is set up from there', async () => {
    const selection = setUp()
    selection.setLocalTranslationMode('multi_target')
    selection.setSpeechShareMainTargetLang('en', 'multi_target')
    selection.setSpeechShareTargetLangs(['en', 'de', 'ja'], 'multi_target')
    await settle()

    // The multilingual mode is on, so choices for speech_share go only to the saved settings and
    // the shared fields keep en, de, ja. They reach the screen when the presentation is switched
    // on.
    selection.setSpeechShareModelCode('1.1B2', 'speech_share')
    selection.setSpeechShareSourceLang('fr', 'speech_share')
    selection.setSpeechShareMainTargetLang('it', 'speech_share')
    selection.setSpeechShareTargetLangs(['it'], 'speech_share')
    selection.setSpeechShareModeEnabled(true)
    await settle()
    expect(selection.transLangList.value).toEqual(['fr-it'])

    selection.setSpeechShareModeEnabled(false)
    await settle()
    expect(selection.transLangList.value).toEqual(['en', 'de', 'ja'])
  })

  it('changes nothing while a task runs', () => {
    const selection = setUp()
    selection.taskStatus.value = 'running'
    selection.setLocalTranslationMode('one_way')
    selection.setSpeechShareModeEnabled(true)
    selection.setSpeechShareTargetLangs(['fr'])
    expect(selection.setOneWayModeSelection({ langPair: 'de-en' })).toBe(false)
    expect(selection.localTranslationMode.value).toBe('pair')
    // One warning for each locked call: three setters without a result, and the one-way choice,
    // which also reports the refusal by returning false.
    expect(selection.showWarning.mock.calls.flat()).toEqual(Array(4).fill('speechShare.modeLockedTip'))
  })

  it('accepts only languages that can be translated, at least three in the multilingual mode', () => {
    const selection = setUp()
    selection.setSpeechShareMainTargetLang('en')
    // The main target en leads the list, the second fr goes as a duplicate, and xx and yue aren't
    // accepted as targets. That leaves en, fr, de.
    selection.setSpeechShareTargetLangs(['fr', 'de', 'fr', 'xx', 'yue'])
    expect(selection.speechShareTargetLangs.value).toEqual(['en', 'fr', 'de'])
    selection.setSpeechShareTargetLangs(['fr'], 'multi_target')
    expect(selection.showWarning).toHaveBeenLastCalledWith('speechShare.multiTargetMinRequired', { min: 3 })
    selection.setSpeechShareMainTargetLang('xx')
    expect(selection.showWarning).toHaveBeenLastCalledWith('speechShare.targetRequired')
    expect(selection.speechShareTargetLangs.value).toEqual(['en', 'fr', 'de'])

    // Nobody needs a translation into the language that is spoken.
    selection.setSpeechShareSourceLang('en')
    // en was the main target and is now spoken, so zh takes its place at the head, while fr and de
    // keep theirs.
    expect(selection.speechShareMainTargetLang.value).toBe('zh')
    expect(selection.normalizedSpeechShareAudienceTargetLangs.value).toEqual(['zh', 'fr', 'de'])
    selection.setSpeechShareMainTargetLang('en')
    expect(selection.showWarning).toHaveBeenLastCalledWith('speechShare.targetCannotBeSource')
  })
})

type Step = (selection: ReturnType<typeof setUp>) => unknown

const first =
  (pair: string): Step =>
  (selection) =>
    selection.setTransLang(0, pair)
const second =
  (pair: string): Step =>
  (selection) =>
    selection.setTransLang(1, pair)
const model =
  (code: string, markUserSelection = true): Step =>
  (selection) =>
    selection.setSelectedModel(code, { markUserSelection })
const onePanel: Step = (selection) => selection.setChannelMode('single')
const mode =
  (name: string): Step =>
  (selection) =>
    selection.setLocalTranslationMode(name)
const oneWay =
  (langPair: string, selectedModel?: string): Step =>
  (selection) =>
    selection.setOneWayModeSelection({ langPair, selectedModel, markUserSelection: true })
const presents =
  (isOn: boolean): Step =>
  (selection) =>
    selection.setSpeechShareModeEnabled(isOn)
const targets =
  (forMode: 'multi_target' | 'speech_share', source: string, ...languages: string[]): Step =>
  (selection) => {
    // The source goes first, because a main target equal to the source in force is refused. The
    // first language becomes the main target, so the list needs at least one.
    selection.setSpeechShareSourceLang(source, forMode)
    selection.setSpeechShareMainTargetLang(languages[0]!, forMode)
    selection.setSpeechShareTargetLangs(languages, forMode)
  }
/**
 * Returns the promise, so the step isn't over before the new catalogue has arrived. Inside both it
 * wouldn't be waited for.
 */
const gone =
  (...codes: string[]): Step =>
  () =>
    offerModelsWithout(...codes)
/**
 * The watch in createPanelSelection doesn't follow the status, so a return to idle changes nothing
 * there until the next choice or catalogue comes.
 */
const status =
  (name: string): Step =>
  ({ taskStatus }) => {
    taskStatus.value = name
  }
/** In one turn, as a picker hands them over. */
const both =
  (...steps: Step[]): Step =>
  (selection) =>
    steps.forEach((step) => void step(selection))

const SAME_MODEL = 'language.channelsMustUseSameModelTip'
const TWO_PANELS = 'language.notBidirectionalSwitchToDualChannel'

describe('what choices come to', () => {
  // The snapshot outlives the test, unlike store and scope, so models that one row removed have to
  // be offered again for the next.
  afterEach(() => offerModelsWithout())

  // The expected string doubles as the test's title: saved mode, languages, model, and a suffix
  // for one panel. A row without a notice demands that none was shown. Two rows to compare: 1.1
  // chosen by hand is still there after gone() has reloaded the full catalogue, while 1.1 set with
  // false gives way to 1.1B2.
  it.each<[then: string, steps: Step[], notice?: string]>([
    ['pair, en-zh zh-en, 1.1B2', []],
    ['pair, en-ja ja-en, 1.1', [first('en-ja')]],
    ['pair, ko-ja ja-ko, 1.1', [second('ja-ko')]],
    ['pair, yue-en zh-en, 1.0', [first('yue-en')]],
    ['pair, zh-en yue-en, 1.0', [both(second('yue-en'), model('1.0'))], SAME_MODEL],

    // Both panels run on model 1.0, each with languages of its own.
    ['pair, en-ja zh-en, 1.0', [model('1.0'), both(first('en-ja'), model('1.0'))]],
    ['pair, en-zh zh-ja, 1.0', [model('1.0'), both(second('zh-ja'), model('1.0'))]],
    ['pair, fr-de de-fr, 1.1', [model('1.0'), both(second('de-fr'), model('1.1', false))]],
    ['pair, fr-zh zh-en, 1.0', [both(first('fr-zh'), model('1.0'))], SAME_MODEL],
    ['pair, fr-zh zh-fr, 1.1', [both(first('fr-zh'), model('1.0')), model('1.1')], SAME_MODEL],
    ['pair, ja-ko ko-ja, 1.0, one panel', [onePanel, both(first('ja-ko'), model('1.0'))]],
    ['pair, fr-zh zh-en, 1.0', [onePanel, both(first('fr-zh'), model('1.0'))], TWO_PANELS],

    // A model that the user didn't choose lasts until there is a better one.
    ['pair, en-zh zh-en, 1.1', [model('1.1', false)]],
    ['pair, en-zh zh-en, 1.1B2', [model('1.1', false), gone()]],
    ['pair, en-zh zh-en, 1.1', [model('1.1'), gone()]],
    ['pair, fr-zh zh-fr, 1.1', [both(first('fr-zh'), model('1.0')), gone('1.0')], SAME_MODEL],
    ['pair, en-zh zh-en, 1.1B2', [first('en-sw'), gone('1.1')]],

    ['one_way, auto-zh, 1.1, one panel', [first('ja-ko'), mode('one_way')]],
    ['one_way, de-fr, 1.1B2, one panel', [oneWay('de-fr', '1.1B2'), mode('pair'), mode('one_way')]],
    ['one_way, auto-ja, 1.1B2, one panel', [oneWay('auto-ja'), gone('1.1')]],
    ['one_way, auto-zh, 1.1, one panel', [oneWay('fr-fr')]],
    ['pair, en-ja ja-en, 1.1, one panel', [first('en-ja'), onePanel, oneWay('de-fr'), mode('pair')]],
    // What was chosen for the second panel outlasts a visit to another mode.
    [
      'pair, zh-en yue-en, 1.0',
      [both(second('yue-en'), model('1.0')), mode('one_way'), mode('pair')],
      SAME_MODEL,
    ],

    [
      'multi_target, de fr it, 1.1, one panel',
      [mode('multi_target'), targets('multi_target', 'auto', 'de', 'fr', 'it')],
    ],
    [
      'multi_target, zh en ja, 1.1, one panel',
      [mode('multi_target'), targets('speech_share', 'auto', 'de', 'fr')],
    ],
    [
      'speech_share, fr-it fr-de, 1.1, one panel',
      [both(targets('speech_share', 'fr', 'it', 'de'), presents(true))],
    ],
    ['one_way, auto-ko, 1.1, one panel', [oneWay('auto-ko'), presents(true), presents(false)]],
    ['pair, en-zh zh-en, 1.1B2', [presents(true), mode('pair')]],

    // A task keeps what it runs on, whatever the catalogue says meanwhile.
    ['pair, en-zh zh-en, 1.1B2', [status('running'), gone('1.1B2')]],
    ['pair, zh-en en-zh, 1.1', [status('running'), gone('1.1B2'), status('idle'), first('zh-en')]],
  ])('%s', async (then, steps, notice) => {
    const selection = setUp()
    await settle()
    for (const step of steps) {
      // Settling after each step lets the watchers answer before the next one. Steps wrapped in
      // both skip this and count as a single turn.
      await step(selection)
      await settle()
    }
    const { activeMode } = selection.saved()
    const languages = selection.transLangList.value.join(' ')
    const onOne = selection.isSingleChannel.value ? ', one panel' : ''
    expect(`${activeMode}, ${languages}, ${selection.selectedModel.value}${onOne}`).toBe(then)
    // The flattened calls are compared as a whole, so a notice given twice, or a second one beside
    // it, fails the row too.
    expect([...selection.showInfo.mock.calls, ...selection.showWarning.mock.calls].flat()).toEqual(
      notice ? [notice] : [],
    )
  })
})

it('keeps the user’s own languages when those of a running presentation were changed', async () => {
  const selection = setUp()
  selection.setSpeechShareModeEnabled(true)
  const own = { ...selection.saved().speechShare }
  selection.taskStatus.value = 'running'
  // Written directly, like a change that comes from the service. setChannelMode isn't locked
  // during a task and goes through carryOut, which saves in other modes; here ja mustn't be saved
  // with it.
  selection.speechShareMainTargetLang.value = 'ja'
  selection.setChannelMode('dual')
  await settle()
  expect(selection.saved().speechShare).toEqual(own)
})
