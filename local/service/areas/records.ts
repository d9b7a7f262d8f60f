import * as speakerCalls from '../../../src/shared/service/speakers'
import * as taskCalls from '../../../src/shared/service/task'
import { signedIn, workspaceOf } from '../access'
import { serve } from '../contract'
import { text, type Answer, type Call, type Handler, type Routes } from '../http'
import { TITLE } from '../live/script'
import type { LiveTask } from '../live/task'
import { DEFAULT_SPEAKER, deleteSpeaker, moveSentences, putProfile, speakerOf, speakersOf } from '../speakers'
import type { User, World } from '../world'

const RUNNING = 1
const COMPLETED = 2
const RECENT = 4
const INVALID = 400
const MAX_SENTENCES = 2000
const COLOR = /^#[\da-f]{6}$/i

const isName = (value: unknown): boolean => text(value).length > 0 && text(value).length <= 50

/** A task as the records list shows it. */
function summaryOf(task: LiveTask) {
  const { start, owner, endedAt, startedAt } = task
  return {
    id: task.id,
    userId: Number(owner.userId),
    name: endedAt ? TITLE : '',
    useCustomName: endedAt > 0,
    status: endedAt ? COMPLETED : RUNNING,
    creditTime: task.elapsedSeconds,
    startTime: startedAt,
    endTime: endedAt,
    createTime: startedAt,
    updateTime: endedAt || startedAt,
    folderId: null,
    starred: false,
    targetLangList: task.languages[0].targets,
    modeCode: start.modeCode,
    speechShareMode: task.isPresentation,
    localMultiTargetMode: start.modeCode === 'multi_target' && !task.isPresentation,
    ...(task.isPresentation && { scenarioCode: 'speech_share' }),
    diarizationEnabled: task.diarizationEnabled,
    ...(task.chineseScript && { chineseScript: task.chineseScript }),
  }
}

/** Every ended sentence as a paragraph, and its further translations beside it. */
function paragraphsOf(world: World, task: LiveTask) {
  const speakers = speakersOf(world, task.id)
  const paragraphs = task.transcript.sentences.map((sentence, paragraphOrder) => {
    const { sentenceId, segmentIndex, lang, startMs, endMs } = sentence
    const [[targetLang, targetText] = ['', ''], ...others] = sentence.translations
    const paragraph = {
      transTaskId: task.id,
      paragraphId: task.id * 10_000 + paragraphOrder,
      paragraphOrder,
      sourceText: sentence.text,
      sourceTextOriginal: sentence.text,
      sourceLang: lang,
      targetText,
      targetTextOriginal: targetText,
      targetLang,
      speakerId: speakerOf(speakers, sentence, sentence.speaker),
      startTime: startMs,
      endTime: endMs,
      sentenceRefs: [{ sentenceId, segmentIndex }],
    }
    const translations = others.map(([otherLang, otherText]) => ({
      ...paragraph,
      targetLang: otherLang,
      targetText: otherText,
      targetTextOriginal: otherText,
    }))
    return { paragraph, translations }
  })
  return {
    paragraphList: paragraphs.map(({ paragraph }) => paragraph),
    multiTargetParagraphList: paragraphs.flatMap(({ translations }) => translations),
  }
}

/** Tasks as the service stores them, while they run and after they ended. */
export function recordRoutes(world: World): Routes {
  /** For calls about one task of the caller's. */
  const ofTask = <Given extends Call<unknown, 'id', never>, Data>(
    handler: (task: LiveTask, call: Given, user: User) => NoInfer<Answer<Data>>,
  ): Handler<Given, Data> =>
    signedIn<Given, Data>(world, (call, user) => {
      const task = world.tasks.get(Number(call.params.id))
      return task?.owner.userId === user.id
        ? handler(task, call, user)
        : { code: 404, msg: 'This record no longer exists', status: 404 }
    })

  /** Ends a task from elsewhere; a client that still runs it is told why. */
  function endFor(task: LiveTask, reasonCode: string, msg: string): void {
    const isLive = task.state === 'running' || task.state === 'starting'
    task.end()
    if (isLive) task.connection?.post({ action: 'error', msg, reasonCode })
  }

  return serve(
    { ...taskCalls, ...speakerCalls },
    {
      'GET /trans_task/recent': signedIn(world, (call, user) => ({
        data: [...world.tasks.values()]
          .filter(({ owner }) => owner.userId === user.id && owner.workspace === workspaceOf(call))
          .toReversed()
          .slice(0, Number(call.query.get('limit') ?? RECENT))
          .map(summaryOf),
      })),
      'GET /trans_task/{id}': ofTask((task) => ({
        data: { ...summaryOf(task), ...paragraphsOf(world, task) },
      })),
      'GET /trans_task/{id}/title_status': ofTask((task) => {
        const { id, name, useCustomName, endTime, updateTime, status } = summaryOf(task)
        return { data: { id, name, useCustomName, autoTitleEnabled: true, endTime, updateTime, status } }
      }),
      'PUT /trans_task/{id}/chinese-script': ofTask((task, call) => {
        task.chineseScript = call.body.chineseScript
        return { data: true }
      }),
      'PUT /trans_task/stop_task/{id}': ofTask((task) => {
        endFor(task, 'task_already_completed', 'The task has already ended')
        return {}
      }),
      'DELETE /trans_task/{id}': ofTask((task) => {
        endFor(task, 'task_deleted', 'The task was deleted')
        world.tasks.delete(task.id)
        return { data: true }
      }),

      'GET /trans_task/{id}/realtime/speakers': ofTask((task) => ({ data: speakersOf(world, task.id) })),
      'PATCH /trans_task/{id}/realtime/speaker': ofTask((task, { body }) => {
        const { speakerId, alias, color } = body
        const isValid =
          isName(speakerId) &&
          (alias !== undefined || color !== undefined) &&
          (alias === undefined || isName(alias)) &&
          (color === undefined || COLOR.test(text(color)))
        if (!isValid) return { code: INVALID, msg: 'Invalid speaker' }
        const changes = {
          speakerId: text(speakerId),
          ...(alias !== undefined && { alias: text(alias) }),
          ...(color !== undefined && { color: text(color) }),
        }
        return { data: putProfile(speakersOf(world, task.id), changes) }
      }),
      'PATCH /trans_task/{id}/realtime/paragraph/speaker': ofTask((task, { body }) => {
        const refs = body.sentences
        const isValid =
          isName(body.speakerId) && text(body.operationId) && refs.length > 0 && refs.length <= MAX_SENTENCES
        return isValid
          ? { data: moveSentences(speakersOf(world, task.id), refs, text(body.speakerId)) }
          : { code: INVALID, msg: 'Invalid speaker change' }
      }),
      'DELETE /trans_task/{id}/realtime/speaker/{speakerId}': ofTask((task, call) => {
        const speakerId = call.params.speakerId
        if (speakerId === DEFAULT_SPEAKER) return { code: INVALID, msg: 'The default speaker stays' }
        deleteSpeaker(speakersOf(world, task.id), speakerId)
        return {}
      }),
    },
  )
}
