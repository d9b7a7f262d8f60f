/** What the service says on a viewer's socket. A message that can't be read changes nothing. */
import * as v from 'valibot'
import { publicSession } from '@shared/service/share'
import { speakerState, viewerCount } from '@shared/service/shareSocket'
import { fieldsOf } from '@shared/util/record'
import { t } from '@/locales'
import { parseResultSegment, type ResultSegment } from '@/realtime/results'
import { WsAction } from '@shared/service/socketActions'
import type { MessageHandler } from '@/realtime/line'
import type { ViewerSpeech } from '../speech/viewerSpeech'
import type { ViewerSpeakers } from '../transcript/viewerSpeakers'
import type { ViewerTranscript } from '../transcript/viewerTranscript'
import type { ViewerState } from './state'

/**
 * Typed as unknown so that includes accepts a value from a message that nobody has checked.
 */
const DRAINING: readonly unknown[] = ['server_draining', 'server_draining_soft']

export interface MessageReaders {
  state: ViewerState
  transcript: ViewerTranscript
  speakers: ViewerSpeakers
  speech: ViewerSpeech
  onDraining(): void
}

/**
 * Wraps a reader so that it gets only data that fits the schema. safeParse reports a mismatch
 * instead of throwing, so a bad message costs a warning and the socket's other messages go on.
 */
const checked =
  <Schema extends v.GenericSchema>(
    schema: Schema,
    take: (data: v.InferOutput<Schema>) => void,
  ): MessageHandler =>
  (data) => {
    const { success, output } = v.safeParse(schema, data)
    if (success) take(output)
    else console.warn('[SpeechShareViewer] dropped a malformed message')
  }

export function createMessageHandlers({ state, transcript, speakers, speech, onDraining }: MessageReaders) {
  // For recognised and translated segments alike: the clock is moved on before the segment is
  // handed over, and one that can't be parsed does neither.
  const result =
    (take: (segment: ResultSegment) => void): MessageHandler =>
    (data) => {
      const segment = parseResultSegment(data)
      if (!segment) return
      // Takes the best time that the segment has, in milliseconds, and rounds up to whole seconds:
      // an endMs of 61200 gives 62. A segment without times gives 0.
      state.clock.advanceTo(Math.ceil((segment.endMs ?? segment.startMs ?? segment.beginTime ?? 0) / 1000))
      take(segment)
    }

  return new Map<WsAction, MessageHandler>([
    [WsAction.SHARE_STATUS, checked(publicSession, state.adopt)],
    [
      WsAction.SHARE_VIEWER_COUNT,
      checked(viewerCount, ({ viewerCount: count, viewerPeak = count }) => {
        // A new object is needed because the session is a shallowRef, which doesn't notice a
        // changed field. Before a session is known the count is dropped, and a message without a
        // peak takes the count as the peak.
        state.session.value &&= { ...state.session.value, viewerCount: count, viewerPeak }
      }),
    ],
    [WsAction.SHARE_SPEAKER_STATE, checked(speakerState, speakers.applyMessage)],
    [
      WsAction.ASR,
      result((segment) => {
        // Speech is told of recognised words only here; a translation goes to the transcript
        // alone.
        transcript.applyViewerAsr(segment)
        speech.noteRecognisedSpeech()
      }),
    ],
    [WsAction.TRANSLATION, result(transcript.applyViewerTranslation)],
    [WsAction.TTS_AUDIO, speech.applyViewerTtsAudio],
    [
      WsAction.ERROR,
      (error) => {
        // The error may be a bare string or an object with msg. An empty text, or one that is no
        // string, falls back to the general message.
        const text = typeof error === 'string' ? error : fieldsOf(error).msg
        state.connectionError.value =
          (typeof text === 'string' && text) || t('speechShare.viewerConnectionError')
      },
    ],
    [
      WsAction.SYSTEM_NOTIFICATION,
      (notice) => {
        // The mark may stand in type, in message or be the notice itself. The first that isn't
        // null or undefined decides, so a type of another kind hides a draining message.
        const { type, message } = fieldsOf(notice)
        if (DRAINING.includes(type ?? message ?? notice)) onDraining()
      },
    ],
  ])
}
