/** What the controls of a panel's header do. Refusals are warnings that change nothing. */
import { toast } from '@/kit/toast'
import { AnalyticsEvent, trackAnalyticsEvent } from '@/core/analytics'
import { type TextDisplayMode, useUserConfigStore } from '@/core/deviceSettings'
import { t } from '@/locales'
import { isReversePair, reverseLangPair } from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'
import { neighbourSize } from './fontSizes'
import type { PanelState } from './usePanelState'

export function usePanelActions(panel: PanelState) {
  const task = useTransRecordStore()
  const userConfig = useUserConfigStore()
  const { props } = panel

  const isIdle = (): boolean => task.taskStatus === 'idle'

  // Viewers, presenters and multi-target tasks are turned away without a word, before the task's
  // status is looked at. The warning is for those who could change the pair if the task were idle.
  function changePair(pair: string): void {
    if (props.viewerReadonly || panel.isPresenter.value || panel.isMultiTarget.value) return
    if (isIdle()) task.setTransLang(props.index, pair)
    else toast.warning(t('translatePanel.cannotSwitchLanguageWhileTranslating'))
  }

  function changeModel(model: string, markUserSelection = true, translationMode = 'native'): void {
    if (isIdle()) task.setSelectedModel(model, { markUserSelection, translationMode })
    else toast.warning(t('model.cannotSwitchWhileRunning'))
  }

  const nextFontSize = (step: -1 | 1): number | undefined =>
    neighbourSize(panel.fontSizes, panel.fontSize.value, step)

  // `nextFontSize` gives undefined when there is no size to step to, and then nothing is saved.
  function changeFontSize(step: -1 | 1): void {
    const size = nextFontSize(step)
    if (size !== undefined) userConfig.updatePanelFontSize(props.index, size, panel.isSmallDevice)
  }

  function changeDisplayMode(mode: TextDisplayMode): void {
    // Tracked before the setting is written: `panel.displayMode` is worked out from that setting,
    // so afterwards `from_mode` would be the new mode. Both channel fields carry the same value
    // because this action leaves the number of panels alone.
    trackAnalyticsEvent(AnalyticsEvent.TEXT_DISPLAY_MODE_CHANGED, {
      from_mode: panel.displayMode.value,
      to_mode: mode,
      from_single_channel: panel.isSingle.value,
      to_single_channel: panel.isSingle.value,
    })
    userConfig.updatePanelTextDisplayMode(props.index, mode)
  }

  /** False when the two panels don't translate into each other, so that one can't show both. */
  function showOnePanel(): boolean {
    if (!task.canSwitchToSingleChannel) {
      toast.warning(t('translatePanel.cannotSwitchToSingleChannelNotReciprocal'))
      return false
    }
    // A split needs two panels, so the panel that stays falls back to 'mixed' before it stands
    // alone.
    if (panel.displayMode.value === 'split') userConfig.updatePanelTextDisplayMode(props.index, 'mixed')
    userConfig.setSingleChannelIndex(props.index)
    const { panels } = userConfig.config
    // Both channels are set from the first panel's saved pair, whichever panel stays: 'en-zh'
    // gives channel 0 'en-zh' and channel 1 'zh-en'.
    task.setTransLang(0, panels[0].languagePair)
    task.setTransLang(1, reverseLangPair(panels[0].languagePair))
    for (const index of [0, 1] as const) {
      // Speech options are handed over for both players, since one panel now stands for both
      // directions. A panel without saved options leaves its player as it is.
      if (panels[index].tts) task.getTtsSound(index).setTtsOptions(panels[index].tts)
    }
    task.setChannelMode('single')
    return true
  }

  function showTwoPanels(): void {
    const [first, second] = task.channelInfoList
    // Only a task under way that comes from one panel has its second channel put right: with
    // 'en-zh' first and anything but its reverse second, channel 1 becomes 'zh-en'. A missing
    // second channel is compared as an empty pair. An idle task keeps its pairs.
    if (
      panel.isSingle.value &&
      !isIdle() &&
      first &&
      !isReversePair(first.langPair, second?.langPair ?? '')
    ) {
      task.setTransLang(1, reverseLangPair(first.langPair))
    }
    // -1 stands for no single panel.
    userConfig.setSingleChannelIndex(-1)
    task.setChannelMode('dual')
  }

  function changeDiarization(isOn: boolean): void {
    if (!panel.isDiarizationOffered.value) return
    if (!isIdle()) {
      toast.warning(t('translatePanel.diarizationLockedDuringTask'))
      return
    }
    // The task is idle here, so `hasSpeakerLabels` is the saved setting itself. Asking for what is
    // already set neither writes nor shows a toast.
    if (isOn === panel.hasSpeakerLabels.value) return
    userConfig.setPanelDiarizationEnabled(props.index, isOn)
    toast.success(t(isOn ? 'translatePanel.diarizationEnabled' : 'translatePanel.diarizationDisabled'))
  }

  return {
    changePair,
    changeModel,
    nextFontSize,
    changeFontSize,
    changeDisplayMode,
    changeDiarization,
    showOnePanel,
    showTwoPanels,
    // A panel without a saved direction counts as not flipped, so its first flip stores true.
    flip: (): void => userConfig.updatePanelDirectionFlip(props.index, !panel.isFlipped.value),
  }
}
