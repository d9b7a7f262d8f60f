/*
 * Turns what a client says and sends on one interpretation socket into changes of a live task, and
 * answers through the connection. A message is checked against its schema in `clientMessages` and
 * handed to the function of that name in `actions`. Both `start` and `resume` spend a launch and
 * finish in `enter`, which binds the task and the connection to each other. The other actions find
 * the task through that binding, so before a start they have none to work on. Results come back by
 * another path, the callbacks that `start` gives to the task.
 */
import * as v from 'valibot'
import { describeIssues } from '../../../src/shared/service/contract'
import {
  clientMessages,
  type ClientAction,
  type ReceivedData,
  type TaskRequest,
} from '../../../src/shared/service/liveSocket'
import { launches, type Launch } from '../areas/realtime'
import { cloneOf } from '../areas/voiceClone'
import { text } from '../http'
import { keywordSnapshot } from '../keywords'
import { stopPresenting } from '../share/shares'
import { creditOf } from '../usage/credit'
import { chargeTask } from '../usage/ledger'
import { translate } from '../wording'
import type { World } from '../world'
import { PAGE_GONE, type Connection, type Message } from './connection'
import { PARAGRAPH_POLICY } from './paragraphPolicy'
import { LiveTask, taskOn } from './task'
import { tellResult, tellSentence } from './sendResults'

/**
 * Turns the length of a sound chunk into the seconds to charge: 64,000 bytes count as 2 seconds.
 */
const BYTES_PER_SECOND = 32_000
const ORDERLY = 1000
const NO_VOICE_CLONE = 2012
/** Models whose sound the service wants to hear about. */
const DIAGNOSED_MODELS = ['1.1', '1.1C']

/**
 * Asks for own keys only, so that a message called `constructor` or `toString` isn't taken for an
 * action.
 */
const isClientAction = (action: string): action is ClientAction => Object.hasOwn(clientMessages, action)

/** What a client may say on its interpretation socket, and what it then gets to hear. */
export function taskActions(world: World, connection: Connection) {
  const { claims, workspace } = connection
  const userId = claims.id
  // Looked up anew at each use, because another connection may take the task over at any time.
  const ownTask = (): LiveTask | undefined => taskOn.get(connection)
  const secondsLeft = (): number => creditOf(world, { userId, workspace }).left

  const refuse = (msg: string, reasonCode?: string): void =>
    connection.post({ action: 'error', msg, ...(reasonCode && { reasonCode }) })

  /** A launch is good for one start or resume, and so is a connection. */
  function takeLaunch(data: TaskRequest): Launch | null {
    // Comes before the token is touched, so a second start on a busy connection doesn't use up its
    // launch.
    if (ownTask()) {
      refuse('A task is already running on this connection')
      return null
    }
    const token = text(data.launchToken)
    const launch = launches(world).get(token)
    // Deleted before the owner is compared, so the same token finds nothing the next time,
    // whatever comes of this one.
    launches(world).delete(token)
    if (launch?.userId === userId) return launch
    refuse('The launch has expired, please start again')
    return null
  }

  function enter(task: LiveTask, action: 'start' | 'resume', data: TaskRequest, launch: Launch): void {
    // What still comes on the line before this one is nobody's any more.
    if (task.connection) taskOn.delete(task.connection)
    task.connection?.close(ORDERLY, 'taken over')
    task.connection = connection
    taskOn.set(connection, task)
    // After a take-over the older line closes when `task.connection` already points to the new
    // one. Without the comparison its handler would cut the new line off, or end the task.
    // Otherwise the task loses its connection, and code 1001 also ends it, while a lost line
    // leaves it open for a resume.
    connection.socket.on('close', (code) => {
      if (task.connection !== connection) return
      task.connection = null
      // Only a presentation is taken up again by a page that was closed or loaded anew.
      if (code === PAGE_GONE && !task.isPresentation) task.end()
    })
    // A resume brings a launch of its own, whose model replaces the one that the task had.
    task.model = launch.model
    const answer = {
      taskId: task.id,
      status: 'running',
      elapsedTime: task.elapsedSeconds,
      remainingTime: secondsLeft(),
      speakerDiarizationEnabled: task.diarizationEnabled,
      ...(task.start.diarizationEnabled === true &&
        !task.diarizationEnabled && { speakerDiarizationUnavailableReason: 'not_available' }),
      resolvedPublicModelCode: launch.model,
      ...(launch.fallbackFrom && { fallbackFrom: launch.fallbackFrom }),
      translationMode: data.translationMode ?? 'native',
      paragraphSegmentationPolicy: PARAGRAPH_POLICY,
      ...(DIAGNOSED_MODELS.includes(launch.model) && { audioDiagnosticsVersion: 1 }),
      ...(data.keywordAssistantSupported === true && {
        keywordAssistant: keywordSnapshot(world, userId, task.id),
      }),
    }
    // The callback runs once the response is out. If a pending fault omits it, closes the socket
    // or sends an error instead, the task isn't set to running and the assistant isn't announced.
    connection.answer(action, { action: `${action}_response`, data: answer }, () => {
      task.state = 'running'
      if (data.keywordAssistantSupported !== true) return
      // The snapshot is taken a second time because the answer may have been delayed, and
      // `serverNow` has to fit this message.
      const ready = {
        ...keywordSnapshot(world, userId, task.id),
        clientConnectionId: data.clientConnectionId,
      }
      connection.post({ action: 'keyword_assistant_ready', data: ready })
    })
  }

  function start(data: TaskRequest): void {
    const launch = takeLaunch(data)
    if (!launch) return
    // A meeting that is under way may go past the limit.
    if (workspace && secondsLeft() === 0) {
      // The launch is already spent here, so another attempt needs a new one. Clients outside a
      // workspace aren't held to the limit at this point.
      return refuse(translate('You have reached your usage limit for this period', launch.language))
    }
    // Read and raised without an `await` in between, so two starts can't get the same id.
    const id = world.nextTaskId
    world.nextTaskId += 1
    const isDiarized = data.diarizationEnabled === true && world.settings.flags.speakerDiarizationAvailable
    // The callbacks mention `task` inside its own initializer, hence the explicit type. They must
    // not be called from the constructor, where `task` can't be read yet.
    const task: LiveTask = new LiveTask(id, { userId, workspace }, data, isDiarized, launch.model, {
      onResult: (result) => tellResult(world, task, result),
      onSentence: (turn) => tellSentence(world, task, turn),
    })
    world.tasks.set(id, task)
    // Once the client knows the id, the task must never be missing.
    world.saveNow?.()
    enter(task, 'start', data, launch)
  }

  function resume(data: TaskRequest): void {
    const task = world.tasks.get(Number(data.taskId))
    // A task of somebody else gets the same answer as a missing one. This check and the next
    // precede `takeLaunch`, so a resume that they refuse keeps its launch.
    if (!task || task.owner.userId !== userId) return refuse('The task no longer exists', 'task_deleted')
    if (task.state === 'ended') return refuse('The task has already ended', 'task_already_completed')
    const launch = takeLaunch(data)
    if (!launch) return
    task.speakAs(data)
    enter(task, 'resume', data, launch)
  }

  function changeMainTarget(data: ReceivedData<'speech_share_main_target'>): void {
    const task = ownTask()
    if (!task) return
    const targets = task.languages[0].targets
    const mainTargetLang = text(data.targetLang)
    const isOffered = targets.includes(mainTargetLang)
    // Moves the wanted language to the front and keeps the order of the rest: with zh and ja on
    // offer, a wish for ja gives ja, zh.
    const targetLangs = [mainTargetLang, ...targets.filter((lang) => lang !== mainTargetLang)]
    if (isOffered) {
      task.speakAs({
        ...task.start,
        speechShareMainTargetLang: mainTargetLang,
        speechShareAudienceTargetLangs: targetLangs,
        speechShareTargetLangs: targetLangs,
      })
    }
    connection.answer('speech_share_main_target', {
      action: 'speech_share_main_target_response',
      data: isOffered
        ? { success: true, mainTargetLang, targetLangs }
        : { success: false, message: 'The audience does not read this language' },
    })
  }

  function enableVoiceClone(data: ReceivedData<'enableVoiceClone'>): void {
    const clone = cloneOf(world, claims)
    // Having a clone isn't enough, it must also come from the provider that the client names. No
    // task is needed for this.
    const success = clone.hasClone && clone.provider === data.provider
    connection.answer('enableVoiceClone', {
      action: 'voiceCloneResult',
      code: success ? 0 : NO_VOICE_CLONE,
      data: { success, provider: clone.provider, hasClone: clone.hasClone },
    })
  }

  // The mapped type demands a function for each `ClientAction`, so a missing one doesn't compile.
  const actions: { [Action in ClientAction]: (data: ReceivedData<Action>) => void } = {
    start,
    resume,
    // Closes only after the response is out. The task stays in the world and can be resumed;
    // without a task the answer carries a null id.
    pause() {
      const task = ownTask()
      task?.pause()
      const data = { taskId: task?.id ?? null, status: 'paused' }
      connection.answer('pause', { action: 'pause_response', data }, () => connection.close(ORDERLY))
    },
    // The task ends before the answer goes out, so a later resume is refused even if the response
    // gets lost.
    stop(options) {
      const task = ownTask()
      task?.end()
      if (task) stopPresenting(world, task, options)
      const data = { status: 'idle' }
      connection.answer('stop', { action: 'stop_response', data }, () => connection.close(ORDERLY))
    },
    speech_share_main_target: changeMainTarget,
    enableVoiceClone,
    tts_subscribe({ enabled, transTypes }) {
      const task = ownTask()
      // The new list replaces the former one, and switching off empties it.
      if (task) task.spokenPairs = enabled === true ? (transTypes ?? []) : []
    },
    tts_config({ langPair, enabled, voiceId, voiceKind, speed }) {
      const task = ownTask()
      task?.voices.set(langPair, { voiceId, voiceKind, speed })
      const muted = task?.mutedPairs
      // Anything but a plain `true` mutes the pair, also a missing `enabled`. The voice is stored
      // either way.
      if (enabled === true) muted?.delete(text(langPair))
      else muted?.add(text(langPair))
    },
  }

  function act<Action extends ClientAction>(action: Action, data: unknown): void {
    // Actions such as `pause` may come without data, which is then checked as an empty record.
    const { output, issues } = v.safeParse(clientMessages[action], data ?? {})
    if (issues) refuse(`Invalid ${action} (${describeIssues(issues)})`)
    else actions[action](output)
  }

  return {
    take(message: Message): void {
      if (message.action === 'ping') return connection.post({ action: 'pong' })
      if (isClientAction(message.action)) act(message.action, message.data)
      // Looked up after `act`, so that a `start` is kept with the task it has just made. Unknown
      // and refused messages are kept too, but a ping isn't.
      ownTask()?.messages.push(message)
    },
    hear(pcm: Buffer): void {
      const task = ownTask()
      // Sound is charged only if the task accepts it.
      if (task?.hear(pcm)) chargeTask(world, task, pcm.length / BYTES_PER_SECOND)
    },
  }
}
