import { computed } from 'vue'
import { CallLinkBusinessCode, type CallLinkSession } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import type { MessageKey } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, callLinkErrorKey, microphoneErrorKey } from '../api/failures'
import { getCallLinkModels } from '../voices/models'
import { endSessionQuietly } from './ending'
import type { HostState } from './state'

/** The call that this tab holds. After a reload it is still here, and no other tab takes the call away. */
const HELD_CALL_KEY = 'callLink.hostCall'

/** The other codes speak of a link, which the host has not got yet. */
const TOLD: readonly unknown[] = [CallLinkBusinessCode.ACTIVE_EXISTS, CallLinkBusinessCode.DISABLED]

const creationErrorKey = (error: unknown): MessageKey =>
  TOLD.includes(businessCodeOf(error)) ? callLinkErrorKey(error) : 'callLink.errorGeneric'

export function createCreation(host: HostState, microphoneId: () => string) {
  const { runtime, preferences, busyAction, errorKey } = host

  function fail(isCurrent: IsCurrent, key: MessageKey): void {
    if (!isCurrent()) return
    runtime.releaseMicrophone()
    errorKey.value = key
    busyAction.value = false
  }

  function enter(session: CallLinkSession): void {
    // A call that has connected before is taken up by the first poll.
    Object.assign(host.starts, { failed: 0, wasSent: session.status === 'active' })
    host.session.value = session
    host.stage.value = 'waiting'
    host.inviteVisible.value = !session.guestJoined
    busyAction.value = false
  }

  async function createSession(isCurrent: IsCurrent, hostLang: string, guestLang: string): Promise<void> {
    const session = await callLinkApi.createSession(hostLang, guestLang)
    if (isCurrent()) enter(session)
    else endSessionQuietly(session.callCode)
  }

  async function findSession(isCurrent: IsCurrent, callCode: string): Promise<void> {
    const session = await callLinkApi.getCurrentSession(callCode)
    if (!isCurrent()) return
    if (session?.callCode === callCode && session.status !== 'ended') return enter(session)
    removeTabText(HELD_CALL_KEY)
    fail(isCurrent, 'callLink.errorEnded')
  }

  /** The microphone comes first: nobody is invited to a call in which the host can't speak. */
  async function begin(open: (isCurrent: IsCurrent) => Promise<void>): Promise<void> {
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
    await open(isCurrent).catch((error: unknown) => fail(isCurrent, creationErrorKey(error)))
  }

  host.during(['waiting', 'incoming', 'starting', 'live'], () => {
    writeTabMark(HELD_CALL_KEY, host.session.value?.callCode ?? '')
    return () => removeTabText(HELD_CALL_KEY)
  })

  return {
    async createCall(): Promise<void> {
      const { hostLang, guestLang } = preferences
      if (!host.isAt('setup', 'ended')) return
      if (hostLang === guestLang || getCallLinkModels(hostLang, guestLang).length === 0) {
        errorKey.value = 'language.noModelSupportsThisLanguagePair'
        return
      }
      await begin((isCurrent) => createSession(isCurrent, hostLang, guestLang))
    },

    /** Another call is in the way, and it is the one that a reload of this tab has left behind. */
    canReturnToCall: computed(
      () => errorKey.value === 'callLink.errorActiveExists' && readTabText(HELD_CALL_KEY) !== null,
    ),
    async returnToCall(): Promise<void> {
      const callCode = readTabText(HELD_CALL_KEY)
      if (callCode && host.isAt('setup', 'ended'))
        await begin((isCurrent) => findSession(isCurrent, callCode))
    },
  }
}
