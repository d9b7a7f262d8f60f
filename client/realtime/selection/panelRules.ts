/** Keeps the second panel on a pair that goes with the first one and the model. */
import { reverseLangPair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import type { ModeSelectionController } from '../launch/modeSelection'
import type { SelectionState } from '../launch/selectionState'
import type { MessageKey } from '@/locales'
import { getFollowingPair, isOneDirectionalModel, isPairSupported } from './pairChoice'

export interface PanelRulesOptions {
  readonly state: SelectionState
  readonly controller: Pick<
    ModeSelectionController,
    'getSafeOneWaySecondaryLanguagePair' | 'reconcileOneWayAutoSelectionWithCatalog'
  >
  showWarning(key: MessageKey): void
  showInfo(key: MessageKey): void
}

type PanelIndex = 0 | 1

const otherThan = (index: PanelIndex): PanelIndex => (index === 0 ? 1 : 0)

export function createPanelRules({ state, controller, showWarning, showInfo }: PanelRulesOptions) {
  const pairOf = (index: PanelIndex): string => state.channelInfoList.value[index]?.langPair ?? ''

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
    if (isPairBidirectionalForModel(pair, '1.0')) {
      setPair(otherThan(index), reverseLangPair(pair))
      return
    }
    state.channelMode.value = 'dual'
    showWarning('language.notBidirectionalSwitchToDualChannel')
    follow(index)
  }

  function followAndTell(index: PanelIndex): void {
    if (follow(index)) showInfo('language.channelsMustUseSameModelTip')
  }

  const followOneWay = (index: PanelIndex): boolean =>
    setPair(
      otherThan(index),
      controller.getSafeOneWaySecondaryLanguagePair(pairOf(index), pairOf(otherThan(index))),
    )

  return {
    setTransLang(index: number, pair: string): void {
      if (index !== 0 && index !== 1) return
      setPair(index, pair)
      const other = otherThan(index)
      if (state.localTranslationMode.value === 'one_way') followOneWay(index)
      else if (!isOneDirectionalModel(state.selectedModel.value)) setPair(other, reverseLangPair(pair))
      else if (state.channelMode.value === 'single') followInOnePanel(index)
      else if (!isPairSupported(pairOf(other), '1.0')) followAndTell(index)
    },

    /** After a change of model the second panel follows the first. */
    followModel(): void {
      if (state.channelInfoList.value.length < 2) return
      if (state.localTranslationMode.value === 'one_way') {
        // The reverse of a detected source would be a pair that translates into "auto".
        if (!controller.reconcileOneWayAutoSelectionWithCatalog()) followOneWay(0)
      } else if (!isOneDirectionalModel(state.selectedModel.value)) setPair(1, reverseLangPair(pairOf(0)))
      else if (state.channelMode.value === 'single') followInOnePanel(0)
      else followAndTell(0)
    },
  }
}
