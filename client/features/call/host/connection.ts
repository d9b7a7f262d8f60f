/** Opens the host's socket and asks for the start: to answer a call, or to take one up again. */
import { type CallLinkSession, toCallroomId } from '@shared/service/call'
import { CALL_HOST_SOCKET_PATH } from '@shared/service/callSocket'
import type { IsCurrent } from '@shared/util/latest'
import { answerOr, withinTime } from '@shared/util/time'
import { readCredentials } from '@/core/credentials'
import { getCurrentWsBaseUrl } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import { getSpeechShareTranslationMode } from '@/realtime/catalogue'
import { resolveRealtimeLaunch } from '@/realtime/launch'
import { ANSWER_LIMIT_MS } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import { randomId } from '../api/randomId'
import { loadCallLinkTtsCatalog } from '../voices/catalog'
import { CALL_SCENARIO, type CallModelChoice, resolveCallLinkModel } from '../voices/models'
import type { HostState } from './state'

/** Without the voices the call begins all the same, and the service finds some. */
const VOICES_LIMIT_MS = 3000

/** True when the socket has opened. Never fails. */
export type ConnectHost = (isCurrent: IsCurrent, taskId?: number) => Promise<boolean>

/**
 * Used for the launch and for the start message, so both name the same languages. A host with 'zh'
 * and a guest with 'en' give the source 'zh', the target 'en' and the pair 'zh-en'.
 */
const languagesOf = ({ hostLang, guestLang }: CallLinkSession) => ({
  modeCode: 'one_way' as const,
  sourceLang: hostLang,
  targetLangs: [guestLang],
  transLangList: [`${hostLang}-${guestLang}`],
})

const resolveLaunch = (call: CallLinkSession, { model, manual }: CallModelChoice, taskId?: number) =>
  resolveRealtimeLaunch(
    {
      ...languagesOf(call),
      scenarioCode: CALL_SCENARIO,
      preferredPublicModelCode: model,
      modelSelectionSource: manual ? 'manual' : 'default',
      translationMode: manual ? getSpeechShareTranslationMode(model) : undefined,
      taskId,
    },
    // Only a call whose line was lost has a task already.
    taskId !== undefined,
  )

/**
 * Leading slashes are stripped and one is put back, so 'a/b' and '//a/b' both end up as '/a/b'
 * after the base. Without a workspace the parameter is left out, not sent as the text 'null'.
 */
function socketUrl(endpoint: string, callCode: string, workspace: string | number | null): string {
  const query = new URLSearchParams({
    token: readCredentials().token ?? '',
    lang: getCurrentLocale(),
    callroom: toCallroomId(callCode),
    ...(workspace !== null && { enterpriseAccountId: String(workspace) }),
  })
  // Always as a path: appended without its slash it could name another host, which would get the token.
  return `${getCurrentWsBaseUrl()}/${endpoint.replace(/^\/+/, '')}?${query}`
}

export function createHostConnection(
  host: HostState,
  announceVoices: (call: CallLinkSession) => void,
): ConnectHost {
  const { runtime, session, preferences, activeModelCode } = host

  // A resumed call keeps the model it ran on, even if the preference has changed since. It is
  // passed on as a manual choice; only when no model is known does the preference decide.
  function chooseModel({ hostLang, guestLang }: CallLinkSession, isResumed: boolean): CallModelChoice {
    if (isResumed && activeModelCode.value) return { model: activeModelCode.value, manual: true }
    return resolveCallLinkModel(hostLang, guestLang, preferences.modelCode)
  }

  // Handed to the runtime as a callback. It reads activeModelCode, which connect must therefore
  // have set before.
  function start(call: CallLinkSession, launchToken: string | undefined, taskId?: number): void {
    announceVoices(call)
    const wasSent = runtime.send('start', {
      callCode: call.callCode,
      chineseScript: host.chineseScript.override.value ?? undefined,
      launchToken,
      taskId: taskId?.toString(),
      ...languagesOf(call),
      asrModel: activeModelCode.value,
      clientType: 'web',
      clientConnectionId: randomId(),
      uiLanguage: getCurrentLocale(),
    })
    // Once true it stays true: a later start that could not be sent does not hide that an earlier
    // one was.
    host.starts.wasSent ||= wasSent
  }

  // Without a model there is no attempt. Of the two things loaded side by side only the launch is
  // used here; the voice catalogue may take three seconds at most and then counts as null.
  async function connect(call: CallLinkSession, isCurrent: IsCurrent, taskId?: number): Promise<boolean> {
    const choice = chooseModel(call, taskId !== undefined)
    if (!choice.model) return false
    // Side by side: the guest is waiting.
    const [launch] = await Promise.all([
      withinTime(ANSWER_LIMIT_MS, resolveLaunch(call, choice, taskId)),
      answerOr(VOICES_LIMIT_MS, loadCallLinkTtsCatalog(), null),
    ])
    // Checked after the wait and before activeModelCode is written, because that state is shared
    // and an outdated attempt would overwrite the model of a newer one.
    if (!isCurrent()) return false
    // The model named by the launch wins over the one asked for, and a resumed call will start
    // from it.
    activeModelCode.value = launch.resolvedPublicModelCode || choice.model
    const url = socketUrl(launch.wsEndpoint || CALL_HOST_SOCKET_PATH, call.callCode, host.workspace.value)
    return runtime.connect(
      url,
      () => start(call, launch.launchToken, taskId),
      () => !isCurrent(),
    )
  }

  // Turns a missing session, and whatever is thrown on the way, into false, so callers have one
  // kind of failure to handle.
  return async (isCurrent, taskId) => {
    try {
      return session.value !== null && (await connect(session.value, isCurrent, taskId))
    } catch (error) {
      logFailure('The launch was not resolved', error)
      return false
    }
  }
}
