/**
 * One random run of the task store: a user who presses everything, a service that answers late, twice,
 * wrongly or not at all, and a line that breaks. The seed decides all of it, so a failure can be replayed.
 */
import { vi } from 'vitest'
import { sleep } from '@shared/util/time'
import type { Answer, ServiceSocket } from './fakeService'
import { createTaskFixture, type HttpCall, type TaskFixture } from './taskFixture'
import { DELIVERY_MS, watchStorm } from './stormRules'
import type { TaskStatus } from '../status'

type Random = () => number

function createRandom(seed: number): Random {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

const LIVES = 12
const STEPS = 12
/** Longer than a drain may take, and than the first try of a reconnection. */
const SETTLE_MS = 13_000
/** Until whoever waits for an answer that was lost has given up: a start, a resume or a stop. */
const LOST_ANSWER_MS = 35_000
const CLOSE_CODES = [1000, 1006, 1006, 1012, 4401]

/** The wait after a change of network, and that for the answer to its probe. */
const PROBE_MS = 5400

/** What is likely to happen in each status; a name that stands twice is twice as likely. */
const LIKELY = {
  idle: ['start', 'start', 'startTwice', 'signIn'],
  starting: ['wait', 'wait', 'stop', 'stop', 'close', 'fallback', 'restart'],
  running: [
    'sentence',
    'sentence',
    'wait',
    'pause',
    'pause',
    'stop',
    'drop',
    'close',
    'drain',
    'drain',
    'softDrain',
    'fallback',
    'networkChange',
    'endOffline',
  ],
  pausing: ['wait', 'drop', 'close', 'restart', 'fallback', 'stop', 'resume'],
  paused: ['wait', 'wait', 'resume', 'resume', 'resumeTwice', 'abort', 'stop'],
  resuming: ['wait', 'wait', 'pause', 'stop', 'drop', 'abort', 'fallback', 'restart'],
  stopping: ['wait', 'wait', 'drop', 'restart', 'completed', 'stop'],
} satisfies Record<TaskStatus, string[]>
/** The share of actions that take no account of the status. */
const UNLIKELY_SHARE = 0.2

/** Plays several tasks in one fixture, each to its end, and answers what went wrong. */
export async function playStorm(seed: number): Promise<string[]> {
  const random = createRandom(seed)
  const fixture = await createTaskFixture()
  const storm = createStorm(fixture, random)
  for (let life = 0; life < LIVES && storm.faults.length === 0; life += 1) {
    await storm.rage()
    await storm.settle()
  }
  storm.dispose()
  await fixture.dispose()
  const leftTimers = vi.getTimerCount()
  vi.clearAllTimers()
  return leftTimers > 0 ? [...storm.faults, `${leftTimers} timers are left over`] : storm.faults
}

function createStorm(fixture: TaskFixture, random: Random) {
  const chance = (share: number): boolean => random() < share
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!
  const { store, service, microphone, http } = fixture
  const faults: string[] = []
  let log: string[] = []

  const note = (what: string): void => {
    log.push([what, store.taskStatus, store.currentTaskId ?? ''].join(' '))
  }
  const fault = (what: string): void => void faults.push(`${what} [${log.join(' | ')}]`)

  const rules = watchStorm(fixture, fault)
  microphone.frameMs = 1000

  const talking = (): ServiceSocket | undefined => service.sockets.findLast((socket) => socket.isOpen)
  let nextSentence = 1

  function speakResult(socket: ServiceSocket | undefined): void {
    if (!socket?.isOpen || socket.isDead || !['running', 'pausing', 'stopping'].includes(store.taskStatus))
      return
    const sentenceId = nextSentence++
    const text = `Sentence ${sentenceId}`
    const result = { transType: 'en-zh', sentenceId, segmentIndex: 0, text, lang: 'en', sentenceEnd: true }
    socket.says('asr', { ...result, startMs: sentenceId * 1000, endMs: sentenceId * 1000 + 900 })
    if (chance(0.3)) socket.says('translation', { ...result, text: '句子', lang: 'zh' })
    rules.sentences.expect(sentenceId, socket)
  }

  /** The service confirms, finishes the sentence that was being said, and only then closes. */
  const withLastWords =
    (action: 'pause_response' | 'stop_response', status: string): Answer =>
    (socket) => {
      const taskId = service.taskOf(socket)
      service.later(() => {
        socket.says(action, { taskId, status })
        setTimeout(() => speakResult(socket), 2 * DELIVERY_MS)
        setTimeout(() => socket.closes(1000), 4 * DELIVERY_MS)
      })
    }
  service.answers.pause = withLastWords('pause_response', 'paused')
  service.answers.stop = withLastWords('stop_response', 'idle')

  http['/trans_task/stop_task'] = ({ url }) => {
    rules.costs.end(Number(url.split('/').at(-1)))
    return null
  }

  const honestAnswers = { ...service.answers }
  const honestHttp = { ...http }

  /** Now and then the service loses an answer, repeats it, delays it or says something else. */
  function misbehave(action: string): Answer {
    const honest = honestAnswers[action]!
    return (socket, data) => {
      const mood = random()
      if (mood < 0.5) return honest(socket, data)
      if (mood < 0.6) return
      if (mood < 0.7) {
        honest(socket, data)
        honest(socket, data)
      } else if (mood < 0.8) {
        setTimeout(() => honest(socket, data), 6000 * random())
      } else if (mood < 0.87) {
        service.later(() => socket.closes(pick(CLOSE_CODES)))
      } else if (mood < 0.94) {
        const msg = pick(['connect_timeout', 'NoResponse', 'busy'])
        service.later(() => socket.says('error', undefined, { msg }))
      } else {
        const taskId = action === 'start' ? service.nextTaskId++ : service.taskOf(socket)
        service.later(() => socket.says(`${action}_response` as 'start_response', { taskId, status: 'odd' }))
      }
    }
  }

  const unreliably = (answer: (call: HttpCall) => unknown) => async (call: HttpCall) => {
    if (chance(0.2)) await sleep(3000 * random())
    if (chance(0.1)) throw new Error('the service is busy')
    return answer(call)
  }

  function turnBad(): void {
    service.model = chance(0.5) ? '1.1' : '1.0'
    service.latencyMs = pick([1, 40, 700])
    for (const action of Object.keys(honestAnswers)) service.answers[action] = misbehave(action)
    service.onConnect = (socket) => {
      const mood = random()
      if (mood < 0.08) service.later(() => socket.closes(1006))
      else if (mood < 0.16) setTimeout(() => socket.opens(), 4000)
      else service.later(() => socket.opens())
    }
    for (const url of ['/realtime/resolve', '/trans_task/stop_task']) http[url] = unreliably(honestHttp[url]!)
    microphone.open = async () => {
      if (chance(0.3)) await sleep(2000 * random())
      if (chance(0.05)) throw new Error('no device')
    }
  }

  function turnGood(): void {
    Object.assign(service.answers, honestAnswers)
    Object.assign(http, honestHttp)
    service.latencyMs = 10
    service.onConnect = (socket) => service.later(() => socket.opens())
    microphone.open = async () => {}
  }

  /** Operations that have not settled yet. */
  const open = new Set<string>()
  function press(name: string, run: () => Promise<unknown>): void {
    const entry = `${name}#${log.length}`
    open.add(entry)
    // A refusal is a fine answer; silence is not.
    void run().then(
      () => open.delete(entry),
      () => open.delete(entry),
    )
  }

  const notify = (data: unknown) => (): void => talking()?.says('system_notification', data)
  /** The service itself ends the task, and says so. */
  const endThere = (say: (socket: ServiceSocket) => void) => (): void => {
    const socket = talking()
    if (!socket) return
    // Either side may know the task a moment before the other.
    for (const id of [store.currentTaskId, service.taskOf(socket)]) rules.costs.end(id)
    say(socket)
  }
  const refuse = (reasonCode: string) =>
    endThere((socket) => socket.says('error', undefined, { reasonCode, msg: 'gone' }))

  function start(): void {
    if (store.taskStatus === 'idle') {
      rules.privacy.consent()
      rules.end.takeBack()
    }
    press('start', () => store.startTransTask())
  }

  function resume(): void {
    if (store.taskStatus === 'paused') {
      rules.privacy.consent()
      rules.end.takeBack()
    }
    press('resume', () => store.resumeTransTask())
  }

  function pause(): void {
    rules.delivery.halt()
    // A pause that is refused says so, and promises nothing.
    press('pause', () => store.pauseTransTask().then(rules.privacy.withdraw))
  }

  function stop(): void {
    rules.delivery.halt()
    if (store.taskStatus !== 'idle') {
      rules.privacy.withdraw()
      rules.end.want()
    }
    press('stop', () => store.stopTransTask())
  }

  /** Sockets that are about to be replaced anyway, and are not probed. */
  const draining = new WeakSet<ServiceSocket>()
  function softDrain(): void {
    const socket = talking()
    if (socket) draining.add(socket)
    socket?.says('system_notification', { type: 'server_draining_soft', maxWaitSeconds: 30 })
  }

  /** The old line dies without a word. Long before the heartbeat would notice, a new one is being made. */
  async function networkChange(): Promise<void> {
    await fixture.run(DELIVERY_MS)
    const socket = talking()
    if (!socket || store.taskStatus !== 'running' || draining.has(socket)) return
    socket.isDead = true
    rules.delivery.forgive()
    window.dispatchEvent(new Event('online'))
    await fixture.run(PROBE_MS)
    if (socket.isOpen || !store.isAutoReconnecting) fault('a dead line is not replaced')
  }

  /** The task is ended while nothing reaches the service, neither on the old line nor on a new one. */
  async function endOffline(): Promise<void> {
    const { onConnect } = service
    const stopTask = http['/trans_task/stop_task']!
    service.onConnect = (socket) => service.later(() => socket.closes(1006))
    http['/trans_task/stop_task'] = () => {
      throw new Error('offline')
    }
    for (const socket of service.open) socket.closes(1006)
    await fixture.run(DELIVERY_MS)
    stop()
    await fixture.run(pick([30, 2500]))
    service.onConnect = onConnect
    http['/trans_task/stop_task'] = stopTask
    if (chance(0.5)) window.dispatchEvent(new Event('online'))
  }

  /** A new model for a task that is just coming back: it still comes back by itself. */
  async function fallback(): Promise<void> {
    const isComingBack =
      store.taskStatus === 'resuming' && (store.isAutoReconnecting || store.isDrainingReconnecting)
    const socket = talking()
    socket?.says('system_notification', { type: 'model_fallback_reconnect', toModel: pick(['1.0', '1.1C']) })
    await fixture.run(DELIVERY_MS)
    if (!isComingBack || !socket || store.taskStatus === 'running') return
    if (!store.isAutoReconnecting && !store.isDrainingReconnecting) fault('a new model ends the reconnection')
  }

  const acts: Record<string, () => void | Promise<void>> = {
    wait: () => {},
    start,
    startTwice: () => [start, start].forEach((press) => press()),
    resume,
    resumeTwice: () => [resume, resume].forEach((press) => press()),
    pause,
    stop,
    networkChange,
    abort: () => store.abortAutoReconnect(),
    close: () => service.open.at(-1)?.closes(pick(CLOSE_CODES)),
    drop: () => service.open.at(-1)?.closes(1006),
    drain: notify('server_draining'),
    softDrain,
    fallback,
    endOffline,
    restart: endThere((socket) => socket.says('system_notification', 'oversized_credit_delta_restart')),
    completed: refuse('task_already_completed'),
    deleted: refuse('task_deleted'),
    worklet() {
      rules.delivery.breakOff()
      microphone.onFailure(new Error('worklet'))
    },
    signOut: () => fixture.signInAs(null),
    signIn: () => fixture.signInAs(pick([7, 8])),
    refreshToken: () => fixture.signInAs(7, `s${log.length}`),
    workspace: () => fixture.switchWorkspace(pick([1, 2])),
    suspended() {
      rules.costs.end(store.currentTaskId)
      store.applySpeechShareSuspendTimeoutEnd()
    },
    sentence: () => speakResult(talking()),
    unaskedPause: () => talking()?.says('pause_response', { taskId: store.currentTaskId, status: 'paused' }),
    noResponse: () => talking()?.says('error', { msg: 'NoResponse' }),
  }
  const names = Object.keys(acts)

  async function rage(): Promise<void> {
    log = []
    service.heard.length = 0
    turnBad()
    start()
    await fixture.run(pick([0, 5, 100, 2000]))
    note('start')
    for (let step = 0; step < STEPS; step += 1) {
      const name = pick(chance(UNLIKELY_SHARE) ? names : LIKELY[store.taskStatus])
      await acts[name]!()
      await fixture.run(pick([0, 0, 1, 30, 300, 2500, 9000]))
      note(name)
      rules.check()
    }
  }

  /** Nothing of a task that is over may be left: not after a stop, and not after it ended by itself. */
  function checkIdle(): void {
    if (store.currentTaskId !== null) fault('a task id is left over')
    if (service.open.length > 0) fault(`${service.open.length} sockets are left open`)
    if (microphone.isCapturing) fault('the microphone is left on')
    if (store.isAutoReconnecting || store.isDrainingReconnecting) fault('a reconnection goes on')
  }

  /** The service answers as it should again, but not what it was asked before. */
  async function settle(): Promise<void> {
    turnGood()
    await fixture.run(SETTLE_MS)
    if (store.taskStatus === 'pausing') fault('pausing lasts for ever')
    if (store.isActioningStatus) await fixture.run(LOST_ANSWER_MS)
    note('settled')
    rules.check()
    rules.end.check()
    const status = store.taskStatus
    if (store.isActioningStatus) fault(`${status} lasts for ever`)
    if (status === 'running' && service.open.length !== 1) fault(`runs on ${service.open.length} sockets`)
    const isResting = status === 'paused' && !store.isAutoReconnecting
    if (isResting && microphone.state.value === 'RECORDING') fault('listens while paused')
    if (status === 'idle') checkIdle()

    fixture.signInAs(7)
    stop()
    await fixture.run(3000)
    note('stopped')
    if (store.taskStatus !== 'idle') fault('a stop with a good service did not end the task')
    checkIdle()
    rules.costs.check()
    if (open.size > 0) fault(`never settled: ${[...open].join(', ')}`)
    rules.check()
  }

  return { faults, rage, settle, dispose: rules.dispose }
}
