/*
 * Gathers the routes for stored tasks and adds those for a task while its client runs it. Live
 * calls pass through ofTask, which finds the task by its id and checks its owner. Their handlers
 * then change the task or its speakers and pass speaker changes on with tellSpeakerChange. Reading
 * a full record goes through ofRecord instead, and the remaining routes come from the records
 * modules.
 */
import * as speakerCalls from '../../../src/shared/service/speakers'
import * as taskCalls from '../../../src/shared/service/task'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Answer, type Call, type Handler, type Routes } from '../http'
import type { LiveTask } from '../live/task'
import { invalid, NO_SUCH_RECORD, ofRecord } from '../records/access'
import { detailRoutes } from '../records/detail'
import { editRoutes, isProfileEdit, saveProfile } from '../records/edits'
import { folderRoutes, isName } from '../records/folders'
import { grantRoutes } from '../records/grants'
import { libraryRoutes } from '../records/library'
import { fullRecord } from '../records/record'
import { endTask } from '../records/removal'
import { tellSpeakerChange } from '../share/audience'
import { stopPresenting } from '../share/shares'
import { DEFAULT_SPEAKER, deleteSpeaker, moveSentences, speakersOf } from '../speakers'
import type { World } from '../world'

/**
 * The most sentences that one speaker change may move; exactly this many is still accepted.
 */
const MAX_SENTENCES = 2000

/** What a client asks about the task that it runs, whichever workspace it shows meanwhile. */
function liveTaskRoutes(world: World): Routes {
  // Wraps a handler so that it runs only for the owner of the task. The workspace is not compared,
  // only the user.
  const ofTask = <Given extends Call<unknown, 'id', never>, Data>(
    handler: (task: LiveTask, call: Given) => NoInfer<Answer<Data>>,
  ): Handler<Given, Data> =>
    signedIn<Given, Data>(world, (call, user) => {
      // The id in the path is text while tasks are keyed by number. Text that is no number becomes
      // NaN and finds no task.
      const task = world.tasks.get(Number(call.params.id))
      // A task of somebody else gets the same refusal as a missing one, so the answer does not
      // reveal that it exists.
      return task?.owner.userId === user.id ? handler(task, call) : NO_SUCH_RECORD
    })

  return serve(
    { ...taskCalls, ...speakerCalls },
    {
      'PUT /trans_task/{id}/chinese-script': ofTask((task, call) => {
        task.chineseScript = call.body.chineseScript
        return { data: true }
      }),
      'PUT /trans_task/stop_task/{id}': ofTask((task, { body }) => {
        // The task is ended before its presentation is stopped; finalizing a presentation in the
        // share routes keeps the same order.
        endTask(task, 'task_already_completed', 'The task has already ended')
        stopPresenting(world, task, body)
        return {}
      }),
      'GET /trans_task/{id}/realtime/speakers': ofTask((task) => ({ data: speakersOf(world, task.id) })),
      'PATCH /trans_task/{id}/realtime/speaker': ofTask((task, { body }) => {
        // Checked before anything is saved. The profile that goes out to the audience is the one
        // saveProfile returned, not the raw body.
        if (!isProfileEdit(body)) return invalid('Invalid speaker')
        const profile = saveProfile(world, task.id, body)
        tellSpeakerChange(world, task, { kind: 'profile_upsert', profile })
        return { data: profile }
      }),
      'PATCH /trans_task/{id}/realtime/paragraph/speaker': ofTask((task, { body }) => {
        const refs = body.sentences
        // Needs a valid speaker id, an operation id and between 1 and 2000 sentences. An empty
        // list is refused, not taken as a change that does nothing.
        const isValid =
          isName(body.speakerId) && text(body.operationId) && refs.length > 0 && refs.length <= MAX_SENTENCES
        if (!isValid) return invalid('Invalid speaker change')
        const speakerId = text(body.speakerId)
        tellSpeakerChange(world, task, { kind: 'paragraph_override', speakerId, sentenceRefs: refs })
        // The answer is whatever moveSentences returns for the speakers of this task.
        return { data: moveSentences(speakersOf(world, task.id), refs, speakerId) }
      }),
      'DELETE /trans_task/{id}/realtime/speaker/{speakerId}': ofTask((task, call) => {
        const speakerId = call.params.speakerId
        // Refused before the deletion, so neither the speakers nor the audience see a change.
        if (speakerId === DEFAULT_SPEAKER) return invalid('The default speaker stays')
        // The speaker is gone from the task's speakers by the time the audience is told.
        deleteSpeaker(speakersOf(world, task.id), speakerId)
        tellSpeakerChange(world, task, { kind: 'speaker_deleted', speakerId })
        return {}
      }),
    },
  )
}

/** Tasks as the service stores them, while they run and after they ended. */
export const recordRoutes = (world: World): Routes => ({
  ...liveTaskRoutes(world),
  ...serve(taskCalls, {
    'GET /trans_task/{id}': ofRecord(world, (meeting) => ({ data: fullRecord(world, meeting) })),
  }),
  ...libraryRoutes(world),
  ...folderRoutes(world),
  ...editRoutes(world),
  ...grantRoutes(world),
  ...detailRoutes(world),
})
