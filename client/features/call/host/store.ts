/*
 * Joins the parts of the host's side into one Pinia store. They work on one shared state: the
 * connection tells the service the voices, answering and recovery use that same connection, and
 * all ways out of a call run through one ending. The followers of the session, the recovery and
 * the account are set up for what they do on their own, so they must be created even where nothing
 * of them is returned.
 */
import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import { buildCallLink } from '../api/links'
import { buildCallMenuActions } from '../controls/menuActions'
import { useSecondClock } from '../controls/useSecondClock'
import { usePhoneModeSwitch } from '../mode/remembered'
import { isBeingRestored, secondsSince } from '../runtime/state'
import { followAccount } from './account'
import { createAnswering } from './answering'
import { createHostConnection } from './connection'
import { createCreation } from './creation'
import { createDiscovery } from './discovery'
import { createEnding } from './ending'
import { followSession } from './polling'
import { createRecovery } from './recovery'
import { createSetupMicrophone } from './setupMicrophone'
import { createHostState } from './state'
import { createHostVoices } from './voices'

/** The host's side of a call, from choosing the languages to its end. */
export const useCallLinkHostStore = defineStore('callLinkHost', () => {
  // A function and not a value, so that the watcher and the computed below follow the switch.
  const isPhoneModeOn = (): boolean => usePhoneModeSwitch().enabled
  const host = createHostState()
  const { runtime, stage, session, isInCall, chineseScript } = host
  const microphone = createSetupMicrophone(runtime, isPhoneModeOn)
  // Once the stage leaves 'live' the clock stands still, so a call hung up after 5 seconds still
  // shows 5 later on.
  const { now } = useSecondClock(() => stage.value === 'live' && !isBeingRestored(runtime))
  const voices = createHostVoices(host)
  const connect = createHostConnection(host, voices.announce)
  const ending = createEnding(host)
  followSession(host, ending)
  createRecovery(host, connect, ending)

  // Leaving the mode clears away a finished call, but touches no call in another stage. With the
  // sync flush this happens within the assignment itself, so the caller already finds the setup.
  watch(isPhoneModeOn, (isOn) => !isOn && host.isAt('ended') && ending.backToSetup(), { flush: 'sync' })

  return {
    runtime,
    preferences: host.preferences,
    stage,
    session,
    guestName: host.guestName,
    inviteVisible: host.inviteVisible,
    /** A call is being created. */
    busyAction: computed(() => host.isAt('creating')),
    errorKey: host.errorKey,
    callInTheWay: host.callInTheWay,
    isOutOfReach: host.isOutOfReach,
    /** A call that is over for the host still goes on at the service, which can't be reached. */
    isEndDelayed: ending.isEndDelayed,
    sendEndsOf: ending.sendEndsOf,
    recordToOpen: ending.recordToOpen,
    activeModelCode: host.activeModelCode,
    phoneModeEnabled: computed(isPhoneModeOn),
    isBusy: host.isBusy,
    isInCall,
    isActioningStatus: computed(
      () => stage.value === 'starting' || (isInCall.value && runtime.taskId === null),
    ),
    elapsedSeconds: computed(() =>
      ['live', 'ending', 'ended'].includes(stage.value) ? secondsSince(runtime.callStartedAt, now.value) : 0,
    ),
    shareUrl: computed(() => (session.value ? buildCallLink(session.value.callCode) : '')),
    /** Of the microphone being chosen, later of the call. */
    inputLevel: computed(() => (runtime.micActive ? runtime.inputLevel : microphone.setupInputLevel.value)),
    menuActions: computed(() => buildCallMenuActions(isInCall.value, runtime.micMuted)),

    chineseScriptOverride: chineseScript.override,
    savingChineseScript: chineseScript.saving,
    setChineseScript: chineseScript.setScript,
    ...microphone,
    ...voices.exposed,

    ...createCreation(host, ending, () => microphone.setupMicrophoneId.value),
    findCallInTheWay: createDiscovery(host, ending),
    answer: createAnswering(host, connect, ending),
    // Cancelling and declining each belong to one fixed stage, while hanging up passes whatever
    // stage holds at the press.
    cancelCall: () => ending.endFrom('waiting'),
    decline: () => ending.endFrom('incoming'),
    hangUp: () => ending.endFrom(stage.value),
    backToSetup: ending.backToSetup,
    blockIfCallBusy: followAccount(host, ending),
  }
})

/**
 * Derived from the store, so the type follows what the setup function returns.
 */
export type CallLinkHostStore = ReturnType<typeof useCallLinkHostStore>
