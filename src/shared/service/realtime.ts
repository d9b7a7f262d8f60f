/** The calls before a live task: what can be interpreted, where it runs, and what was left open. */
import * as v from 'valibot'
import { anything, defineCall, id, list, object, optional } from './contract'

/** Large, and read by a parser of its own. */
export const getCatalog = defineCall('GET /realtime/catalog', { answer: anything })

/** Trimmed; a blank text counts as none. */
const word = optional(v.pipe(v.string(), v.trim(), v.nonEmpty()))
const codes = optional(v.pipe(list(v.string()), v.readonly()), [])

export const resolveLaunch = defineCall('POST /realtime/resolve', {
  body: object({
    modeCode: optional(v.string()),
    transLangList: codes,
    sourceLang: optional(v.string()),
    targetLangs: codes,
    preferredPublicModelCode: optional(v.string(), ''),
    modelSelectionSource: optional(v.picklist(['manual', 'default']), 'default'),
    speechShareMode: optional(v.boolean()),
    taskId: optional(id),
    translationMode: optional(v.string()),
    clientInstanceId: optional(v.string()),
    scenarioCode: optional(v.string()),
  }),
  answer: optional(
    object({
      resolvedPublicModelCode: word,
      wsEndpoint: word,
      wsUrl: word,
      ownerApiBaseUrl: word,
      launchToken: word,
      translationMode: word,
      fallbackFrom: word,
      reason: word,
      rolloutHit: optional(v.boolean()),
      rolloutKey: word,
      rolloutFromModel: word,
      rolloutToModel: word,
      /** The task belongs to another service base; the same question has to be asked there. */
      requiresOwnerResolve: optional(v.boolean()),
    }),
    {},
  ),
})
export type RealtimeResolveRequest = v.InferOutput<typeof resolveLaunch.body>
export type RealtimeResolveAnswer = v.InferOutput<typeof resolveLaunch.answer>

const resumableTask = object({
  taskId: id,
  speechShareMode: optional(v.boolean(), false),
  suspendReason: optional(v.string()),
  langPairs: optional(v.string()),
  model: optional(v.string()),
  creditTime: optional(v.number()),
  chineseScript: optional(v.string()),
})
export type ResumableTaskInfo = v.InferOutput<typeof resumableTask>

/** The presentation that this client left open, if any. */
export const getLatestResumable = defineCall('GET /speech_share/host/resumable/latest', {
  query: object({ clientInstanceId: v.string() }),
  answer: optional(resumableTask),
})
