/** What must hold at every moment of a storm, judged by what the service hears and the user reads. */
import { watch } from 'vue'
import { tokenIdentity } from '@/core/credentials'
import { t } from '@/locales'
import { ACTIVE_TASK_STATUSES } from '../status'
import type { ServiceSocket } from './fakeService'
import { shown } from './fakeToasts'
import type { TaskFixture } from './taskFixture'

type Fault = (what: string) => void

/** Time for a message to pass the worker and reach the page. */
export const DELIVERY_MS = 5
/** Enough to send whatever may wait, the catching up after a reconnection included. */
const CATCH_UP_MS = 8000
/** More than this, and a queue may give up the oldest. */
const MOST_FRAMES_KEPT = 70
/** Up to this much still leaves when the task pauses or ends. */
const SHORT_FRAMES = 15
/** What the client logs when it has caught itself in an error. */
const OWN_ERRORS = /refused to go|the handler of .* failed|a listener of .* failed/

const isComingBack = ({ store }: TaskFixture): boolean =>
  store.isAutoReconnecting || store.isDrainingReconnecting
/** A start listens from the moment at which the service has confirmed it. */
const isListening = (fixture: TaskFixture): boolean =>
  (ACTIVE_TASK_STATUSES.has(fixture.store.taskStatus) && fixture.store.currentTaskId !== null) ||
  isComingBack(fixture)

/** Nothing is sent that was said after Pause or End was pressed, or while the task stood still. */
function watchPrivacy(fixture: TaskFixture, fault: Fault) {
  const secret = new Set<number>()
  let isWithdrawn = false
  return {
    withdraw: () => void (isWithdrawn = true),
    consent: () => void (isWithdrawn = false),
    hear(mark: number): void {
      if (isWithdrawn || !isListening(fixture)) secret.add(mark)
    },
    check(): void {
      if (isWithdrawn && isListening(fixture)) fault('listens again without having been asked')
      const told = fixture.service.heard.filter((mark) => secret.has(mark))
      if (told.length > 0) fault(`sent what was said in private: ${told.join(',')}`)
    },
  }
}

/** While the task runs, all arrives that was said since it last stood still, across reconnections too. */
function watchDelivery(fixture: TaskFixture, fault: Fault) {
  const { store, service, microphone } = fixture
  let owed: { mark: number; at: number }[] = []
  let hasRun = false
  let runningSince = 0

  function forgetHeard(): void {
    const heard = new Set(service.heard)
    owed = owed.filter(({ mark }) => !heard.has(mark))
  }

  return {
    follow(): void {
      if (store.taskStatus === 'running') runningSince = Date.now()
      hasRun = store.taskStatus === 'running' || (hasRun && isComingBack(fixture))
      if (!hasRun) owed = []
    },
    hear(mark: number): void {
      if (hasRun && !service.open.some((socket) => socket.isDead)) owed.push({ mark, at: Date.now() })
      if (owed.length > MOST_FRAMES_KEPT) forgetHeard()
      if (owed.length <= MOST_FRAMES_KEPT) return
      owed = []
      hasRun = store.taskStatus === 'running'
    },
    /** Pause or End is pressed on a line that works: the little that waits leaves before. */
    halt(): void {
      const line = service.open.at(-1)
      if (store.taskStatus !== 'running' || !line?.isOpen || line.isDead) return
      forgetHeard()
      const waiting = owed.map(({ mark }) => mark)
      if (waiting.length > SHORT_FRAMES) return
      setTimeout(() => {
        const lost = waiting.filter((mark) => !service.heard.includes(mark))
        if (lost.length > 0) fault(`paused or ended, and never sent ${lost.join(',')}`)
      }, 2 * DELIVERY_MS)
    },
    /** The line has died, with whatever was about to leave. */
    forgive: () => void (owed = []),
    /** The capture has failed. What is said counts again when the task runs. */
    breakOff(): void {
      owed = []
      hasRun = false
    },
    check(): void {
      if (store.taskStatus !== 'running') return
      if (!microphone.isCapturing || microphone.state.value !== 'RECORDING')
        fault('runs without a microphone')
      forgetHeard()
      const lost = owed.filter(({ at }) => Date.now() - Math.max(at, runningSince) > CATCH_UP_MS)
      if (lost.length > 0) fault(`runs, and never sent ${lost.map(({ mark }) => mark).join(',')}`)
    },
  }
}

/** Whoever has ended the task doesn't have to do it again, whether the service could be reached or not. */
function watchEnd({ store }: TaskFixture, fault: Fault) {
  let isWanted = false
  return {
    want: () => void (isWanted = true),
    takeBack: () => void (isWanted = false),
    /** The service could be reached for a while. */
    check(): void {
      if (isWanted && store.taskStatus !== 'idle') fault(`was ended, and is ${store.taskStatus}`)
    },
  }
}

/** A task goes on at the service, and takes its person's time, until somebody has ended it there. */
function watchCosts({ store, service, auth }: TaskFixture, fault: Fault) {
  const begun = new Set<unknown>()
  const ended = new Set<unknown>()

  return {
    end: (taskId: unknown): void => void ended.add(taskId),
    follow(): void {
      // The end of anybody else's waits until they are back.
      const isOwn = auth.token !== null && String(tokenIdentity(auth.token)?.userId) === '7'
      if (isOwn && store.currentTaskId !== null) begun.add(store.currentTaskId)
    },
    check(): void {
      for (const socket of service.sockets) {
        if (socket.received.some(({ action }) => action === 'stop')) ended.add(service.taskOf(socket))
      }
      const left = [...begun].filter((taskId) => !ended.has(taskId))
      if (left.length > 0) fault(`the service still runs ${left.join(', ')}`)
    },
  }
}

/** Every sentence that reached the client stands in the transcript for as long as its task lasts. */
function watchSentences({ store }: TaskFixture, fault: Fault) {
  const delivered = new Map<unknown, number[]>()

  function check(): void {
    if (store.currentTaskId === null) return
    const keys = new Set(store.sentenceList.map((record) => record.key))
    const missing = delivered.get(store.currentTaskId)?.filter((id) => !keys.has(`sentence:${id}:0`)) ?? []
    if (missing.length > 0) fault(`sentences ${missing.join(',')} are missing`)
  }

  return {
    check,
    expect(sentenceId: number, socket: ServiceSocket): void {
      const taskId = store.currentTaskId
      // What is still on its way when the line breaks never reaches the client.
      setTimeout(() => {
        if (!socket.isOpen) return
        delivered.set(taskId, [...(delivered.get(taskId) ?? []), sentenceId])
        check()
      }, DELIVERY_MS)
    },
  }
}

export function watchStorm(fixture: TaskFixture, fault: Fault) {
  const { store, service, microphone } = fixture
  const privacy = watchPrivacy(fixture, fault)
  const delivery = watchDelivery(fixture, fault)
  const sentences = watchSentences(fixture, fault)
  const end = watchEnd(fixture, fault)
  const costs = watchCosts(fixture, fault)
  let readNotices = 0

  microphone.onSpeech = (mark) => {
    privacy.hear(mark)
    delivery.hear(mark)
  }
  console.error = (words: unknown) => {
    if (OWN_ERRORS.test(String(words))) fault(String(words))
  }

  /** The notices that have appeared since the last look did so in this status. */
  function checkNotices(status: string): void {
    const claims = [t('transRecord.startRecording'), t('transRecord.resumeRecording')]
    for (const { text } of shown.slice(readNotices)) {
      if (status !== 'running' && claims.includes(text)) fault(`says "${text}" while ${status}`)
    }
    readNotices = shown.length
  }

  /** A stop is over when the service has closed; whoever gives up earlier closes the socket. */
  function checkSocketsAfterEnd(): void {
    const sockets = service.open
    setTimeout(() => {
      if (sockets.some((socket) => socket.isOpen)) fault('the task ended, and its socket is open')
    }, DELIVERY_MS)
  }

  const stops = [
    watch(
      () => store.taskStatus,
      (status, before) => {
        checkNotices(before)
        if (status === 'idle') checkSocketsAfterEnd()
      },
      { flush: 'sync' },
    ),
    watch([() => store.taskStatus, () => isComingBack(fixture)], delivery.follow),
    watch(() => store.currentTaskId, costs.follow, { flush: 'sync' }),
  ]

  return {
    privacy,
    delivery,
    sentences,
    end,
    costs,
    check(): void {
      for (const rule of [privacy, delivery, sentences]) rule.check()
      checkNotices(store.taskStatus)
    },
    dispose: () => stops.forEach((stop) => stop()),
  }
}
