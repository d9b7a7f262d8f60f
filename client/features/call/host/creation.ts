import { CallLinkBusinessCode } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import type { MessageKey } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, callLinkErrorKey, microphoneErrorKey } from '../api/failures'
import { getCallLinkModels } from '../voices/models'
import { endSessionQuietly } from './ending'
import type { HostState } from './state'

/** The other codes speak of a link, which the host has not got yet. */
const TOLD: readonly unknown[] = [CallLinkBusinessCode.ACTIVE_EXISTS, CallLinkBusinessCode.DISABLED]

const creationErrorKey = (error: unknown): MessageKey =>
  TOLD.includes(businessCodeOf(error)) ? callLinkErrorKey(error) : 'callLink.errorGeneric'

/** The microphone comes first: nobody is invited to a call in which the host can't speak. */
export function createCreation(host: HostState, microphoneId: () => string): () => Promise<void> {
  const { runtime, preferences, busyAction, errorKey } = host

  function fail(isCurrent: IsCurrent, key: MessageKey): void {
    if (!isCurrent()) return
    runtime.releaseMicrophone()
    errorKey.value = key
    busyAction.value = false
  }

  async function openSession(isCurrent: IsCurrent, hostLang: string, guestLang: string): Promise<void> {
    const session = await callLinkApi.createSession(hostLang, guestLang)
    if (!isCurrent()) return endSessionQuietly(session.callCode)
    Object.assign(host.starts, { failed: 0, wasSent: false })
    host.session.value = session
    host.stage.value = 'waiting'
    host.inviteVisible.value = true
    busyAction.value = false
  }

  return async function createCall() {
    const { hostLang, guestLang } = preferences
    if (!host.isAt('setup', 'ended')) return
    if (hostLang === guestLang || getCallLinkModels(hostLang, guestLang).length === 0) {
      errorKey.value = 'language.noModelSupportsThisLanguagePair'
      return
    }
    const isCurrent = host.actions.begin()
    errorKey.value = ''
    busyAction.value = true
    runtime.reset({ preserveMute: true })
    runtime.unlockPlayback()
    try {
      await runtime.prepareMicrophone(microphoneId() || null)
    } catch (error) {
      return fail(isCurrent, microphoneErrorKey(error))
    }
    if (!isCurrent()) return
    await openSession(isCurrent, hostLang, guestLang).catch((error: unknown) =>
      fail(isCurrent, creationErrorKey(error)),
    )
  }
}
