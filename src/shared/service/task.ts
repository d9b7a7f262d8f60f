/** What the home screen and a live task ask of the stored tasks. */
import * as v from 'valibot'
import { anything, defineCall, object, optional } from './contract'

/** A resumed task restores its transcript from the paragraphs, with a parser of its own. */
export const getTask = defineCall('GET /trans_task/{id}', {
  answer: object({ paragraphList: optional(anything), multiTargetParagraphList: optional(anything) }),
})
export type StoredTask = v.InferOutput<typeof getTask.answer>

const chineseScript = v.picklist(['simplified', 'traditional'])
export type ChineseScript = v.InferOutput<typeof chineseScript>

export const saveChineseScript = defineCall('PUT /trans_task/{id}/chinese-script', {
  body: object({ chineseScript }),
  /** Falsy when it wasn't saved. */
  answer: anything,
})

/** The body of a stop by HTTP, and the data of one on the socket. */
export const stopOptions = object({ shareTranscriptWithParticipants: optional(v.boolean()) })
export type StopTaskOptions = v.InferOutput<typeof stopOptions>

export const stopTask = defineCall('PUT /trans_task/stop_task/{id}', { body: stopOptions, answer: anything })
