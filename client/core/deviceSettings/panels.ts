/** The two transcript panels, and the one panel that shows when only one is wanted. */
import type { Ref } from 'vue'
import { buildDefaultPanelTts } from './defaults'
import type {
  FontSize,
  PanelConfig,
  PanelIndex,
  SingleChannelIndex,
  TextDisplayMode,
  UserConfig,
} from './types'

/**
 * Carries only what should change: a field that is left out, or is undefined, leaves the panel's
 * value as it was. Languages and speech can't be changed this way.
 */
export type PanelChange = Partial<
  Pick<PanelConfig, 'fontSize' | 'textDisplayMode' | 'isDirectionFlip' | 'diarizationEnabled'>
>

export function createPanels(config: Ref<UserConfig>) {
  // The cast lets through numbers that name no panel. Such an index, 5 for instance, gives
  // undefined, so callers have to check.
  const panelAt = (index: number): PanelConfig | undefined => config.value.panels[index as PanelIndex]

  const isSingleChannelMode = (): boolean => config.value.singleChannelIndex !== -1
  const getSingleChannelBaseIndex = (): PanelIndex =>
    config.value.singleChannelIndex === -1 ? 0 : config.value.singleChannelIndex
  const getDiarizationEnabled = (): boolean => config.value.global.diarizationEnabled === true

  /** The one visible panel: the languages of panel 0 with the looks of the chosen one. */
  function singlePanel(index: number, chosen: PanelConfig): PanelConfig {
    const requested: PanelIndex = index === 0 ? 0 : 1
    return {
      index: requested,
      languagePair: config.value.panels[0].languagePair,
      showSource: true,
      hide: false,
      textDisplayMode: withoutSplit(chosen.textDisplayMode),
      isDirectionFlip: chosen.isDirectionFlip ?? false,
      fontSize: chosen.fontSize,
      diarizationEnabled: chosen.diarizationEnabled ?? getDiarizationEnabled(),
      tts: panelAt(requested)?.tts ?? buildDefaultPanelTts(),
    }
  }

  // The answer may be the stored panel, a shallow copy or a new record, so fields set directly on
  // it may be lost; use updatePanelConfig. The nested `tts` is the panel's own where it has one,
  // and writes to it do arrive.
  function getPanelConfig(index: number, singleMode = false): PanelConfig | null {
    const chosen = singleMode && isSingleChannelMode() && panelAt(getSingleChannelBaseIndex())
    if (chosen) return singlePanel(index, chosen)
    const panel = panelAt(index)
    if (!panel) return null
    // Only undefined takes the global value. A stored false is a choice and stays.
    return panel.diarizationEnabled === undefined
      ? { ...panel, diarizationEnabled: getDiarizationEnabled() }
      : panel
  }

  /** With one panel every change goes to it, whichever is named. */
  function updatePanelConfig(index: number, change: PanelChange): void {
    const single = isSingleChannelMode()
    // With singleChannelIndex 1, a change for panel 0 lands on panel 1, where singlePanel reads
    // the looks from.
    const panel = panelAt(single ? getSingleChannelBaseIndex() : index)
    if (!panel) return
    const { fontSize, textDisplayMode, isDirectionFlip, diarizationEnabled } = change
    // A truthy test does for objects and mode names, but the two flags below need the comparison
    // with undefined, or false could never be set.
    if (fontSize) panel.fontSize = fontSize
    if (textDisplayMode) {
      panel.textDisplayMode = single ? withoutSplit(textDisplayMode) : textDisplayMode
      // Looks at the mode just stored, not the requested one: in single mode 'split' has already
      // become 'mixed', and `showSource` stays untouched.
      if (panel.textDisplayMode === 'split') panel.showSource = true
    }
    if (isDirectionFlip !== undefined) panel.isDirectionFlip = isDirectionFlip
    if (diarizationEnabled !== undefined) {
      panel.diarizationEnabled = diarizationEnabled
      // getDiarizationEnabled reads only the global value, so it has to follow.
      config.value.global.diarizationEnabled = diarizationEnabled
    }
  }

  function updatePanelFontSize(index: number, size: number, isMobile: boolean): void {
    const current: FontSize = getPanelConfig(index, isSingleChannelMode())?.fontSize ?? {
      mobile: 20,
      desktop: 24,
    }
    // updatePanelConfig replaces the whole size record, so the other size is carried along: {
    // mobile: 20, desktop: 24 } with 30 on a desktop becomes { mobile: 20, desktop: 30 }.
    updatePanelConfig(index, { fontSize: { ...current, [isMobile ? 'mobile' : 'desktop']: size } })
  }

  /** Both panels share one switch. */
  function setDiarizationEnabled(enabled: boolean): void {
    const { global, panels } = config.value
    const isOn = enabled === true
    global.diarizationEnabled = isOn
    for (const panel of Object.values(panels)) panel.diarizationEnabled = isOn
  }

  return {
    isSingleChannelMode,
    getSingleChannelBaseIndex,
    // Moves no settings between panels. A panel stored as 'split' is shown as 'mixed' while alone
    // and is split again after -1, unless its mode was changed meanwhile.
    setSingleChannelIndex: (index: SingleChannelIndex): void => {
      config.value.singleChannelIndex = index
    },
    getPanelConfig,
    updatePanelConfig,
    updatePanelFontSize,
    updatePanelTextDisplayMode: (index: number, textDisplayMode: TextDisplayMode): void =>
      updatePanelConfig(index, { textDisplayMode }),
    updatePanelDirectionFlip: (index: number, isDirectionFlip: boolean): void =>
      updatePanelConfig(index, { isDirectionFlip }),
    getDiarizationEnabled,
    setDiarizationEnabled,
    // The index is ignored, since the global switch answers for both panels.
    getPanelDiarizationEnabled: (_index: number): boolean => getDiarizationEnabled(),
    setPanelDiarizationEnabled: (_index: number, enabled: boolean): void => setDiarizationEnabled(enabled),
  }
}

/** One panel alone has nothing to split into. */
const withoutSplit = (mode: TextDisplayMode | undefined): TextDisplayMode =>
  mode === undefined || mode === 'split' ? 'mixed' : mode
