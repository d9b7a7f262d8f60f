/** What `start` and `resume` tell the service. Fields keep the order in which the service lists them. */
import type { SentData } from '@shared/service/liveSocket'
import { getClientInstanceId } from '@/core/credentials'
import { realtimeObservation } from '@/core/diagnostics'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { getCurrentLocale } from '@/locales'
import { normalizeModelCode } from '../../catalogue/modelCodes'
import { buildModeStartFields } from '../../launch/modeFields'
import type { TaskChoice } from '../choice'
import { aiSettingsPort, keywordAssistantPort, personalizationPort, type AiSettingsPort } from '../ports'
import type { TaskSession } from '../session'
import type { AiContextData, KeywordResumeMode, KnowledgeBaseType } from '../types'

/** What the launch resolution decided for this start or resume. */
export interface TaskLaunch {
  /**
   * Sent as `asrModel`; `start` also normalises it to decide whether diarization applies.
   */
  resolvedPublicModelCode: string
  translationMode: string
  launchToken?: string
}

/**
 * True in exactly the cases where `buildAiContextData` returns an object, so the two conditions
 * have to change together.
 */
export const hasAiAssistant = (settings: AiSettingsPort, isInOrganisation: boolean): boolean =>
  settings.aiAssistantEnabled() || (isInOrganisation && settings.enterpriseEnabled())

/** What the AI assistant tells the service: the person's own knowledge, the organisation's, or both. */
export function buildAiContextData(
  settings: AiSettingsPort,
  isInOrganisation: boolean,
): AiContextData | null {
  // The switches are read once, so both joined texts and the type below rest on the same answer.
  const isPersonal = settings.aiAssistantEnabled()
  const isShared = isInOrganisation && settings.enterpriseEnabled()
  // Null means that no assistant is on. An assistant that is on but has no texts still yields an
  // object, with empty strings.
  if (!isPersonal && !isShared) return null
  // A side that is switched off gives `false` and an empty text is falsy too, so the filter drops
  // both and leaves no stray separator: own '' and shared 'Babbage' give 'Babbage', not
  // ',Babbage'.
  const join = (own: string, shared: string, separator: string): string =>
    [isPersonal && own, isShared && shared].filter(Boolean).join(separator)
  // The type follows the switches and not the texts: with both sides on it is 'merged' even when
  // one side has no keywords. 'personal' is the right default because the return above has ruled
  // out that both are off.
  let knowledgeBaseType: KnowledgeBaseType = 'personal'
  if (isShared) knowledgeBaseType = isPersonal ? 'merged' : 'enterprise'
  return {
    keywords: join(settings.aiKeywords(), settings.enterpriseKeywords(), ','),
    context: join(settings.context(), settings.enterpriseContext(), '\n'),
    knowledgeBaseType,
  }
}

/**
 * Each message is built when it is asked for, from the values that the refs and stores hold at
 * that moment. `audioPipeline` is a function for the same reason: the pipeline is settled only
 * after this factory has run, shortly before `start` is built.
 */
export function createTaskMessages(
  { task, account, userConfig }: TaskSession,
  { selection, script }: TaskChoice,
  audioPipeline: () => string,
) {
  const versions = useVersionStore()
  const flags = useClientFeatureFlagsStore()

  // All three must hold: the feature flag, the user's own setting and a model whose normalised
  // code is '1.1'. Only `start` sends the answer.
  const isDiarizationWanted = (publicModelCode: string): boolean =>
    flags.isSpeakerDiarizationAvailable &&
    userConfig.getDiarizationEnabled() &&
    normalizeModelCode(publicModelCode) === '1.1'

  // Only `start` carries these. The fallback text applies when the full version is null or
  // undefined: web version 2.3.0 with build 45 gives 'v2.3.0(Build45)'.
  const clientFields = () => ({
    clientType: versions.platform,
    clientVersion: versions.versionStrFull ?? `v${getWebVersion()}(Build${getWebBuildVersion()})`,
    webVersion: getWebVersion(),
    webVersionCode: getWebVersionCode(),
    webBuildVersion: getWebBuildVersion(),
    appVersion: versions.appVersionName,
    appVersionCode: versions.appVersionCode,
  })

  // `start` and `resume` spread these fields last, so where the mode fields share a name with an
  // earlier field, the mode's value wins. Without any channel the language pair is an empty
  // string.
  const buildRuntimeStartFields = () => ({
    diagnosticContext: realtimeObservation.context(),
    keywordAssistantSupported: true,
    ...buildModeStartFields({
      speechShareModeEnabled: selection.speechShareModeEnabled.value,
      isLocalMultiTargetMode: selection.isLocalMultiTargetMode.value,
      localTranslationMode: selection.localTranslationMode.value,
      sourceLang: selection.normalizedSpeechShareSourceLang.value,
      mainTargetLang: selection.normalizedSpeechShareMainTargetLang.value,
      audienceTargetLangs: selection.normalizedSpeechShareAudienceTargetLangs.value,
      langPair: selection.channelInfoList.value[0]?.langPair ?? '',
    }),
  })

  const launchFields = (launch: TaskLaunch) => ({
    asrModel: launch.resolvedPublicModelCode,
    translationMode: launch.translationMode,
    launchToken: launch.launchToken,
  })

  // The AI context, or null, goes through the keyword assistant together with the task id and the
  // mode. `start` passes 'refresh', a drain passes 'preserve', and a plain resume passes what its
  // caller chose.
  const personalFields = (mode: KeywordResumeMode) => ({
    personalizationIntent: personalizationPort.contextEnabled(),
    uiLanguage: getCurrentLocale(),
    aiContextData: keywordAssistantPort.prepareRuntimeContext(
      buildAiContextData(aiSettingsPort, account.isInOrganisation()),
      task.currentTaskId.value,
      mode,
    ),
  })

  return {
    // The language list is copied, so a later change of the selection cannot alter a message that
    // has already been built. The diarization choice and `asrModel` come from the same launch and
    // therefore agree.
    start: (launch: TaskLaunch) => ({
      chineseScript: script.override.value ?? undefined,
      transLangList: [...selection.transLangList.value],
      taskId: task.currentTaskId.value,
      vocabularyId: null,
      ...personalFields('refresh'),
      ...clientFields(),
      clientInstanceId: getClientInstanceId(),
      sonioxAudioPipeline: audioPipeline(),
      diarizationEnabled: isDiarizationWanted(launch.resolvedPublicModelCode),
      ...launchFields(launch),
      ...buildRuntimeStartFields(),
    }),
    // Script, client versions and diarization are not repeated here. A phone session leaves the
    // pipeline undefined, and then `audioPipeline` is not even called.
    resume: (launch: TaskLaunch, mode: KeywordResumeMode, isPhoneSession = false) => ({
      transLangList: [...selection.transLangList.value],
      taskId: task.currentTaskId.value,
      clientInstanceId: getClientInstanceId(),
      sonioxAudioPipeline: isPhoneSession ? undefined : audioPipeline(),
      ...personalFields(mode),
      keywordResumeMode: mode,
      ...launchFields(launch),
      ...buildRuntimeStartFields(),
    }),
    /** After a drain the pipeline is not up for discussion. */
    drainResume: (launch: TaskLaunch) => ({
      transLangList: [...selection.transLangList.value],
      taskId: task.currentTaskId.value,
      clientInstanceId: getClientInstanceId(),
      ...launchFields(launch),
      ...buildRuntimeStartFields(),
      keywordResumeMode: 'preserve' as const,
      ...personalFields('preserve'),
    }),
  } satisfies Record<string, (...given: never[]) => SentData<'start' | 'resume'>>
}
