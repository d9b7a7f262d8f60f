/** The parts of a live task, each of which needs only those above it. What is done with a task takes them all. */
import { createTaskChoice } from './choice'
import { createTaskConnection } from './connection/taskConnection'
import { createTaskRequest } from './connection/request'
import { createTaskEnding } from './operations/ending'
import { phoneTaskAudioPort as phone } from './phonePort'
import { speechPort } from './ports'
import { createTaskResults } from './results'
import { createTaskSession } from './session'
import { createTaskSound } from './sound/taskSound'
import { createTaskSpeech } from './speech/taskSpeech'

export function createTaskParts() {
  const session = createTaskSession()
  const choice = createTaskChoice(session)
  const connection = createTaskConnection(session)
  // The clock is made with the session, before there is a connection, so it is given the
  // connection's `stuckMs` only here.
  session.clock.followLine(connection.stuckMs)
  const sound = createTaskSound(session, choice, connection)
  // The session is spread first, so the entries named after it win wherever both have the same
  // key.
  const speech = createTaskSpeech({
    ...session,
    port: speechPort,
    wsStore: connection.socket,
    selection: choice.selection,
    taskStatus: session.task.taskStatus,
    getCurrentUserId: session.account.userId,
    identity: session.account.identity,
    // A function rather than a value: whether the phone broadcasts can change during a task, and
    // has to be asked anew each time.
    isLocalPlaybackSuppressed: () => phone.isBroadcasting(),
  })
  const results = createTaskResults(session, choice, connection, sound, speech)
  const request = createTaskRequest(session, choice, connection, sound, speech)
  const ending = createTaskEnding(session, choice, connection, sound, speech, results)
  // `TaskParts` is derived from this object, so a part added here reaches everything that takes
  // the parts, and one removed shows up there as a type error.
  return { session, choice, connection, sound, speech, results, request, ending }
}

export type TaskParts = ReturnType<typeof createTaskParts>
