/*
 * Starts a call as host, takes up one that already runs, or ends the one that is in the way.
 * createCall and returnToCall both go through begin, which clears the last error, opens the
 * microphone and then hands over to createSession or findSession; these finish in enter or in
 * fail. One isCurrent from host.actions goes along that whole path, and after a wait it is asked
 * before the host's state is touched. callInTheWay holds the call that blocks a new one, and
 * returnToCall and endCallInTheWay work on it.
 */
import { CallLinkBusinessCode, type CallLinkSession } from '@shared/service/call'
import type { IsCurrent } from '@shared/util/latest'
import type { MessageKey } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { businessCodeOf, callLinkErrorKey, microphoneErrorKey } from '../api/failures'
import { getCallLinkModels } from '../voices/models'
import type { Ending } from './ending'
import { CALL_PHASES } from './phases'
import type { HostState } from './state'
import { holdCall } from './tabs'

const { ACTIVE_EXISTS, DISABLED } = CallLinkBusinessCode

/** The other codes speak of a link, which the host has not got yet. */
const creationErrorKey = (error: unknown): MessageKey =>
  businessCodeOf(error) === DISABLED ? callLinkErrorKey(error) : 'callLink.errorGeneric'

export function createCreation(
  host: HostState,
  { tellEnd, isBeingEnded, takeBackEnd, letGo }: Ending,
  microphoneId: () => string,
) {
  const { runtime, preferences, errorKey, callInTheWay } = host

  // An attempt that is no longer current changes nothing here, neither the message nor the stage.
  function fail(isCurrent: IsCurrent, key: MessageKey): void {
    if (!isCurrent()) return
    errorKey.value = key
    host.apply('refused')
  }

  function enter(session: CallLinkSession): void {
    // An end noted for this code would contradict the call that is entered now, so it is withdrawn
    // first.
    takeBackEnd(session.callCode)
    // A call that has connected before is taken up by the first poll.
    Object.assign(host.starts, { failed: 0, wasSent: session.status === 'active' })
    // Set before 'created' is applied: what runs during CALL_PHASES, such as holdCall below, reads
    // the code from host.session and would otherwise find none.
    host.session.value = session
    host.inviteVisible.value = !session.guestJoined
    host.apply('created')
  }

  async function createSession(isCurrent: IsCurrent, hostLang: string, guestLang: string): Promise<void> {
    try {
      const session = await callLinkApi.createSession(hostLang, guestLang)
      // A session that arrives too late exists at the service all the same. Its end is told there,
      // or it would stand in the way of the next call.
      if (isCurrent()) enter(session)
      else void tellEnd(session.callCode)
    } catch (error) {
      // Other errors go up to begin, which turns them into a message and puts the former call in
      // the way back.
      if (businessCodeOf(error) !== ACTIVE_EXISTS) throw error
      const found = await callLinkApi.getCurrentSession()
      // The host has hung up while the line was lost, and now it is back.
      if (found && isBeingEnded(found.callCode) && (await tellEnd(found.callCode)))
        return createSession(isCurrent, hostLang, guestLang)
      if (isCurrent()) callInTheWay.value = found
      fail(isCurrent, 'callLink.errorActiveExists')
    }
  }

  async function findSession(isCurrent: IsCurrent, callCode: string): Promise<void> {
    const session = await callLinkApi.getCurrentSession(callCode)
    if (!isCurrent()) return
    // An empty answer, another code and the status 'ended' all count as a call that is over.
    if (session?.callCode === callCode && session.status !== 'ended') enter(session)
    else fail(isCurrent, 'callLink.errorEnded')
  }

  /** The microphone comes first: nobody is invited to a call in which the host can't speak. */
  async function begin(open: (isCurrent: IsCurrent) => Promise<void>): Promise<void> {
    const isCurrent = host.actions.begin()
    // Kept for stayInSetup, since the field is emptied below: if the microphone fails on a return
    // to a call, that call is offered again.
    const inTheWay = callInTheWay.value
    /** Nothing has become of it, so another call goes on as before. */
    function stayInSetup(key: MessageKey): void {
      if (isCurrent()) callInTheWay.value = inTheWay
      fail(isCurrent, key)
    }
    errorKey.value = ''
    callInTheWay.value = null
    host.apply('create')
    runtime.reset({ preserveMute: true })
    // Comes before the first await, while the host's click still counts as a user gesture, to
    // which browsers may tie the start of sound.
    runtime.unlockPlayback()
    try {
      await runtime.prepareMicrophone(microphoneId() || null)
    } catch (error) {
      return stayInSetup(microphoneErrorKey(error))
    }
    if (!isCurrent()) return
    // What createSession and findSession report through fail does not come here; only what they
    // throw does.
    await open(isCurrent).catch((error: unknown) => stayInSetup(creationErrorKey(error)))
  }

  host.during(CALL_PHASES, () => holdCall(host.session.value?.callCode ?? '', letGo))

  return {
    async createCall(): Promise<void> {
      const { hostLang, guestLang } = preferences
      if (!host.isAt('setup', 'ended')) return
      // Checked before begin, so that a pair without a model leaves the stage, the microphone and
      // the call in the way as they are.
      if (hostLang === guestLang || getCallLinkModels(hostLang, guestLang).length === 0) {
        errorKey.value = 'language.noModelSupportsThisLanguagePair'
        return
      }
      await begin((isCurrent) => createSession(isCurrent, hostLang, guestLang))
    },

    async returnToCall(): Promise<void> {
      const call = callInTheWay.value
      if (!call || !host.isAt('setup', 'ended')) return
      // The code comes from the local `call`, because begin has emptied callInTheWay by the time
      // findSession runs.
      await begin((isCurrent) => findSession(isCurrent, call.callCode))
    },
    async endCallInTheWay(): Promise<void> {
      const call = callInTheWay.value
      if (!call) return
      // Emptied before the request, which also makes a findCallInTheWay that is still waiting drop
      // its older answer.
      callInTheWay.value = null
      errorKey.value = ''
      if (!(await tellEnd(call.callCode))) errorKey.value = 'callLink.errorGeneric'
    },
  }
}
