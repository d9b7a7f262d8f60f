/**
 * The trial before an account exists. These calls have an envelope of their own, whose `code` is a word,
 * and are signed with the session's token.
 */
import * as v from 'valibot'
import { anything, defineCall, id, list, object, optional } from './contract'

export const ONBOARDING_TOKEN_HEADER = 'X-Onboarding-Token'
export const ONBOARDING_EXPERIMENT_HEADER = 'X-Onboarding-Experiment'

const sentence = object({
  sourceText: optional(v.string()),
  sourceLang: optional(v.string()),
  sourceFinal: optional(v.boolean()),
  targetText: optional(v.string()),
  targetLang: optional(v.string()),
  targetFinal: optional(v.boolean()),
})
export type OnboardingTrialSentence = v.InferOutput<typeof sentence>
/** By sentence id. */
export type TrialSentences = Record<string, OnboardingTrialSentence>

const filledText = v.pipe(v.string(), v.nonEmpty())
const sessionFields = {
  id: filledText,
  sourceLanguage: optional(v.string(), ''),
  targetLanguage: optional(v.string(), ''),
  closed: optional(v.boolean(), false),
  remainingMs: optional(v.number(), 0),
  model: optional(v.string(), ''),
  content: optional(object({ sentences: optional(v.record(v.string(), optional(sentence, {}))) }), {}),
}
export const onboardingSession = object({ ...sessionFields, token: filledText })
export type OnboardingSession = v.InferOutput<typeof onboardingSession>

export const createTrialSession = defineCall('POST /onboarding/sessions', {
  body: object({
    deviceInstanceId: v.string(),
    sourceLanguage: v.string(),
    targetLanguage: v.string(),
    region: v.string(),
  }),
  answer: onboardingSession,
})

export const getTrialSession = defineCall('GET /onboarding/sessions/{id}', { answer: object(sessionFields) })

export const CONTENT_SOURCES = ['ai', 'fallback', 'empty'] as const

export interface OnboardingContentField<Value> {
  value: Value
  source: (typeof CONTENT_SOURCES)[number]
  /** `invalid` failed the client's checks, `unavailable` was not generated. */
  error?: string
}

export interface OnboardingContentResult {
  keywords: OnboardingContentField<string[]>
  context: OnboardingContentField<string>
  trialText: OnboardingContentField<string>
}

const contentField = <Value extends v.GenericSchema>(value: Value) =>
  optional(object({ value, source: v.picklist(CONTENT_SOURCES), error: optional(v.string()) }))

export const generateTrialContent = defineCall('POST /onboarding/sessions/{id}/content', {
  body: object({
    field: v.string(),
    background: v.string(),
    /** Only for a pair with Chinese. */
    chineseScript: optional(v.picklist(['simplified', 'traditional'])),
  }),
  /** A malformed part is absent; the others stay. */
  answer: object({
    keywords: contentField(list(v.string())),
    context: contentField(v.string()),
    trialText: contentField(v.string()),
  }),
})

export const putTrialKnowledge = defineCall('PUT /onboarding/sessions/{id}/knowledge', {
  body: object({ keywords: v.array(v.string()), context: v.string() }),
  answer: anything,
})

const launch = object({
  model: optional(v.string(), ''),
  /** Below `/api` of the region's socket address. */
  wsEndpoint: v.pipe(v.string(), v.startsWith('/')),
  /** Good for one connection. */
  ticket: filledText,
})
export type OnboardingTrialLaunch = v.InferOutput<typeof launch>

export const resolveTrial = defineCall('POST /onboarding/sessions/{id}/resolve', {
  body: object({}),
  answer: launch,
})

export const speakTrialSentence = defineCall('POST /onboarding/sessions/{id}/tts', {
  body: object({ sentenceId: v.string(), side: v.literal('target') }),
  /** WAV or MP3, in Base64. */
  answer: object({ audio: filledText }),
})

export const finishTrialSession = defineCall('POST /onboarding/sessions/{id}/finish', {
  body: object({}),
  answer: anything,
})

export const previewTrialClaim = defineCall('POST /onboarding/sessions/{id}/claim-preview', {
  body: object({}),
  answer: object({
    revision: optional(v.string(), ''),
    /** Entries separated by commas or line breaks. */
    keywords: optional(v.string(), ''),
    context: optional(v.string(), ''),
  }),
})

/** Hands the session to the account and saves the knowledge there; `knowledge_changed` for a stale revision. */
export const claimTrial = defineCall('POST /onboarding/sessions/{id}/claim', {
  body: object({
    saveKnowledge: v.boolean(),
    revision: v.string(),
    keywords: v.string(),
    context: v.string(),
  }),
  answer: anything,
})

export const completeTrialExperiment = defineCall('POST /onboarding/sessions/{id}/experiment-completion', {
  answer: anything,
})

const remaining = { remainingMs: optional(v.number()) }
const result = object({
  ...remaining,
  sentenceId: id,
  result: object({
    text: optional(v.string(), ''),
    lang: optional(v.string()),
    sentenceEnd: optional(v.boolean(), false),
  }),
})

/** What the trial socket sends. The client sends 16 kHz PCM, and `TRIAL_PAUSE_COMMAND`. */
export const trialEvent = v.variant('event', [
  object({ event: v.literal('ready') }),
  object({ event: v.literal('running'), data: optional(object(remaining), {}) }),
  object({ event: v.literal('asr'), data: result }),
  object({ event: v.literal('translation'), data: result }),
  object({
    event: v.literal('stopped'),
    data: optional(object({ ...remaining, code: optional(v.string(), '') }), {}),
  }),
])
export type TrialEvent = v.InferOutput<typeof trialEvent>
export const TRIAL_EVENT_NAMES: readonly unknown[] = ['ready', 'running', 'asr', 'translation', 'stopped']

export const TRIAL_PAUSE_COMMAND = '{"action":"pause"}'
