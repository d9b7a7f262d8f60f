/** What the service has learned about the user from earlier tasks. */
import * as v from 'valibot'
import { defineCall, id, list, object, optional } from './contract'

const switches = {
  /** New tasks are learned from. */
  enabled: optional(v.boolean()),
  /** What was learned helps to translate. */
  includeInContext: optional(v.boolean()),
}

const itemId = v.pipe(id, v.transform(String))

const section = object({
  key: optional(v.string()),
  items: optional(list(object({ id: itemId, content: optional(v.string()) }))),
})
export type PersonalizationSection = v.InferOutput<typeof section>

const view = object({
  ...switches,
  capabilities: optional(object({ pauseKeepsHistory: optional(v.boolean()) })),
  /** Grows with everything learned. */
  learningEventVersion: optional(v.number()),
  /** How long the notice about something new stays. */
  displaySeconds: optional(v.number()),
  /** What was learned comes in one of three shapes: Markdown, sections with an overview, or lines. */
  summaryMarkdown: optional(v.string()),
  sections: optional(list(section)),
  overview: optional(object({ items: optional(list(itemId)) })),
  text: optional(v.string()),
})
export type PersonalizationView = v.InferOutput<typeof view>

export const getPersonalization = defineCall('GET /user/personalization', { answer: view })

export const changePersonalization = defineCall('PATCH /user/personalization', {
  body: object(switches),
  answer: view,
})

const clearing = { body: object({}), answer: view }
export const clearPersonalization = defineCall('POST /user/personalization/clear', clearing)
export const disableAndClearPersonalization = defineCall(
  'POST /user/personalization/disable-and-clear',
  clearing,
)
