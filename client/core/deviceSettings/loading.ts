/** Turns the stored record into a configuration that this version can use. */
import { fieldsOf } from '@shared/util/record'
import { buildDefaultUserConfig, type DefaultsContext } from './defaults'
import { migrateLanguage, migrateLanguages, migratePair, splitPair } from './languagePairs'
import { mergeStored } from './mergeStored'
import { buildModelPreferenceKey, migrateModelPreferences, type ModelPreferences } from './modelPreferences'
import { catalogPort } from './ports'
import { type StoredRecord } from './storedFields'
import type { ConfigMeta, ModeSelections, UserConfig, VoiceChoice } from './types'

const PANELS = [0, 1] as const

/**
 * Changes the configuration in place: "zhHant-en" becomes "zh-en". It must run before buildMeta,
 * which may form a preference key from these languages.
 */
function migrateTraditionalChinese({ panels, modeSelections }: UserConfig): void {
  for (const index of PANELS) panels[index].languagePair = migratePair(panels[index].languagePair)
  const { pair, oneWay, multiTarget, speechShare } = modeSelections
  pair.channel0LangPair = migratePair(pair.channel0LangPair)
  pair.channel1LangPair = migratePair(pair.channel1LangPair)
  oneWay.langPair = migratePair(oneWay.langPair)
  speechShare.sourceLang = migrateLanguage(speechShare.sourceLang)
  // Lists lose duplicates on the way: zhHant, zh, en becomes zh, en.
  for (const selection of [multiTarget, speechShare]) {
    selection.mainTargetLang = migrateLanguage(selection.mainTargetLang)
    selection.targetLangs = migrateLanguages(selection.targetLangs)
  }
  multiTarget.activeBroadcastTargetLang = migrateLanguage(multiTarget.activeBroadcastTargetLang)
}

/** The chosen model as it is called today, and panels whose languages that model can translate. */
function applyModelAndPairRules({ global, panels }: UserConfig, defaults: UserConfig): void {
  // The model must be settled before the loop, which checks each panel's languages against it.
  const model = catalogPort.normalizeModelCode(global.selectedModel)
  global.selectedModel = model === '1.1C' ? '1.1' : model
  global.translationMode = 'native'
  for (const index of PANELS) {
    const pair = splitPair(panels[index].languagePair)
    // A pair without a source or a target is treated like one that the model can't translate. The
    // panel then takes its default pair; the pairs in the mode selections are not checked here.
    if (!pair || !catalogPort.isModelSupportedForPair(...pair, global.selectedModel)) {
      panels[index].languagePair = defaults.panels[index].languagePair
    }
  }
}

/**
 * The languages and the model of the mode in use, in the form that a preference key needs. A pair
 * that can't be split gives empty languages.
 */
function activeSelection({ activeMode, pair, oneWay, multiTarget, speechShare }: ModeSelections) {
  const [source = '', target = ''] = splitPair(pair.channel0LangPair) ?? []
  switch (activeMode) {
    case 'one_way': {
      const [from = '', to = ''] = splitPair(oneWay.langPair) ?? []
      return { source: from, target: to, model: oneWay.selectedModel }
    }
    case 'speech_share':
      // The key of this mode holds the source alone, so no target is needed.
      return { source: speechShare.sourceLang, target: '', model: speechShare.modelCode }
    case 'multi_target':
      return { source, target, model: multiTarget.modelCode }
    case 'pair':
      return { source, target, model: pair.selectedModel }
  }
}

/**
 * Expects selections that are already migrated. Other stored fields of the meta are kept, while
 * the region becomes the current one.
 */
function buildMeta(stored: StoredRecord, selections: ModeSelections, region: string): ConfigMeta {
  // Just the boolean true counts; "true" or 1 reads as not chosen.
  const userSelectedModel = stored.userSelectedModel === true
  // Drops entries whose model is no string, as the record may hold anything.
  const preferences = Object.entries(fieldsOf(stored.asrModelPreferences)).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  const asrModelPreferences: ModelPreferences = migrateModelPreferences(Object.fromEntries(preferences))
  if (userSelectedModel && preferences.length === 0) {
    // The model was chosen before choices were kept by mode and languages.
    const { source, target, model } = activeSelection(selections)
    // The choice belongs to the region in which it was made. A stored region "cn" with the active
    // pair "zh-en" gives the key "cn:pair:en|zh", even if the device is in another region now.
    const chosenIn = typeof stored.region === 'string' ? stored.region : region
    const key = buildModelPreferenceKey(chosenIn, selections.activeMode, source, target)
    if (model) asrModelPreferences[key] = model
  }
  return { ...stored, region, userSelectedModel, asrModelPreferences }
}

/** Names the origin of voices that were chosen before origins were kept. */
function normalizeStoredVoices({ panels, global }: UserConfig): void {
  for (const index of PANELS) {
    const { tts, languagePair } = panels[index]
    // Voices are looked up by the target language, the one that is spoken.
    const voices = catalogPort.getVoices(splitPair(languagePair)?.[1] ?? '')
    // The voice catalogue is not there yet; a later start will do it.
    if (voices === null) return
    // The stored voice may be an id or a key. One that the catalogue doesn't list keeps its
    // unknown origin.
    if (!tts.voice || !voices.some(({ id, key }) => id === tts.voice || key === tts.voice)) continue
    // Fills gaps only; mergeTts leaves an origin undefined for this purpose.
    tts.voiceSelectionSource ??= 'legacy'
    tts.voiceResolvedFrom ??= 'persisted'
  }
  // Language codes are trimmed and put in lower case, so " EN" and "en" become one entry and the
  // later one wins. Entries left without a language or a voice are dropped.
  global.speechShareTtsVoices = Object.fromEntries(
    Object.entries(global.speechShareTtsVoices)
      .map(([language, choice]): [string, VoiceChoice] => [
        language.trim().toLowerCase(),
        {
          voice: choice.voice.trim(),
          voiceSelectionSource: choice.voiceSelectionSource ?? 'legacy',
          voiceResolvedFrom: choice.voiceResolvedFrom ?? 'persisted',
        },
      ])
      .filter(([language, choice]) => language && choice.voice),
  )
}

/** The configuration for a stored record; null stands for a device without a usable one. */
export function loadUserConfig(stored: StoredRecord | null, context: DefaultsContext): UserConfig {
  const defaults = buildDefaultUserConfig(context)
  // Without a record the defaults are built a second time, so that changes to the configuration
  // don't reach the set it is compared with.
  const config = stored ? mergeStored(defaults, stored) : buildDefaultUserConfig(context)
  if (stored) {
    const meta = fieldsOf(stored.meta)
    migrateTraditionalChinese(config)
    // A stored meta without a region counts as another region. A model that the user chose stays
    // in either case.
    if (meta.region !== context.region && meta.userSelectedModel !== true) {
      config.global.selectedModel = context.model
    }
    config.meta = buildMeta(meta, config.modeSelections, context.region)
  }
  // Runs after the region rule, so that the model it may have put in is checked as well, and also
  // for a device without a record.
  applyModelAndPairRules(config, defaults)
  // Comes last because it needs the final language pairs: a panel that fell back to its default
  // pair may speak another language.
  normalizeStoredVoices(config)
  return config
}
