/** What the two sides of a call and the service say to each other, beside the frames of sound. */
import * as v from 'valibot'
import { anything, object, optional } from './contract'

export const CALL_HOST_SOCKET_PATH = '/api/ws/asr'
export const CALL_GUEST_SOCKET_PATH = '/api/ws/call-guest'
/** The reason with which a start is refused while the guest is away. */
export const GUEST_NOT_READY_REASON = 'callLink.guestNotReady'
/** Of streamed speech that names no rate. */
export const CALL_SPEECH_SAMPLE_RATE = 24_000

const word = optional(v.string())
const flag = optional(v.boolean(), false)
const numeric = v.pipe(v.union([v.number(), v.string()]), v.transform(Number), v.finite())

const voiceSettings = object({
  /** The guest's are answered under this number. */
  requestId: optional(v.number()),
  /** Source code, a hyphen, target code. */
  langPair: v.string(),
  enabled: v.boolean(),
  volume: v.number(),
  autoPlay: v.boolean(),
  timestamp: v.number(),
  speed: v.number(),
  voiceId: v.string(),
  /** The provider. */
  platform: word,
  voiceKind: v.picklist(['preset', 'clone']),
  voiceSelectionSource: v.picklist(['manual', 'default']),
  voiceResolvedFrom: v.picklist(['manual', 'default', 'clone']),
})
export type CallTtsConfig = v.InferOutput<typeof voiceSettings>

/** What a side says. */
export const callRequests = {
  ping: anything,
  tts_config: voiceSettings,
  // The host alone
  start: object({
    callCode: v.string(),
    chineseScript: word,
    launchToken: word,
    /** Of a call that goes on. */
    taskId: word,
    modeCode: v.literal('one_way'),
    sourceLang: v.string(),
    targetLangs: v.array(v.string()),
    transLangList: v.array(v.string()),
    asrModel: v.string(),
    clientType: v.literal('web'),
    clientConnectionId: v.string(),
    uiLanguage: v.string(),
  }),
  stop: anything,
  enableVoiceClone: object({ provider: v.string() }),
  disableVoiceClone: anything,
  // The guest alone
  call_account_clone: object({ enabled: v.boolean(), requestId: v.number() }),
  call_clone_consent: object({ enabled: v.boolean() }),
}
export type CallRequestAction = keyof typeof callRequests
export type CallRequestData<Action extends CallRequestAction> = v.InferOutput<(typeof callRequests)[Action]>

const segment = object({
  text: word,
  sentenceEnd: flag,
  /** One run of the recogniser; sentences are numbered within it. */
  requestId: optional(v.pipe(v.union([v.string(), v.number()]), v.transform(String)), ''),
  sentenceId: optional(numeric),
  segmentIndex: optional(numeric, 0),
})
export type CallSegment = v.InferOutput<typeof segment>

const speechChunk = object({
  /** Base64 of signed 16-bit mono samples. A piece may end in the middle of one. */
  audio: word,
  sampleRate: optional(v.pipe(v.number(), v.minValue(3000), v.maxValue(192_000)), CALL_SPEECH_SAMPLE_RATE),
  /** Numbers the clips, not their pieces. */
  seq: optional(v.number(), 0),
  final: flag,
})
export type CallSpeechChunk = v.InferOutput<typeof speechChunk>

/** What the service says, by action. An `error` carries its `msg` and `reasonCode` beside the data. */
export const callEvents = {
  start_response: object({ taskId: optional(v.number()) }),
  asr: segment,
  translation: segment,
  call_peer_asr: segment,
  call_peer_translation: segment,
  /** A WAV or MP3 file. */
  tts_audio: object({ audioDataBase64: word }),
  tts_audio_chunk: speechChunk,
  call_state: object({
    state: v.picklist(['waiting_host', 'connected', 'peer_left', 'ended', 'declined']),
    reason: word,
  }),
  system_notification: object({ type: v.literal('call_migrate') }),
  call_guest_voice_result: object({ applied: v.boolean(), requestId: v.number() }),
  call_account_clone_state: object({ state: optional(v.string(), ''), requestId: numeric }),
  call_clone_state: object({ state: word }),
  call_peer_clone_state: object({ state: word }),
}
export type CallEventAction = keyof typeof callEvents
export type CallEventData<Action extends CallEventAction> = v.InferOutput<(typeof callEvents)[Action]>
export type CallEventInput<Action extends CallEventAction> = v.InferInput<(typeof callEvents)[Action]>
