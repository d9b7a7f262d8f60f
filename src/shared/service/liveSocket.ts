/** The messages of a live task's socket: for each action, the shape of its `data`. */
import * as v from 'valibot'
import { anything, id, list, nullish, object, optional } from './contract'
import type { ShareMessage, viewerMessages } from './shareSocket'
import type { WsAction } from './socketActions'
import type { SentenceRef } from './speakers'
import { stopOptions } from './task'

const word = optional(v.pipe(v.string(), v.nonEmpty()))
const flag = optional(v.boolean())
const amount = optional(v.number())
const codes = optional(list(v.string()))

/** The data of `start` and `resume`. Names, versions and diagnostics of the client pass beside these. */
const taskRequest = object({
  taskId: nullish(id),
  launchToken: word,
  /** Of the call that the task interprets. */
  callCode: word,
  asrModel: word,
  translationMode: word,
  modeCode: word,
  transLangList: codes,
  sourceLang: word,
  targetLangs: codes,
  chineseScript: word,
  diarizationEnabled: flag,
  clientInstanceId: word,
  clientConnectionId: word,
  keywordAssistantSupported: flag,
  keywordResumeMode: optional(v.picklist(['refresh', 'preserve'])),
  speechShareMode: flag,
  speechShareSourceLang: word,
  speechShareMainTargetLang: word,
  speechShareTargetLangs: codes,
  speechShareAudienceTargetLangs: codes,
})
export type TaskRequest = v.InferOutput<typeof taskRequest>

/** What the client says. */
export const clientMessages = {
  start: taskRequest,
  resume: taskRequest,
  pause: anything,
  stop: optional(stopOptions),
  speech_share_main_target: object({ targetLang: v.string() }),
  enableVoiceClone: object({ provider: word }),
  tts_subscribe: object({ enabled: flag, transTypes: codes }),
  tts_config: object({
    langPair: v.string(),
    enabled: flag,
    volume: optional(v.number()),
    autoPlay: flag,
    timestamp: optional(v.number()),
    speed: optional(v.number()),
    voiceId: word,
    /** The provider. */
    platform: word,
    /** Only for an audience. */
    voiceKind: optional(v.picklist(['preset', 'clone'])),
    voiceSelectionSource: word,
    voiceResolvedFrom: word,
  }),
} satisfies { [Action in WsAction]?: v.GenericSchema }

export type ClientAction = keyof typeof clientMessages

/** As the client writes it; anything for an action whose data isn't described here. */
export type SentData<Action extends WsAction> = Action extends ClientAction
  ? v.InferInput<(typeof clientMessages)[Action]>
  : Action extends keyof typeof viewerMessages
    ? v.InferInput<(typeof viewerMessages)[Action]>
    : unknown

/** As the service reads it. */
export type ReceivedData<Action extends ClientAction> = v.InferOutput<(typeof clientMessages)[Action]>

/** The answer to `start`, `pause`, `resume` and `stop`. */
export const taskResponse = optional(
  object({
    taskId: optional(v.nullable(v.union([v.number(), v.pipe(v.string(), v.nonEmpty())])), null),
    status: optional(v.nullable(v.pipe(v.string(), v.nonEmpty())), null),
    /** Both in seconds. */
    elapsedTime: amount,
    remainingTime: amount,
    paragraphSegmentationPolicy: optional(anything),
    speakerDiarizationEnabled: flag,
    speakerDiarizationUnavailableReason: word,
    resolvedPublicModelCode: word,
    fallbackFrom: word,
    translationMode: word,
    keywordAssistant: optional(anything),
    audioDiagnosticsVersion: amount,
  }),
  {},
)
export type TaskResponse = v.InferOutput<typeof taskResponse>

/** One sentence so far, as heard or in one translation. Results are many, so they are parsed by hand. */
export interface SentenceResult extends SentenceRef {
  /** Spoken language, a hyphen, target language. */
  transType: string
  text: string
  lang: string
  sentenceEnd: boolean
  startMs: number
  endMs: number
  speaker: string
}

interface TranscriptPart {
  text: string
  lang: string
  sentenceEnd: boolean
  beginTime: number
}

interface KeywordState {
  taskId: number
  serverNow: number
  nextAppliedAt: number
}

type Response = { data: NonNullable<v.InferInput<typeof taskResponse>> }
type Result = { data: SentenceResult & { remainingTime: number } }

/** What the service says: each message's fields beside `action`. */
interface ServiceMessages {
  start_response: Response
  resume_response: Response
  pause_response: Response
  stop_response: Response
  asr: Result
  translation: Result
  transcript: {
    data: {
      transType: string
      remainingTime: number
      result: {
        transcriptionResult: TranscriptPart
        translationResult: { languageList: string[]; translations: Record<string, TranscriptPart> }
      }
    }
  }
  tts_audio: {
    data: {
      audioDataBase64: string
      duration: number
      text: string
      transType: string
      sentenceRef: SentenceRef
      /** A reference that occurs twice is written the second time as a pointer to the first. */
      sentenceRefs: (SentenceRef | { $ref: string })[]
    }
  }
  error: { msg?: string; reasonCode?: string }
  system_notification: { data: string | { type: string } }
  keyword_assistant_ready: { data: KeywordState & { clientConnectionId?: string } }
  keyword_added: { data: { taskId: number; assistantState: KeywordState } }
  keyword_applied: { data: KeywordState & { eventId: string } }
  speech_share_main_target_response: {
    data:
      | { success: true; mainTargetLang: string; targetLangs: string[] }
      | { success: false; message: string }
  }
  voiceCloneResult: { code: number; data: { success: boolean; provider: string; hasClone: boolean } }
  pong: unknown
}

type TaskMessage = {
  [Action in WsAction & keyof ServiceMessages]: { action: Action } & ServiceMessages[Action]
}[keyof ServiceMessages]

export type ServiceMessage = TaskMessage | ShareMessage
