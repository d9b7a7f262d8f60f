/** Follows somebody else's presentation: its status, its words and its speech, for as long as the caller lives. */
import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, watch } from 'vue'
import { announceMeeting } from '@/core/meeting'
import { watchLineReturn } from '@/core/socket'
import { refreshSpeechShareTtsCatalog } from '@/features/speech'
import { WsAction } from '@shared/service/socketActions'
import { useWebsocket } from '@/realtime/line'
import { isShareEnded } from '../api/shareRules'
import { createConnection, VIEWER_ROLE } from './session/viewerConnection'
import { createViewerLanguage } from './session/language'
import { createMessageHandlers } from './session/viewerMessages'
import { createPolling } from './session/polling'
import { createViewerState } from './session/state'
import type { Visit } from './session/visit'
import { createViewerSpeech } from './speech/viewerSpeech'
import { createViewerSpeakers } from './transcript/viewerSpeakers'
import { createViewerTranscript } from './transcript/viewerTranscript'

export function useSpeechShareViewer() {
  const socket = useWebsocket({ connectionRole: VIEWER_ROLE })
  const state = createViewerState()
  const { session, status, viewerEntered, invalidShare, connectionError } = state
  const language = createViewerLanguage(session)
  const { selectedTargetLang, viewerPair } = language

  const viewerSpeakerLabelsEnabled = computed(() => session.value?.diarizationEnabled === true)
  const transcript = createViewerTranscript({ ...language, speakerOf: (one) => speakers.speakerOf(one) })
  const speakers = createViewerSpeakers({ socket, transcript, isEnabled: viewerSpeakerLabelsEnabled })
  const speech = createViewerSpeech({ language: selectedTargetLang, isWatching: state.isWatching, status })

  const handlers = createMessageHandlers({ state, transcript, speakers, speech, onDraining })
  const connection = createConnection({ state, socket, listen, onMissed: transcript.noteGap })
  const polling = createPolling({
    state,
    isConnected: socket.isConnected,
    isRefused: connection.isRefused,
    onAnswer: connection.noteAnswer,
  })

  function listen(): void {
    for (const [action, handle] of handlers) {
      socket.on(action, (data) => {
        if (action !== WsAction.ERROR) connection.noteMessage()
        handle(data)
      })
    }
  }

  function onDraining(): void {
    if (state.isWatching.value) connection.replace('server_draining')
  }

  /** The transcript and the last status stay. */
  function disconnect(): void {
    state.endVisit()
    connection.close('speech-share-viewer-leave')
    speakers.stopAsking()
  }

  function reset(): void {
    disconnect()
    state.clear()
    transcript.reset()
    speakers.reset()
  }

  function beginVisit(shareCode: string): Visit {
    reset()
    // Text needn't wait for the voices: the subscription follows when they arrive.
    void refreshSpeechShareTtsCatalog(true)
    return state.beginVisit(shareCode)
  }

  /** A share that was left and is entered again keeps its text and its languages, and with them the viewer's choice. */
  function findVisit(shareCode: string): Visit {
    const { value: current } = state.visit
    if (current?.shareCode === shareCode) return current
    const wasLeft = !current && session.value?.shareCode === shareCode
    return wasLeft ? state.beginVisit(shareCode) : beginVisit(shareCode)
  }

  /** A look at the share before entering it; true when there is one. */
  async function loadPublicSession(shareCode: string): Promise<boolean> {
    const visit = beginVisit(shareCode)
    await state.look(visit).catch((error: unknown) => visit.isOver || state.fail(error))
    return !visit.isOver && session.value !== null
  }

  /** True once the socket is open. After a failure it goes on trying by itself. */
  async function connect(shareCode: string): Promise<boolean> {
    const previewed = state.visit.value
    const visit = findVisit(shareCode)
    if (visit === previewed && session.value) visit.trustLook()
    connection.close('speech-share-viewer-enter')
    connectionError.value = ''
    // Before any wait: the player is prepared while the user's click still counts.
    viewerEntered.value = true
    const isOpen = await connection.enter()
    if (!isOpen && !visit.isOver && (invalidShare.value || isShareEnded(status.value)))
      viewerEntered.value = false
    return isOpen
  }

  function onReturn(): void {
    if (document.hidden || !viewerEntered.value) return
    if (socket.isConnected.value) void speech.controls.recoverViewerTtsPlayback(true)
    if (socket.isConnected.value || status.value === 'finalizing') void polling.refreshPublicSessionNow()
  }

  /** Each new socket knows nothing of the viewer's choices. */
  watch([socket.isConnected, selectedTargetLang, speech.isOn], ([isConnected, targetLang, isOn]) => {
    if (!isConnected) return
    // The voices may have been out of reach when the viewer came.
    void refreshSpeechShareTtsCatalog()
    if (targetLang) socket.send(WsAction.SHARE_VIEWER_TARGET, { targetLang })
    socket.send(WsAction.TTS_SUBSCRIBE, { enabled: isOn, transTypes: isOn ? [viewerPair.value] : [] })
  })
  watch(
    () => socket.isConnected.value && status.value === 'active',
    (isLive) => isLive || transcript.keepUnfinished(),
    { flush: 'sync' },
  )
  watch(
    () => invalidShare.value || status.value === 'closed',
    (isOver) => isOver && connection.close('speech-share-viewer-session-ended'),
    { flush: 'sync' },
  )
  announceMeeting(() => (state.isWatching.value ? 'meeting' : null))
  useEventListener(document, 'visibilitychange', onReturn)
  onScopeDispose(watchLineReturn(connection.reconnectNow))
  onScopeDispose(disconnect)

  return {
    viewerEntered,
    session,
    connectionError,
    isReconnecting: connection.isReconnecting,
    invalidShare,
    awaitingEndedRecordGrant: state.awaitingEndedRecordGrant,
    elapsedSeconds: state.clock.elapsedSeconds,
    ...language,
    ...polling,
    ...speech.controls,
    sentenceList: transcript.sentenceList,
    textMap: transcript.textMap,
    hasText: computed(() => transcript.textMap.value.size > 0),
    viewerSpeakers: speakers.list,
    viewerSpeakerLabelsEnabled,
    loadPublicSession,
    connect,
    disconnect,
    reset,
    /** For a code that no share can have. */
    markInvalid: (): void => state.adopt(null),
  }
}

export type SpeechShareViewer = ReturnType<typeof useSpeechShareViewer>
