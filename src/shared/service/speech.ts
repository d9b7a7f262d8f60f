/** Speech synthesis, its voices, and the user's cloned voice. */
import * as v from 'valibot'
import { anything, defineCall, file, form, nullish, object, optional } from './contract'

const catalogScope = v.picklist(['product', 'speechShare'])
export type TtsCatalogScope = v.InferOutput<typeof catalogScope>

/** Read by the parser that also reads the stored copy. */
export const getTtsCatalog = defineCall('GET /tts/catalog', {
  query: object({ scope: catalogScope, locale: v.string() }),
  answer: anything,
})

export const getVoicePreview = defineCall('GET /tts/preview/{file}', { answer: file })

export const getTtsProviders = defineCall('GET /tts/providers', {
  answer: optional(object({ providers: optional(v.record(v.string(), anything)) }), {}),
})

export const synthesize = defineCall('POST /tts/synthesize', {
  body: object({
    text: v.string(),
    /** Source code, a hyphen, target code. */
    transType: v.string(),
    voiceId: v.string(),
    speed: v.number(),
    /** The provider. */
    platform: optional(v.string()),
    voiceKind: v.picklist(['preset', 'clone']),
    voiceSelectionSource: v.picklist(['manual', 'default', 'legacy', 'runtime_fallback', 'unknown']),
    voiceResolvedFrom: v.picklist([
      'manual',
      'default',
      'persisted',
      'provider_availability',
      'clone',
      'unknown',
    ]),
  }),
  answer: optional(
    object({
      /** MP3; absent when nothing was synthesised. */
      audioDataBase64: optional(v.string()),
      duration: optional(v.number()),
      /** False when the cloned voice could not be used. */
      voiceCloneAvailable: optional(v.boolean()),
      voiceCloneEnabled: optional(v.boolean()),
      fallbackApplied: optional(v.boolean()),
      fallbackActive: optional(v.boolean()),
      fallbackReason: optional(v.string()),
      requestedProvider: optional(v.string()),
      resolvedProvider: optional(v.string()),
    }),
    {},
  ),
})
export type TtsSynthesizeRequest = v.InferOutput<typeof synthesize.body>
export type TtsSynthesizeResult = v.InferOutput<typeof synthesize.answer>

const cloneStatus = object({
  /** The provider that holds the clone. */
  provider: optional(v.string()),
  hasClone: optional(v.boolean(), false),
  availableInCurrentRegion: optional(v.boolean()),
  /** The clone must be recorded again. */
  requiresReEnrollment: optional(v.boolean()),
  /** `provider_disabled` when the provider is switched off. */
  unavailableReason: nullish(v.string()),
})
export type VoiceCloneStatus = v.InferOutput<typeof cloneStatus>

const ofProvider = object({ provider: optional(v.string()) })

export const getVoiceCloneStatus = defineCall('GET /voice-clone/status', {
  query: ofProvider,
  answer: cloneStatus,
})
export const resetVoiceClone = defineCall('POST /voice-clone/reset', { body: ofProvider, answer: anything })

/** The form holds `audio`, a WAV file, and may name a `provider`. */
export const createVoiceClone = defineCall('POST /voice-clone/create', { body: form, answer: cloneStatus })
