/** What goes to the service with `start` and `resume`, and the address that it goes to. */
import type { Ref } from 'vue'
import { useUserConfigStore } from '@/core/config'
import { getClientInstanceId } from '@/core/credentials'
import { realtimeObservation } from '@/core/diagnostics'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '@/core/platform'
import { getCurrentWsBaseUrl } from '@/core/region'
import { useVersionStore } from '@/core/versions'
import { getCurrentLocale } from '@/locales'
import { normalizeModelCode } from '../../catalogue/modelCodes'
import { getModelWsEndpoint } from '../../catalogue/modelInfo'
import { createRealtimeLaunchResolver } from '../../launch/launchResolver'
import { buildModeStartFields } from '../../launch/modeFields'
import { getSpeechShareOwnerWsBase } from '../../launch/ownerEndpoints'
import type { PanelSelection } from '../../selection/panelSelection'
import { buildAiContextData } from './aiContext'
import { createTaskMessages } from './messages'
import { aiSettingsPort, keywordAssistantPort, personalizationPort, speechPort } from '../ports'
import { buildSocketUrl } from './socketAddress'
import type { TaskState } from '../state'
import type { TaskAccount } from '../account/taskAccount'

export interface TaskRequestsOptions {
  task: TaskState
  account: TaskAccount
  selection: PanelSelection
  chineseScript: Readonly<Ref<string | null>>
  audioPipeline(): string
}

/**
 * `options` keeps what isn't taken out by name: the script and the audio pipeline.
 */
export function createTaskRequests({ task, account, selection, ...options }: TaskRequestsOptions) {
  const versions = useVersionStore()
  const userConfig = useUserConfigStore()
  const flags = useClientFeatureFlagsStore()

  // The arrow functions look up refs and stores when a message is built. Passing the values
  // themselves would freeze the task ID, the languages and the settings as they were when the task
  // was set up.
  const messages = createTaskMessages({
    taskId: () => task.currentTaskId.value,
    chineseScript: () => options.chineseScript.value,
    transLangList: () => selection.transLangList.value,
    personalizationIntent: () => personalizationPort.contextEnabled(),
    uiLanguage: getCurrentLocale,
    // The settings give the raw knowledge, or null when no assistant is on. The keyword assistant
    // then gets it together with the task and the resume mode, and what it returns is what the
    // message carries. It is therefore called even when there is no knowledge from the settings.
    aiContextData: (mode) =>
      keywordAssistantPort.prepareRuntimeContext(
        buildAiContextData(aiSettingsPort, account.isInOrganisation()),
        task.currentTaskId.value,
        mode,
      ),
    // The web version stands in only when the full version string is null or undefined. With web
    // version 1.4 and build 7 it reads `v1.4(Build7)`.
    clientFields: () => ({
      clientType: versions.platform,
      clientVersion: versions.versionStrFull ?? `v${getWebVersion()}(Build${getWebBuildVersion()})`,
      webVersion: getWebVersion(),
      webVersionCode: getWebVersionCode(),
      webBuildVersion: getWebBuildVersion(),
      appVersion: versions.appVersionName,
      appVersionCode: versions.appVersionCode,
    }),
    clientInstanceId: getClientInstanceId,
    audioPipeline: options.audioPipeline,
    // All three must hold: the feature is available, the user has switched it on, and the model is
    // the one that is named here. The code is normalized first, so it must be compared in its
    // normalized form. `start` passes the model that the launch resolution chose, which may differ
    // from the one in the panel.
    isDiarizationWanted: (model) =>
      flags.isSpeakerDiarizationAvailable &&
      userConfig.getDiarizationEnabled() &&
      normalizeModelCode(model) === '1.1',
    diagnosticContext: () => realtimeObservation.context(),
    // Only the first channel gives the language pair; with no channels it is an empty string.
    modeFields: () =>
      buildModeStartFields({
        speechShareModeEnabled: selection.speechShareModeEnabled.value,
        isLocalMultiTargetMode: selection.isLocalMultiTargetMode.value,
        localTranslationMode: selection.localTranslationMode.value,
        sourceLang: selection.normalizedSpeechShareSourceLang.value,
        mainTargetLang: selection.normalizedSpeechShareMainTargetLang.value,
        audienceTargetLangs: selection.normalizedSpeechShareAudienceTargetLangs.value,
        langPair: selection.channelInfoList.value[0]?.langPair ?? '',
      }),
  })

  const { resolveRealtimeLaunchConfig } = createRealtimeLaunchResolver({
    ...selection,
    getClientInstanceId,
    refreshSpeechShareTtsCatalog: (force) => speechPort.refreshSpeechShareTtsCatalog(force),
  })

  // Worked out anew at each call, so a connection made later uses the token, region and workspace
  // of that time. The result contains the token and must stay out of logs.
  function getWsUrl(): string {
    const isPresentation = selection.speechShareModeEnabled.value
    // Outside a presentation the complete address is left empty, which makes `buildSocketUrl` join
    // base and endpoint. In a presentation a complete address wins; without one, the owner's base
    // is used if there is one, and otherwise the current region's. An empty resolved endpoint
    // falls back to that of the effective model.
    return buildSocketUrl({
      completeUrl: isPresentation ? selection.resolvedWsUrl.value : '',
      base: (isPresentation && getSpeechShareOwnerWsBase()) || getCurrentWsBaseUrl(),
      endpoint: selection.resolvedWsEndpoint.value || getModelWsEndpoint(selection.effectiveModelCode.value),
      token: account.auth.token,
      locale: getCurrentLocale(),
      accountId: account.workspace.accountId(),
    })
  }

  return {
    messages,
    getWsUrl,
    // The task ID is read at the call, not at setup. The resolver takes `onStage` before `owns`,
    // the other way round than here, so keep the order when changing either.
    resolveLaunch: (owns: () => boolean, onStage?: (stage: string) => void) =>
      resolveRealtimeLaunchConfig(task.currentTaskId.value, onStage, owns),
  }
}
