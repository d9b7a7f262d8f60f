/** Keeps both panels on pairs that go with each other and with the model. */
import { reverseLangPair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import type { ModeSelectionController } from '../launch/modeSelection'
import type { SelectionConfig, SelectionState } from '../launch/selectionState'
import type { MessageKey } from '@/locales'
import { getFollowingPair, isOneDirectionalModel, isPairSupported } from './pairChoice'

export interface PanelRulesOptions {
  readonly state: SelectionState
  readonly userConfig: Pick<SelectionConfig, 'setSingleChannelIndex'>
  readonly controller: Pick<
    ModeSelectionController,
    'getSafeOneWaySecondaryLanguagePair' | 'reconcileOneWayAutoSelectionWithCatalog'
  >
  showWarning(key: MessageKey): void
  showInfo(key: MessageKey): void
}

type PanelIndex = 0 | 1

const otherThan = (index: PanelIndex): PanelIndex => (index === 0 ? 1 : 0)

export function createPanelRules(options: PanelRulesOptions) {
  const { state, userConfig, controller, showWarning, showInfo } = options
  const pairOf = (index: PanelIndex): string => state.channelInfoList.value[index]?.langPair ?? ''
  /** The panel whose languages were chosen last. Often they bring another model, and must outlive that. */
  let chosen: PanelIndex = 0

  function setPair(index: PanelIndex, langPair: string): boolean {
    const channel = state.channelInfoList.value[index]
    if (!channel || channel.langPair === langPair) return false
    channel.langPair = langPair
    return true
  }

  function follow(index: PanelIndex): boolean {
    const pair = getFollowingPair(pairOf(index))
    return pair !== undefined && setPair(otherThan(index), pair)
  }

  /** One panel shows both directions, so a pair that model 1.0 serves one way only needs two panels. */
  function followInOnePanel(index: PanelIndex): void {
    const pair = pairOf(index)
    // Languages that it doesn't know at all bring another model.
    if (!isPairSupported(pair, '1.0') || isPairBidirectionalForModel(pair, '1.0')) {
      setPair(otherThan(index), reverseLangPair(pair))
      return
    }
    state.channelMode.value = 'dual'
    userConfig.setSingleChannelIndex(-1)
    showWarning('language.notBidirectionalSwitchToDualChannel')
    follow(index)
  }

  function followAndTell(index: PanelIndex): void {
    if (follow(index)) showInfo('language.channelsMustUseSameModelTip')
  }

  /** Model 1.0 may serve the languages that were chosen and not their reverse. */
  const getPanelServedByV10 = (): PanelIndex => (isPairSupported(pairOf(chosen), '1.0') ? chosen : 0)

  const followOneWay = (index: PanelIndex): boolean =>
    setPair(
      otherThan(index),
      controller.getSafeOneWaySecondaryLanguagePair(pairOf(index), pairOf(otherThan(index))),
    )

  return {
    setTransLang(index: number, pair: string): void {
      if (index !== 0 && index !== 1) return
      chosen = index
      setPair(index, pair)
      const other = otherThan(index)
      if (state.localTranslationMode.value === 'one_way') followOneWay(index)
      else if (!isOneDirectionalModel(state.selectedModel.value)) setPair(other, reverseLangPair(pair))
      else if (state.channelMode.value === 'single') followInOnePanel(index)
      else if (!isPairSupported(pairOf(other), '1.0')) followAndTell(index)
    },

    /** The languages that a choice of model is meant for. */
    getChosenPair: (): string => pairOf(state.localTranslationMode.value === 'pair' ? chosen : 0),

    /** After a change of model the other panel follows the one that was chosen last. */
    followModel(): void {
      if (state.channelInfoList.value.length < 2) return
      if (state.localTranslationMode.value === 'one_way') {
        // The reverse of a detected source would be a pair that translates into "auto".
        if (!controller.reconcileOneWayAutoSelectionWithCatalog()) followOneWay(0)
      } else if (!isOneDirectionalModel(state.selectedModel.value)) {
        setPair(otherThan(chosen), reverseLangPair(pairOf(chosen)))
      } else if (state.channelMode.value === 'single') followInOnePanel(getPanelServedByV10())
      else followAndTell(getPanelServedByV10())
    },
  }
}
