/** What was said and when: the part of a record that nobody edits. It comes from a task or from a sample. */
import type { ChineseScript } from '../../../src/shared/service/task'
import { SCRIPT, textOf, titleOf } from '../live/script'
import type { LiveTask, TaskOwner } from '../live/task'
import type { Sentence } from '../live/transcript'
import type { World } from '../world'

interface MeetingFacts {
  id: number
  owner: TaskOwner
  startedAt: number
  /** 0 while it runs. */
  endedAt: number
  /**
   * For a sample this equals the time between start and end: 108 seconds lie 108,000 ms apart.
   */
  seconds: number
  modeCode: string
  scenarioCode?: string
  targets: string[]
  diarizationEnabled: boolean
  chineseScript?: ChineseScript
  /** The title that the service gives it; empty where nothing was said. */
  topic: string
}

/**
 * The sentences are a method so that lists, which need only the facts, don't have to build them.
 */
export interface Meeting extends MeetingFacts {
  sentences(): Sentence[]
}

/** A made-up meeting. Its sentences follow from these few fields, so thousands of them cost little. */
export interface Sample extends MeetingFacts {
  sourceLang: string
  sentenceCount: number
}

export const samplesOf = (world: World): Map<number, Sample> => world.area('sample meetings', () => new Map())

function sampleSentences({ id, seconds, modeCode, sourceLang, targets, sentenceCount }: Sample): Sentence[] {
  // Sentences divide the length evenly: 108 seconds with 12 sentences give steps of 9000 ms. The
  // lower bound of 1 avoids a division by zero when there are none.
  const stepMs = Math.floor((seconds * 1000) / Math.max(1, sentenceCount))
  return Array.from({ length: sentenceCount }, (_, index) => {
    // Starting at the id makes neighbouring samples begin at different turns, and the remainder
    // wraps around when the script runs out.
    const turn = SCRIPT[(id + index) % SCRIPT.length]!
    // In a pair the other side speaks the first target language and is translated back into the
    // source language. With `en` and `zh`, a turn of side 1 is in `zh` with an `en` translation.
    const isAnswer = modeCode === 'pair' && turn.side === 1
    const [lang, wanted] = isAnswer ? [targets[0]!, [sourceLang]] : [sourceLang, targets]
    return {
      sentenceId: index + 1,
      segmentIndex: 0,
      startMs: index * stepMs,
      endMs: (index + 1) * stepMs,
      speaker: turn.speaker,
      lang,
      text: textOf(turn, lang),
      translations: new Map(wanted.map((target) => [target, textOf(turn, target)])),
    }
  })
}

const ofSample = (sample: Sample): Meeting => ({ ...sample, sentences: () => sampleSentences(sample) })

/**
 * The facts are copied as they stand now, so a running task needs a new lookup to show its
 * progress.
 */
const ofTask = (task: LiveTask): Meeting => ({
  id: task.id,
  owner: task.owner,
  startedAt: task.startedAt,
  endedAt: task.endedAt,
  seconds: task.elapsedSeconds,
  modeCode: task.start.modeCode ?? 'pair',
  scenarioCode: task.isPresentation ? 'speech_share' : task.start.callCode && 'call_link',
  targets: task.languages[0].targets,
  diarizationEnabled: task.diarizationEnabled,
  chineseScript: (['simplified', 'traditional'] as const).find((script) => script === task.chineseScript),
  topic: task.transcript.sentences.length > 0 ? titleOf(task.id) : '',
  // Read from the transcript at the moment of the call.
  sentences: () => task.transcript.sentences,
})

/**
 * Looks among the tasks first, then the samples, and checks no owner; callers that act for a user
 * have to do that themselves.
 */
export function findMeeting(world: World, id: number): Meeting | undefined {
  const task = world.tasks.get(id)
  if (task) return ofTask(task)
  const sample = samplesOf(world).get(id)
  return sample && ofSample(sample)
}

/**
 * The same user in another workspace counts as another owner.
 */
export const isSameOwner = (a: TaskOwner, b: TaskOwner): boolean =>
  a.userId === b.userId && a.workspace === b.workspace

/** The newest first. */
export function meetingsOf(world: World, owner: TaskOwner): Meeting[] {
  const isTheirs = (one: { owner: TaskOwner }): boolean => isSameOwner(one.owner, owner)
  // Tasks and samples are merged before sorting. Where two started at the same moment, the higher
  // id goes first.
  return [
    ...[...world.tasks.values()].filter(isTheirs).map(ofTask),
    ...[...samplesOf(world).values()].filter(isTheirs).map(ofSample),
  ].toSorted((a, b) => b.startedAt - a.startedAt || b.id - a.id)
}
