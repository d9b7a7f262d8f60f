/** The loudspeakers in a panel's header: which players they stand for, and what they show. */
import { getLanguageShortName } from '@/realtime/catalogue'
import { isTtsAvailableForLanguage } from '@/realtime/speech'
import { speechPort, useTransRecordStore } from '@/realtime/task'
import type { PanelIndex } from './panelProps'
import type { PanelState } from './usePanelState'

/**
 * One loudspeaker button, built afresh from the state by listSpeechEntries.
 */
export interface SpeechEntry {
  player: PanelIndex
  /** What it speaks. */
  language: string
  isPlayable: boolean
  /** Its settings open although its language can't be spoken. */
  opensAnyway?: boolean
  isOn: boolean
  /** The service is switching to the cloned voice. */
  isPending: boolean
  badge: string
  /** It could speak several languages, and none of them is chosen. */
  isUndecided?: boolean
}

type Task = ReturnType<typeof useTransRecordStore>

/**
 * With no player named, the switch counts for a multi-target panel whose cloned voice is enabled.
 * Otherwise it counts for the named player alone, so a pending 1 leaves player 0 unaffected.
 */
function isClonePending(task: Task, panel: PanelState, player: PanelIndex): boolean {
  if (!task.isVoiceCloneEnablePending) return false
  const pending = task.pendingVoiceClonePanelIndex
  if (pending === null) return panel.isMultiTarget.value && task.localMultiTargetVoiceCloneEnabled
  return player === pending
}

/**
 * Reads the panel's props instead of the task. An empty selection falls back to the second
 * language of the pair, and an undefined viewerTtsEnabled counts as off.
 */
function viewerEntry({ props, pairLanguages }: PanelState): SpeechEntry {
  const language = props.viewerSelectedTargetLang || pairLanguages.value[1]
  return {
    player: 0,
    language,
    isPlayable: speechPort.isSpeechShareTargetPlayable(language, true),
    isOn: props.viewerTtsEnabled === true,
    isPending: false,
    badge: getLanguageShortName(language),
  }
}

/**
 * Shows as off while the language can't be spoken, even if the server's speech is enabled. The
 * badge is blank during a voice switch.
 */
function presenterEntry(task: Task, isPending: boolean): SpeechEntry {
  const language = task.normalizedSpeechShareMainTargetLang
  const isPlayable = speechPort.isSpeechShareTargetPlayable(language, task.speechShareVoiceCloneEnabled)
  const isOn = isPlayable && task.speechShareServerTtsEnabled
  const badge = isPending ? '' : language
  return { player: 0, language, isPlayable, opensAnyway: true, isOn, isPending, badge }
}

/**
 * Playable as soon as one audience language can be spoken, whether or not one is chosen. An empty
 * language is what marks the entry as undecided.
 */
const multiTargetEntry = (task: Task, isPending: boolean): SpeechEntry => ({
  player: 0,
  language: task.normalizedLocalMultiTargetBroadcastTargetLang,
  isPlayable: task.normalizedSpeechShareAudienceTargetLangs.some((language) =>
    speechPort.isSpeechShareTargetPlayable(language, task.localMultiTargetVoiceCloneEnabled),
  ),
  isOn: task.localMultiTargetBroadcastActive,
  isPending,
  badge: task.normalizedLocalMultiTargetBroadcastTargetLang,
  isUndecided: task.normalizedLocalMultiTargetBroadcastTargetLang === '',
})

/**
 * The order of the checks decides: a read-only viewer comes before presenter and multi-target, and
 * the local channels are what remains.
 */
export function listSpeechEntries(panel: PanelState): SpeechEntry[] {
  const task = useTransRecordStore()
  if (panel.props.viewerReadonly) return [viewerEntry(panel)]
  if (panel.isPresenter.value) return [presenterEntry(task, isClonePending(task, panel, 0))]
  if (panel.isMultiTarget.value) return [multiTargetEntry(task, isClonePending(task, panel, 0))]

  const languagesOf = (channel: PanelIndex) => task.channelInfoList[channel]?.langPair.split('-') ?? []
  // For "zh-en" this is "en"; a missing channel or a pair without a second part also gives "en".
  const targetOf = (channel: PanelIndex): string => languagesOf(channel)[1] || 'en'
  const sourceBadge = (channel: PanelIndex) =>
    getLanguageShortName(languagesOf(channel)[0]?.slice(0, 2) ?? '')
  // Player and channel share an index: the language comes from the channel's pair, the sound
  // setting from the player.
  const entry = (player: PanelIndex, badge: string): SpeechEntry => ({
    player,
    language: targetOf(player),
    isPlayable: isTtsAvailableForLanguage(targetOf(player)),
    isOn: task.getTtsSound(player).ttsOptions.enabled,
    isPending: isClonePending(task, panel, player),
    badge,
  })
  // One-way translation needs player 0 alone, even in a single panel. With "en-zh" on channel 0
  // and "zh-en" on channel 1, the two-way case below puts player 1 first, speaking "en" under the
  // short name of channel 0's source.
  if (task.localTranslationMode === 'one_way') return [entry(0, targetOf(0))]
  // Each player speaks the language that the other channel hears.
  if (panel.isSingle.value) return [entry(1, sourceBadge(0)), entry(0, sourceBadge(1))]
  // A panel of its own channel has one loudspeaker, so no badge is needed to tell it apart.
  return [entry(panel.props.index, '')]
}
