/** What one panel shows and how, worked out from the task, the user's settings and the panel's host. */
import { computed, inject, type InjectionKey, provide } from 'vue'
import { type TextDisplayMode, useUserConfigStore } from '@/core/deviceSettings'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { isMobile } from '@/core/platform'
import { t } from '@/locales'
import { getModelDisplayName, normalizeModelCode, parseLangPair } from '@/realtime/catalogue'
import { getSentenceRevisionIndex } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { useSpokenReading } from '../reading/useSpokenReading'
import { usePanelChineseScript } from '../text/panelChineseScript'
import { DEFAULT_FONT_SIZE, DESKTOP_FONT_SIZES, MOBILE_FONT_SIZES, SHOWN_SMALLER_BY_PX } from './fontSizes'
import { oncePerFrame } from './oncePerFrame'
import type { PanelProps } from './panelProps'
import { useTranscriptSource } from './transcriptSource'

export type PanelState = ReturnType<typeof createPanelState>

const PANEL: InjectionKey<PanelState> = Symbol('transcriptPanel')

/**
 * Has to be called during a component's setup, since the transcript source is injected. Most of
 * what it returns are refs in a plain object, to be read with `.value`; `isSmallDevice` and
 * `fontSizes` are fixed when it is called.
 */
export function createPanelState(props: PanelProps) {
  const task = useTransRecordStore()
  const transcript = useTranscriptSource()
  const userConfig = useUserConfigStore()
  const flags = useClientFeatureFlagsStore()
  /** A window that is made narrow later keeps its sizes. */
  const isSmallDevice = isMobile()
  const device = isSmallDevice ? 'mobile' : 'desktop'

  // A viewer's own task may be in either of these modes. That must not change the panel in which
  // they follow somebody else, hence the check in both.
  const isPresenter = computed(() => !props.viewerReadonly && task.speechShareModeEnabled)
  const isMultiTarget = computed(() => !props.viewerReadonly && task.isLocalMultiTargetMode)
  const isSingle = computed(() => props.viewerReadonly || task.isSingleChannel)
  // Only the first panel takes the main pair of a shared or multi-target task. The second keeps
  // the pair of its own channel.
  const sharesMainPair = computed(() => props.index === 0 && (isPresenter.value || isMultiTarget.value))

  // Empty as long as the task has no channel for this panel.
  const channelPair = computed(() =>
    props.viewerReadonly ? props.initTransLang : (task.channelInfoList[props.index]?.langPair ?? ''),
  )
  const panelPair = computed(() => (sharesMainPair.value ? task.speechShareMainLangPair : channelPair.value))

  // Chosen by the user's own channel mode, for viewers too. That is why a viewer can meet a saved
  // 'split', which `displayMode` turns into 'mixed'.
  const settings = computed(() => userConfig.getPanelConfig(props.index, userConfig.isSingleChannelMode()))
  const displayMode = computed<TextDisplayMode>(() => {
    const mode = settings.value?.textDisplayMode ?? 'mixed'
    // A viewer has one panel, also when their own tasks have two.
    return props.viewerReadonly && mode === 'split' ? 'mixed' : mode
  })
  // Sizes are saved apart for mobile and desktop. A missing one, NaN or anything that isn't a
  // number gives the device's default, so `textSize` can subtract from it.
  const fontSize = computed(() => {
    const size = settings.value?.fontSize?.[device]
    return typeof size === 'number' && Number.isFinite(size) ? size : DEFAULT_FONT_SIZE[device]
  })

  const isDiarizationOffered = computed(() => !props.viewerReadonly && flags.isSpeakerDiarizationAvailable)
  // Viewers are told whether there are labels. For a host the saved setting counts while the task
  // is idle; after that it is what the task runs with, so the panel doesn't promise labels that
  // the running task lacks.
  const hasSpeakerLabels = computed(() => {
    if (props.viewerReadonly) return props.viewerSpeakerLabelsEnabled === true
    if (!isDiarizationOffered.value) return false
    return task.taskStatus === 'idle'
      ? userConfig.getPanelDiarizationEnabled(props.index)
      : task.activeDiarizationEnabled === true
  })

  /** The newest sentence while it is being spoken. There is one in the whole task. */
  const hearingKey = oncePerFrame(() => {
    const { sentenceList } = transcript
    // Read only to depend on it: a change marked inside a sentence, such as its end, has to run
    // this again even though the list is the same object.
    void getSentenceRevisionIndex(sentenceList).revision
    const newest = sentenceList.at(-1)
    const isLive = props.viewerReadonly ? props.viewerPlaybackActive : task.taskStatus === 'running'
    // Only the last sentence counts, also when an earlier one is still open. Once it has ended
    // there is no key until the next sentence begins.
    const isHeard = isLive && newest?.source && !newest.source.sentenceEnd
    return isHeard ? newest.key : null
  })

  const { script } = usePanelChineseScript()

  return {
    props,
    transcript,
    isPresenter,
    isMultiTarget,
    panelPair,
    displayMode,
    isSmallDevice,
    fontSize,
    fontSizes: isSmallDevice ? MOBILE_FONT_SIZES : DESKTOP_FONT_SIZES,
    textSize: computed(() => fontSize.value - SHOWN_SMALLER_BY_PX),
    isFlipped: computed(() => settings.value?.isDirectionFlip ?? false),
    isSingle,
    /** Two panes, one above or beside the other. */
    isSplit: computed(() => displayMode.value === 'split' && !isSingle.value),
    showsSourcePane: computed(() => settings.value?.showSource ?? true),
    isDiarizationOffered,
    hasSpeakerLabels,
    hasPinyin: computed(() => userConfig.config.global.showChinesePinyin && !props.viewerReadonly),
    audienceLangs: computed(() => task.normalizedSpeechShareAudienceTargetLangs),
    hearingKey,
    script,
    reading: useSpokenReading({ props, transcript, isPresenter, panelPair, script }),
    pairLanguages: computed(() => parseLangPair(panelPair.value) ?? (['', ''] as const)),
    modelLabel: computed(() => {
      // A model without a display name is shown by its code.
      const code = normalizeModelCode(task.selectedModel)
      return t('translatePanel.currentModelWithEnglish', { model: getModelDisplayName(code) || code })
    }),
  }
}

/**
 * Call it in the setup of the panel's root component and use the state it returns there: `inject`
 * looks only at ancestors, so `usePanel` in that same component wouldn't find what it provides.
 */
export function providePanelState(props: PanelProps): PanelState {
  const state = createPanelState(props)
  provide(PANEL, state)
  return state
}

/** The state of the panel around the caller. */
export function usePanel(): PanelState {
  // Without a provider `inject` gives undefined. Throwing here names the cause, where a later read
  // of a missing field would not.
  const panel = inject(PANEL)
  if (!panel) throw new Error('Used outside a transcript panel')
  return panel
}
