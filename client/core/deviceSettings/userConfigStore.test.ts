/*
 * Drives the configuration store from outside, through what it reads from and writes to
 * localStorage. A test calls start with a stored record, changes the store that it gets, and
 * compares the configuration in memory with the record that saved reads back. The active pinia,
 * the storage and the stubbed globals are shared, so they are set up before each test and taken
 * down after it. For a restart or a second window, a test makes a new pinia active before it calls
 * start again; otherwise it would get the same store back.
 */
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { connectPort } from '@/core/port'
import type { UserConfig } from './types'
// Reads all modules before the first test's time begins.
import '.'

/**
 * Spelled out here, so a changed key in storage.ts makes these tests fail. Under another key,
 * records that devices already hold would no longer be found.
 */
const KEY = 'rovuze_user_config'

let pinia: Pinia

/** Starts the client anew on what the storage holds. */
async function start(stored?: unknown, { region = 'global', locale = 'en-US', mobile = false } = {}) {
  // Makes the import below load the modules afresh, so nothing they remember from an earlier start
  // leaks in. Language, region and record have to be in place before that import.
  vi.resetModules()
  vi.stubGlobal('navigator', {
    userAgent: mobile ? 'iPhone Mobile' : 'X11',
    languages: [locale],
    language: locale,
  })
  localStorage.setItem('app_region', region)
  if (stored !== undefined) {
    // A text is stored as it stands, which lets a test supply broken JSON. Without a record the
    // storage is left alone, and a second start finds what the first one saved.
    localStorage.setItem(KEY, typeof stored === 'string' ? stored : JSON.stringify(stored))
  }
  const { catalogPort, useUserConfigStore } = await import('.')
  // Has to come before the store is created, because loading already checks pairs and voices.
  // Pairs with 'xx' are unsupported and 'v1' is the one known voice; for the rest the port's own
  // defaults answer.
  connectPort(catalogPort, {
    isModelSupportedForPair: (source, target) => source !== 'xx' && target !== 'xx',
    getVoices: () => [{ id: 'v1', key: 'voice one' }],
  })
  return useUserConfigStore()
}

/**
 * Gives null while nothing is stored, whatever the type says.
 */
const saved = (): UserConfig => JSON.parse(localStorage.getItem(KEY) ?? 'null')

/** Every write of the record from now on. */
function watchWrites() {
  // Keeps hold of the real storage. Inside the stub the global name would lead back to the stub
  // itself, and each write would call itself without end.
  const storage = localStorage
  const setItem = vi.fn<typeof storage.setItem>((key, text) => storage.setItem(key, text))
  vi.stubGlobal('localStorage', { getItem: (key: string) => storage.getItem(key), setItem })
  return setItem
}

beforeEach(() => {
  localStorage.clear()
  pinia = createPinia()
  setActivePinia(pinia)
  // Damaged records and failed writes are meant to warn, which would only clutter the output.
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  // Stops the store's watchers, so a store of this test can't write into the storage of the next.
  disposePinia(pinia)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

describe('a device without a record', () => {
  // Each row gives the place, then the pairs of panel 0, panel 1 and one-way mode, the panel
  // index, the model and the clone provider. A phone starts with one panel, hence 0 instead of -1.
  // In region 'cn' the region outweighs the locale: 'de-DE' still gets Chinese pairs.
  it.each([
    [{ locale: 'ja-JP' }, ['en-ja', 'ja-en', 'auto-ja'], -1, '1.1', 'fish'],
    [{ locale: 'ko-KR', mobile: true }, ['en-ko', 'ko-en', 'auto-ko'], 0, '1.1', 'fish'],
    [{ locale: 'de-DE', region: 'cn' }, ['en-zh', 'zh-en', 'auto-zh'], -1, '1.0', 'qwen_audio'],
  ])('starts by its place and language: %j', async (place, pairs, single, model, provider) => {
    const store = await start(undefined, place)
    const { panels, modeSelections, global, singleChannelIndex } = store.config
    expect([panels[0].languagePair, panels[1].languagePair, modeSelections.oneWay.langPair]).toEqual(pairs)
    expect([singleChannelIndex, global.selectedModel, global.voiceClone.provider]).toEqual([
      single,
      model,
      provider,
    ])
    // Starting alone writes nothing; the defaults are stored with the first change.
    expect(store.hasStoredConfig()).toBe(false)
  })
})

describe('a stored record', () => {
  it('survives any number of starts unchanged', async () => {
    const store = await start()
    store.updatePanelFontSize(1, 31, false)
    store.updatePipConfig({ widgetOpacity: 55 })
    store.markUserSelectedModel('pair', 'en', 'zh', '1.1B2')
    store.config.modeSelections.multiTarget.targetLangs = ['de', 'fr']
    store.config.panels[0].tts.voice = 'v1'
    // A field that the defaults don't know has to outlive loading and saving, or an older client
    // would strip the settings of a newer one.
    Object.assign(store.config, { fromLaterVersion: { kept: true } })
    const first = saved()
    // The first store has to be gone before the second start, and only a new pinia builds its
    // store from the storage again.
    disposePinia(pinia)
    setActivePinia((pinia = createPinia()))
    const again = await start()
    // Loading doesn't write, so one change is needed to bring the reloaded configuration into the
    // storage. Anything that loading had altered would then show up as a second difference.
    again.setShowChinesePinyin(true)
    expect(saved()).toEqual({ ...first, global: { ...first.global, showChinesePinyin: true } })
  })

  // Texts reach the storage raw, objects as JSON. The row with 'constructor' and 'toString' needs
  // lookups by own fields only: an inherited member would otherwise pass for a default or for a
  // list of choices.
  it.each([
    ['cut off', '{"panels":{"0":{"langu'],
    ['a list', '[1,2]'],
    ['nothing', 'null'],
    ['a text', '"hello"'],
    [
      'full of strangers',
      {
        panels: 'none',
        singleChannelIndex: 7,
        global: { pip: 3, voiceClone: [], selectedModel: {}, speechShareTtsVoices: { en: 5 } },
        meta: 'x',
        modeSelections: { activeMode: 'dance', pair: 4, multiTarget: { targetLangs: 'zh' } },
        audioSource: { microphoneDeviceId: 12, virtualMicMode: 'magic' },
      },
    ],
    [
      'named like the members of every object',
      '{"constructor":1,"global":{"toString":1},"panels":{"0":{"valueOf":1}},"audioSource":{"constructor":1,"__proto__":1}}',
    ],
    ['half there', { panels: { 0: { fontSize: null, tts: { volume: 'loud' }, textDisplayMode: 'wild' } } }],
  ])('that is %s gives the defaults, and is replaced by the next change', async (_name, stored) => {
    // The expected values come from a real start on an empty storage. The round trip through JSON
    // detaches them from the reactive store and drops undefined fields, as saving does.
    const defaults = JSON.parse(JSON.stringify((await start()).config)) as UserConfig
    disposePinia(pinia)
    setActivePinia((pinia = createPinia()))
    const store = await start(stored)
    // Matches a subset, since unknown fields of the stored record may stay beside the defaults.
    expect(store.config).toMatchObject({ ...defaults, meta: { region: 'global', userSelectedModel: false } })
    store.setSingleChannelIndex(1)
    expect(saved()).toMatchObject({ ...defaults, meta: {}, singleChannelIndex: 1 })
  })

  it('is brought up to date', async () => {
    // Numbers out of range go to the nearest limit: opacity 10 to 40, speed 5 to 2, viewer volume
    // 3 to 1, delay -3 to 0. The text '2' counts as a number, while a null volume counts as
    // missing and gives 0.7, not 0. 'zhHant' turns into 'zh', so the target list would hold 'zh'
    // twice and shrinks to two entries.
    const { config } = await start({
      panels: {
        0: { languagePair: 'zhHant-en', tts: { voice: 'v1' } },
        1: { languagePair: 'xx-en', tts: { voice: 'gone', playbackDelay: -3 } },
      },
      global: {
        selectedModel: '1.1C',
        translationMode: 'post_translate',
        pip: { widgetOpacity: 10, fontSize: 22 },
        voiceClone: { enabled: true, hasClone: true, clonedVoiceId: 'c', provider: 'fish' },
        speechShareTtsVoices: { ' DE ': { voice: ' a ' }, fr: { voice: '' } },
        speechShareTtsPlayback: { speed: 5, volume: null, playbackDelay: '2' },
        speechShareViewerTtsPlayback: { volume: 3 },
      },
      meta: {
        region: 'global',
        userSelectedModel: true,
        asrModelPreferences: { 'global:pair:en|zhhant': '1.1B' },
      },
      modeSelections: { multiTarget: { targetLangs: ['zhHant', 'zh', 'en'], mainTargetLang: 'zhHant' } },
      audioSource: {
        nativeMacVoiceMicEnabled: true,
        windowsSystemAudioExcludeSelfPreferenceVersion: 1,
        windowsSystemAudioCaptureMode: 'processLoopbackExcludeSelf',
      },
    })
    // The global model loses its letter, while the pair selection keeps '1.1C'. The preference
    // under the old language code stays, and a copy under 'en|zh' joins it.
    expect(config).toMatchObject({
      panels: {
        0: {
          languagePair: 'zh-en',
          fontSize: { mobile: 20, desktop: 24 },
          tts: { voiceSelectionSource: 'legacy', voiceResolvedFrom: 'persisted' },
        },
        1: { languagePair: 'zh-en', tts: { playbackDelay: 0 } },
      },
      global: {
        selectedModel: '1.1',
        translationMode: 'native',
        pip: { widgetOpacity: 40, fontSize: 22, autoEnter: true },
        voiceClone: { enabled: true, hasClone: false, clonedVoiceId: '' },
        speechShareTtsVoices: { de: { voice: 'a', voiceSelectionSource: 'legacy' } },
        speechShareTtsPlayback: { speed: 2, volume: 0.7, playbackDelay: 2 },
        speechShareViewerTtsPlayback: { volume: 1, playbackDelay: 0 },
      },
      meta: { asrModelPreferences: { 'global:pair:en|zhhant': '1.1B', 'global:pair:en|zh': '1.1B' } },
      modeSelections: {
        pair: { channel0LangPair: 'zh-en', selectedModel: '1.1C' },
        multiTarget: { targetLangs: ['zh', 'en'], mainTargetLang: 'zh' },
      },
      audioSource: {
        nativeMacVoiceMicEnabled: false,
        windowsSystemAudioExcludeSelfEnabled: false,
        windowsSystemAudioExcludeSelfPreferenceVersion: 2,
        windowsSystemAudioCaptureMode: 'desktopCapture',
      },
    })
    // The match above lets extra keys pass, so this line is what proves that the entry with the
    // empty voice is gone.
    expect(Object.keys(config.global.speechShareTtsVoices)).toEqual(['de'])
  })

  it.each([
    ['takes the region’s model', false, '1.1'],
    ['keeps the model that the user chose', true, '1.0'],
  ])('from another region %s', async (_name, userSelectedModel, model) => {
    // The record is from 'cn', while start uses 'global' unless told otherwise. '1.0' is the
    // default of 'cn' and gives way to '1.1' only where the user hadn't chosen it.
    const { config } = await start({
      global: { selectedModel: '1.0' },
      meta: { region: 'cn', userSelectedModel },
    })
    expect([config.global.selectedModel, config.meta.region]).toEqual([model, 'global'])
  })

  it('from before choices were kept by language gains the one that was made', async () => {
    const { config } = await start({
      meta: { region: 'global', userSelectedModel: true },
      modeSelections: { activeMode: 'one_way', oneWay: { langPair: 'auto-en', selectedModel: '1.1B' } },
    })
    // The key is built from region, mode and languages. One-way keys keep the direction with '>',
    // unlike the 'en|zh' that stands for a 'zh-en' pair.
    expect(config.meta.asrModelPreferences).toEqual({ 'global:one_way:auto>en': '1.1B' })
  })
})

describe('saving', () => {
  it('happens inside the change, once for each, and only for changes', async () => {
    const store = await start()
    // Set up after the start, so only the changes below are counted.
    const write = watchWrites()
    store.config.panels[0].tts.volume = 0.5
    expect(saved().panels[0].tts.volume).toBe(0.5)
    // Assigning an equal value triggers no watcher and so costs no write.
    store.config.panels[0].tts.volume = 0.5
    // Two fields in one call have to give one write, so they must arrive in a single assignment.
    store.updatePipConfig({ fontSize: 20, widgetOpacity: 70 })
    // Replacing the whole configuration must be noticed too, and the watchers must follow the new
    // object: the change after it is still saved.
    store.config = { ...store.config, singleChannelIndex: 1 }
    store.setShowChinesePinyin(true)
    expect(saved()).toMatchObject({
      singleChannelIndex: 1,
      global: { pip: { fontSize: 20 }, showChinesePinyin: true },
    })
    // One write each for the volume, the pip settings, the replaced configuration and the pinyin
    // switch.
    expect(write).toHaveBeenCalledTimes(4)
  })

  it('keeps what another window has set since, to the single field', async () => {
    const here = await start()
    here.setShowChinesePinyin(true)
    // A second pinia on the same storage plays the other window. The first isn't disposed, so
    // `here` goes on saving.
    setActivePinia((pinia = createPinia()))
    const there = await start()
    there.config.panels[0].tts.voice = 'v1'
    there.config.modeSelections.speechShare.targetLangs = ['de']
    there.setShowChinesePinyin(false)
    // `here` still holds true for the pinyin switch. Writing its whole configuration would undo
    // the false that `there` has just stored, so only the volume may be laid over the stored
    // record.
    here.config.panels[0].tts.volume = 0.2
    here.config.modeSelections.multiTarget.targetLangs = ['fr']
    there.saveMicrophoneDeviceId('mic')
    expect(saved()).toMatchObject({
      panels: { 0: { tts: { voice: 'v1', volume: 0.2 } } },
      global: { showChinesePinyin: false },
      modeSelections: { speechShare: { targetLangs: ['de'] }, multiTarget: { targetLangs: ['fr'] } },
      audioSource: { microphoneDeviceId: 'mic' },
    })
  })

  it('reaches other windows at once where it holds for the whole client, and they write nothing', async () => {
    const here = await start()
    setActivePinia((pinia = createPinia()))
    const there = await start()
    there.setShowChinesePinyin(true)
    there.setTranscriptFontMode('system')
    there.setAutoOpenRecordsAfterTask(false)
    there.config.panels[0].languagePair = 'de-fr'
    const { languagePair } = here.config.panels[0]
    const write = watchWrites()
    // Browsers send this event only to other windows, and both stores live in one here, so it is
    // sent by hand.
    window.dispatchEvent(new StorageEvent('storage', { key: KEY }))
    expect(here.config.global).toMatchObject({
      showChinesePinyin: true,
      transcriptFontMode: 'system',
      autoOpenRecordsAfterTask: false,
    })
    // Languages belong to the window that set them: `here` keeps its pair, although the record
    // already holds 'de-fr'.
    expect([here.config.panels[0].languagePair, saved()]).toEqual([languagePair, there.config])
    // Writing back what was just taken over could undo a newer choice made elsewhere.
    expect(write).not.toHaveBeenCalled()
  })

  it('leaves the old record when the storage is full, and catches up later', async () => {
    const store = await start()
    store.setShowChinesePinyin(true)
    const write = watchWrites()
    // From here each write fails, while reading still reaches the real record.
    write.mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError')
    })
    store.setTranscriptFontMode('system')
    expect([store.config.global.transcriptFontMode, saved().global.transcriptFontMode]).toEqual([
      'system',
      'default',
    ])
    vi.unstubAllGlobals()
    // A failed write doesn't count as saved, so this unrelated change carries the font mode along.
    store.setSingleChannelIndex(0)
    expect(saved()).toMatchObject({ singleChannelIndex: 0, global: { transcriptFontMode: 'system' } })
  })
})

describe('panels', () => {
  it('show one panel with the languages of the first and the looks of the chosen one', async () => {
    const store = await start()
    store.updatePanelTextDisplayMode(1, 'split')
    store.setSingleChannelIndex(1)
    // Names panel 0 but has to change panel 1, the one on show.
    store.updatePanelFontSize(0, 30, false)
    expect(store.config.panels[1].fontSize).toEqual({ mobile: 20, desktop: 30 })
    // Index and looks are those of panel 1, the languages those of panel 0. The stored 'split' is
    // shown as 'mixed'.
    expect(store.getPanelConfig(1, true)).toMatchObject({
      index: 1,
      languagePair: 'en-zh',
      textDisplayMode: 'mixed',
      fontSize: { desktop: 30 },
    })
    // Speech stays each panel's own, and can be changed through what is shown.
    const shown = store.getPanelConfig(0, true)
    if (shown) shown.tts.volume = 0.2
    expect([store.config.panels[0].tts.volume, store.config.panels[1].tts.volume]).toEqual([0.2, 0.7])
    // Without the single-mode argument panel 0 answers with its own size, which the change to 30
    // never touched.
    expect(store.getPanelConfig(0)?.fontSize.desktop).toBe(24)
    expect(store.getPanelConfig(5)).toBeNull()
  })

  it('share the switch for speaker labels', async () => {
    const store = await start()
    store.setPanelDiarizationEnabled(1, true)
    expect(store.getPanelDiarizationEnabled(0)).toBe(true)
    expect(saved()).toMatchObject({
      panels: { 0: { diarizationEnabled: true } },
      global: { diarizationEnabled: true },
    })
  })
})

it('keeps the three fields of the Windows capture preference in step', async () => {
  const store = await start()
  // Pairs the switch in memory with the mode in the storage, so a setter that updates just one of
  // them fails.
  const preference = () => [
    store.getWindowsSystemAudioExcludeSelfEnabled(),
    saved().audioSource.windowsSystemAudioCaptureMode,
  ]
  store.setWindowsSystemAudioExcludeSelfEnabled(true)
  expect(preference()).toEqual([true, 'auto'])
  // Saving another audio field must not put the capture preference back.
  store.saveMicrophoneDeviceId('mic')
  expect([...preference(), store.getCachedMicrophoneDeviceId()]).toEqual([true, 'auto', 'mic'])
  store.setWindowsSystemAudioExcludeSelfEnabled(false)
  expect(preference()).toEqual([false, 'desktopCapture'])
})

it('forgets the cloned voice of an account that leaves', async () => {
  const store = await start()
  // Starts from a provider other than the region's default, so the reset to 'fish' can be seen.
  Object.assign(store.config.global.voiceClone, { enabled: true, hasClone: true, provider: 'qwen_audio' })
  store.config.modeSelections.multiTarget.voiceCloneEnabled = true
  store.clearVoiceCloneState()
  expect(saved()).toMatchObject({
    global: { voiceClone: { enabled: false, hasClone: false, provider: 'fish' } },
    modeSelections: { multiTarget: { voiceCloneEnabled: false } },
  })
})
