/** The words that client and service exchange on a socket. */
export const WsAction = {
  START: 'start',
  RESUME: 'resume',
  PAUSE: 'pause',
  STOP: 'stop',
  TTS_CONFIG: 'tts_config',
  TTS_SUBSCRIBE: 'tts_subscribe',
  AUDIO_DIAGNOSTIC: 'audio_diagnostic',
  SHARE_VIEWER_TARGET: 'share_viewer_target',
  SPEECH_SHARE_MAIN_TARGET: 'speech_share_main_target',
  SHARE_SPEAKER_SYNC: 'share_speaker_sync',
  ENABLE_VOICE_CLONE: 'enableVoiceClone',
  DISABLE_VOICE_CLONE: 'disableVoiceClone',
  RECLONE_VOICE: 'reCloneVoice',
  PING: 'ping',

  START_RESPONSE: 'start_response',
  RESUME_RESPONSE: 'resume_response',
  PAUSE_RESPONSE: 'pause_response',
  STOP_RESPONSE: 'stop_response',
  ASR: 'asr',
  TRANSLATION: 'translation',
  TRANSCRIPT: 'transcript',
  TTS_AUDIO: 'tts_audio',
  ERROR: 'error',
  FINISH: 'finish',
  SYSTEM_NOTIFICATION: 'system_notification',
  KEYWORD_ASSISTANT_READY: 'keyword_assistant_ready',
  KEYWORD_ADDED: 'keyword_added',
  KEYWORD_APPLIED: 'keyword_applied',
  SPEECH_SHARE_MAIN_TARGET_RESPONSE: 'speech_share_main_target_response',
  SHARE_STATUS: 'share_status',
  SHARE_VIEWER_COUNT: 'share_viewer_count',
  SHARE_SPEAKER_STATE: 'share_speaker_state',
  VOICE_CLONE_RESULT: 'voiceCloneResult',
  RECLONE_VOICE_RESULT: 'reCloneVoiceResult',
  VOICE_CLONE_STATE_CHANGED: 'voiceCloneStateChanged',
  AI_RESULT: 'ai_result',
  PONG: 'pong',
} as const

export type WsAction = (typeof WsAction)[keyof typeof WsAction]

/** One text frame. Only `action` is certain; whoever handles an action checks the rest. */
export interface WsMessage {
  action: string
  data?: unknown
  msg?: unknown
  code?: unknown
  reasonCode?: unknown
}

/** Errors with these reasons reach their handler whole, so that it can act on the reason. */
export const STRUCTURED_ERROR_REASON_CODES: ReadonlySet<unknown> = new Set([
  'task_already_completed',
  'task_deleted',
  'AI_SUMMARY_INPUT_TOO_SHORT',
  'AI_SUMMARY_CONTENT_INAPPROPRIATE',
])

export const WsCloseEventCode = { NORMAL_CLOSURE: 1000, GOING_AWAY: 1001 } as const

/** Closes that mean more than a lost line. */
export const CLOSE_ABNORMAL = 1006
export const CLOSE_TOKEN_REJECTED = 4401
export const HEARTBEAT_TIMEOUT = { code: 4001, reason: 'heartbeat_timeout' } as const
/** Made up by the client when the platform reports no close after a heartbeat timeout. */
export const CLOSE_FALLBACK_TIMEOUT = { code: 4002, reason: 'close_fallback_timeout' } as const

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Null for a frame that is not JSON or names no action. */
export function parseWsMessage(text: string): WsMessage | null {
  try {
    const message: unknown = JSON.parse(text)
    return isPlainObject(message) && typeof message.action === 'string'
      ? { ...message, action: message.action }
      : null
  } catch {
    return null // the caller reports every frame that is no message
  }
}
