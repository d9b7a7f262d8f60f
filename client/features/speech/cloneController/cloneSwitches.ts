/** The four places where the cloned voice can be switched on, and whether it may speak there. */
import type { PanelIndex, VoiceCloneConfig } from '@/core/deviceSettings'
import { normalizeVoiceCloneConfig, supportsVoiceCloneProvider } from '@/realtime/speech'
import type { VoiceCloneContext } from '@/realtime/task'
import type { Eligibility } from './togglePlan'

/**
 * 'panel' stands for both panels together; the two others have one switch each. The names are also
 * the keys of read(), which isStartEligible relies on.
 */
export type CloneScope = 'panel' | 'speech_share' | 'local_multi_target'
export type ModeScope = Exclude<CloneScope, 'panel'>

/** A panel's speech switch as it was or will be, in place of the saved one. */
interface SpeechSwitch {
  panel: PanelIndex
  enabled: boolean
}

/**
 * The order matters: firstEligiblePanel prefers panel 0.
 */
const PANELS = [0, 1] as const

/**
 * Keeps no state of its own. Settings are looked up through functions at each call, so a config
 * object that has been replaced is picked up.
 */
export function createCloneSwitches(context: VoiceCloneContext) {
  const config = () => context.userConfig.config
  const clone = () => normalizeVoiceCloneConfig(config().global.voiceClone)
  const panelTts = (panel: PanelIndex) => config().panels[panel].tts

  // Writes into the existing object, so a key left out of the change keeps its value: { hasClone:
  // false } leaves the provider alone. clonedVoiceId is emptied each time.
  function setClone(change: Partial<Pick<VoiceCloneConfig, 'provider' | 'hasClone'>>): void {
    Object.assign(config().global.voiceClone, change, { clonedVoiceId: '' })
  }

  // The local multi-target options are applied again only while that mode is in use; otherwise the
  // setting is just saved.
  function setMode(scope: ModeScope, isOn: boolean): void {
    if (scope === 'speech_share') config().global.speechShareVoiceCloneEnabled = isOn
    else {
      config().modeSelections.multiTarget.voiceCloneEnabled = isOn
      if (context.isLocalMultiTargetMode.value) context.applyLocalMultiTargetTtsOptions()
    }
  }

  function turnOff(scope: CloneScope): void {
    if (scope === 'panel') for (const panel of PANELS) panelTts(panel).voiceCloneEnabled = false
    else setMode(scope, false)
  }

  // The two mode values come from the context and not from the config fields that setMode writes,
  // so an eligibility check right after setMode relies on the context following at once.
  const read = () => ({
    panels: [panelTts(0).voiceCloneEnabled, panelTts(1).voiceCloneEnabled] as const,
    speech_share: context.speechShareVoiceCloneEnabled.value,
    local_multi_target: context.localMultiTargetVoiceCloneEnabled.value,
  })

  // A panel counts when its clone switch is on, it speaks, and the provider supports its target
  // language, the second part of langPair: 'en-fr' gives 'fr'. Without channel info the target is
  // ''. The assumed value replaces the speech switch of its own panel only.
  function firstEligiblePanel(assumed?: SpeechSwitch): PanelIndex | undefined {
    return PANELS.find((panel) => {
      const { enabled, voiceCloneEnabled } = panelTts(panel)
      const target = context.channelInfoList.value[panel]?.langPair.split('-')[1] ?? ''
      const speaks = assumed?.panel === panel ? assumed.enabled : enabled
      return voiceCloneEnabled && speaks && supportsVoiceCloneProvider(target, clone().provider)
    })
  }

  // Speech share wins when both modes are on.
  function currentScope(): CloneScope {
    if (context.speechShareModeEnabled.value) return 'speech_share'
    return context.isLocalMultiTargetMode.value ? 'local_multi_target' : 'panel'
  }

  // A mode is eligible only while it is the current scope. The panels are judged without that
  // check, whatever mode is in use.
  function isStartEligible(scope: CloneScope, assumed?: SpeechSwitch): boolean {
    if (scope === 'panel') return firstEligiblePanel(assumed) !== undefined
    const hasTarget =
      scope === 'speech_share'
        ? context.hasSpeechShareVoiceCloneSupportedTarget
        : context.hasLocalMultiTargetVoiceCloneSupportedTarget
    return scope === currentScope() && read()[scope] && hasTarget.value
  }

  // isReady implies isStartEligible; the difference is whether a clone is held.
  function eligibility(scope = currentScope(), assumed?: SpeechSwitch): Eligibility {
    const isEligible = isStartEligible(scope, assumed)
    return { isStartEligible: isEligible, isReady: isEligible && clone().hasClone }
  }

  return {
    clone,
    setClone,
    read,
    setMode,
    setPanel: (panel: PanelIndex, isOn: boolean): void => void (panelTts(panel).voiceCloneEnabled = isOn),
    turnOff,
    // Looks at the bare switches, including those of modes not in use and of languages without
    // support.
    isAnyOn(): boolean {
      const { panels, ...modes } = read()
      return [...panels, ...Object.values(modes)].includes(true)
    },
    // The clone goes first, so options applied while the local multi-target switch is turned off
    // already see hasClone as false.
    forgetClone(): void {
      setClone({ hasClone: false })
      for (const scope of ['panel', 'speech_share', 'local_multi_target'] as const) turnOff(scope)
    },
    currentScope,
    firstEligiblePanel,
    eligibility,
  }
}

export type CloneSwitches = ReturnType<typeof createCloneSwitches>
