/** The live task in parts, each of which needs only those above it. */
import { phoneTaskAudioPort as phone } from './phone'
import { createTaskChoice } from './parts/choice'
import { watchTaskEffects } from './parts/effects'
import { createTaskEnding } from './parts/ending'
import { createTaskLaunch } from './parts/launch'
import { createTaskLine } from './parts/line'
import { createTaskOperations } from './parts/operations'
import { createTaskReactions } from './parts/reactions'
import { createTaskResults } from './parts/results'
import { createTaskSession } from './parts/session'
import { createSound } from './parts/sound'
import { speechPort } from './ports'
import { createResumables } from './resumable/resumables'
import { createTaskSpeech } from './speech/taskSpeech'

/** Has to be called where watchers may live: in a store's set-up. */
export function createLiveTask() {
  const session = createTaskSession()
  const choice = createTaskChoice(session)
  const line = createTaskLine(session)
  session.clock.followLine(line.stuckMs)
  const sound = createSound(session, choice, line)
  const speech = createTaskSpeech({
    ...session,
    port: speechPort,
    wsStore: line.socket,
    selection: choice.selection,
    taskStatus: session.task.taskStatus,
    getCurrentUserId: session.account.userId,
    identity: session.account.identity,
    isLocalPlaybackSuppressed: () => phone.isBroadcasting(),
  })
  const results = createTaskResults(session, choice, line, speech)
  const launch = createTaskLaunch(session, choice, line, sound, speech)
  const ending = createTaskEnding(session, choice, line, sound, speech, results)
  const below = { session, choice, line, sound, speech, results, launch, ending }
  const operations = createTaskOperations(below)
  line.listen(createTaskReactions({ ...below, operations }))

  const resumables = createResumables({
    ...session,
    ...choice,
    ...ending,
    transcript: results.transcript,
    chineseScript: choice.script.override,
    resumeTransTask: (mode) => operations.resumeTransTask(mode, 'task_resume', 'speech_recovery'),
    isBeingEnded: operations.unsentEnd.isOf,
  })
  watchTaskEffects({ ...below, operations, resumables })

  return { ...below, operations, resumables }
}
