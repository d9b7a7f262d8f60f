/**
 * One random life of the task store: a user who presses everything, a service that answers late, twice,
 * wrongly or not at all, and a line that breaks. The seed decides all of it, so a failure can be replayed.
 */
import { watch } from 'vue'
import { vi } from 'vitest'
import { canTransition } from '../status'
import type { Answer, ServiceSocket } from './fakeService'
import { createTaskWorld, type HttpCall, type TaskWorld } from './taskWorld'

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
const STEPS = 8
/** Longer than a drain may take, and than the first try of a reconnection. */
const SETTLE_MS = 13_000
/** Until whoever waits for an answer that was lost has given up: a start, a resume or a stop. */
const LOST_ANSWER_MS = 35_000
const CLOSE_CODES = [1000, 1006, 1006, 1012, 4401]

/** What the user may not say into the service: the task doesn't run, and nothing is on its way back. */
function isPrivate({ store }: TaskWorld): boolean {
  const isComingBack = store.isAutoReconnecting || store.isDrainingReconnecting
  return !['running', 'resuming'].includes(store.taskStatus) && !isComingBack
}

/** Plays several tasks in one world, each to its end, and answers what went wrong. */
export async function playStorm(seed: number): Promise<string[]> {
  const random = createRandom(seed)
  const world = await createTaskWorld()
  const storm = createStorm(world, random)
  for (let life = 0; life < LIVES && storm.faults.length === 0; life += 1) {
    await storm.rage()
    await storm.settle()
  }
  storm.dispose()
  await world.dispose()
  const leftTimers = vi.getTimerCount()
  vi.clearAllTimers()
  return leftTimers > 0 ? [...storm.faults, `${leftTimers} timers are left over`] : storm.faults
}

function createStorm(world: TaskWorld, random: Random) {
  const chance = (share: number): boolean => random() < share
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!
  const { store, service, microphone, http } = world
  const faults: string[] = []
  let log: string[] = []

  const note = (what: string): void => {
    log.push([what, store.taskStatus, store.currentTaskId ?? ''].join(' '))
  }
  const fault = (what: string): void => void faults.push(`${what} [${log.join(' | ')}]`)

  const stopWatching = watch(
    () => store.taskStatus,
    (next, before) => {
      if (!canTransition(before, next)) fault(`illegal ${before} -> ${next}`)
    },
    { flush: 'sync' },
  )

  const secret = new Set<number>()
  microphone.frameMs = 2000
  microphone.onSpeech = (mark) => {
    if (isPrivate(world)) secret.add(mark)
  }

  /** Sentences that reached the client, by task. */
  const sentences = new Map<unknown, number[]>()
  let nextSentence = 1

  const talking = (): ServiceSocket | undefined => service.sockets.findLast((socket) => socket.isOpen)

  function speakResult(): void {
    const socket = talking()
    if (!socket || store.taskStatus !== 'running') return
    const taskId = store.currentTaskId
    const sentenceId = nextSentence++
    const text = `Sentence ${sentenceId}`
    const result = { transType: 'en-zh', sentenceId, segmentIndex: 0, text, lang: 'en', sentenceEnd: true }
    socket.says('asr', { ...result, startMs: sentenceId * 1000, endMs: sentenceId * 1000 + 900 })
    if (chance(0.3)) socket.says('translation', { ...result, text: '句子', lang: 'zh' })
    // What is still on its way when the line breaks never reaches the client.
    setTimeout(() => {
      if (socket.isOpen) sentences.set(taskId, [...(sentences.get(taskId) ?? []), sentenceId])
    }, 5)
  }

  function checkSentences(): void {
    if (store.currentTaskId === null) return
    const keys = new Set(store.sentenceList.map((record) => record.key))
    const expected = sentences.get(store.currentTaskId) ?? []
    const missing = expected.filter((id) => !keys.has(`sentence:${id}:0`))
    if (missing.length > 0) fault(`sentences ${missing.join(',')} are missing`)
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
    if (chance(0.2)) await new Promise((resolve) => setTimeout(resolve, 3000 * random()))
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
      if (chance(0.2)) await new Promise((resolve) => setTimeout(resolve, 2000 * random()))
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
  const refuse = (reasonCode: string) => (): void =>
    talking()?.says('error', undefined, { reasonCode, msg: 'gone' })
  const start = (): void => press('start', () => store.startTransTask())
  const resume = (): void => press('resume', () => store.resumeTransTask())

  const acts: Record<string, () => void> = {
    start,
    startTwice: () => [start, start].forEach((press) => press()),
    resume,
    resumeTwice: () => [resume, resume].forEach((press) => press()),
    pause: () => press('pause', () => store.pauseTransTask()),
    stop: () => press('stop', () => store.stopTransTask()),
    abort: () => store.abortAutoReconnect(),
    close: () => service.open.at(-1)?.closes(pick(CLOSE_CODES)),
    drop: () => service.open.at(-1)?.closes(1006),
    drain: notify('server_draining'),
    softDrain: notify({ type: 'server_draining_soft', maxWaitSeconds: 30 }),
    fallback: () => notify({ type: 'model_fallback_reconnect', toModel: pick(['1.0', '1.1C']) })(),
    restart: notify('oversized_credit_delta_restart'),
    completed: refuse('task_already_completed'),
    deleted: refuse('task_deleted'),
    worklet: () => microphone.onFailure(new Error('worklet')),
    signOut: () => world.signInAs(null),
    signIn: () => world.signInAs(pick([7, 8])),
    refreshToken: () => world.signInAs(7, `s${log.length}`),
    workspace: () => world.switchWorkspace(pick([1, 2])),
    suspended: () => void store.applySpeechShareSuspendTimeoutEnd(),
    sentence: speakResult,
    sentence2: speakResult,
    sentence3: speakResult,
  }
  const names = Object.keys(acts)

  async function rage(): Promise<void> {
    log = []
    turnBad()
    start()
    await world.run(pick([0, 5, 100, 2000]))
    note('start')
    for (let step = 0; step < STEPS; step += 1) {
      const name = pick(names)
      acts[name]!()
      await world.run(pick([0, 0, 1, 30, 300, 2500, 9000]))
      note(name)
      checkSentences()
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
    await world.run(SETTLE_MS)
    if (store.taskStatus === 'pausing') fault('pausing lasts for ever')
    if (store.isActioningStatus) await world.run(LOST_ANSWER_MS)
    note('settled')
    checkSentences()
    const status = store.taskStatus
    if (store.isActioningStatus) fault(`${status} lasts for ever`)
    if (status === 'running' && service.open.length !== 1) fault(`runs on ${service.open.length} sockets`)
    if (status === 'running' && microphone.state.value !== 'RECORDING') fault('runs without sound')
    if (status === 'paused' && microphone.state.value === 'RECORDING') fault('listens while paused')
    if (status === 'idle') checkIdle()

    world.signInAs(7)
    press('stop', () => store.stopTransTask())
    await world.run(3000)
    note('stopped')
    if (store.taskStatus !== 'idle') fault('a stop with a good service did not end the task')
    checkIdle()
    if (open.size > 0) fault(`never settled: ${[...open].join(', ')}`)
    const told = service.heard.filter((mark) => secret.has(mark))
    if (told.length > 0) fault(`sent ${told.length} frames that were said in private: ${told.join(',')}`)
  }

  return { faults, rage, settle, dispose: stopWatching }
}
