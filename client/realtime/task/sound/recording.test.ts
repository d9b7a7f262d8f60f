import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RecordingTaskState } from '../ports'
import { createTaskFixture, type TaskFixture } from '../testing/taskFixture'

let fixture: TaskFixture
let states: RecordingTaskState[]
/** Only phones name each capture. */
let isPhone: boolean
const finish = vi.fn(async () => undefined)
const complete = vi.fn()
const push = vi.fn()

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  states = []
  isPhone = true
  let operations = 0
  fixture = await createTaskFixture({
    recordings: {
      syncCapture: (state) => void states.push(state),
      complete,
      push,
      bridge: () => ({
        newCaptureOperation: isPhone ? () => `op${(operations += 1)}` : undefined,
        finish,
        onFlushRequested: () => () => undefined,
      }),
    },
  })
})
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('goes through a whole task under one operation a stretch', async () => {
  await fixture.start()
  expect(states.at(-1)).toMatchObject({
    scope: { userId: 7, region: 'global' },
    taskId: 1001,
    status: 'running',
    metadata: { operationId: 'op1', resuming: false, captureSource: 'microphone' },
  })
  await fixture.store.pauseTransTask()
  await fixture.run()
  states = []
  await fixture.resume()
  // The recording begins only when the sound is back.
  expect(states[0]).toMatchObject({ status: 'resuming', taskId: null })
  expect(states.at(-1)).toMatchObject({ taskId: 1001, metadata: { operationId: 'op2', resuming: true } })
  const stopping = fixture.store.stopTransTask()
  await fixture.run()
  await stopping
  expect(complete).toHaveBeenCalledWith(1001, 7)
  expect(finish).not.toHaveBeenCalled()
})

it('ends the operation of a start that got no task', async () => {
  fixture.service.onConnect = (socket) => fixture.service.later(() => socket.closes(1006))
  const starting = fixture.store.startTransTask().catch(() => 'failed')
  await fixture.run()
  expect(await starting).toBe('failed')
  expect(finish).toHaveBeenCalledWith('op1')
})

it('gets the frames that no worker carries, also while the task is being resumed', async () => {
  fixture.service.model = '1.0'
  await fixture.start()
  const before = push.mock.calls.length
  await fixture.run()
  expect(push.mock.calls.length).toBeGreaterThan(before + 5)
})

it('goes on while the connection is lost, until the reconnection is given up', async () => {
  isPhone = false
  await fixture.start()
  states = []
  fixture.service.last.closes(1006)
  await fixture.run(3000)
  expect(fixture.store.taskStatus).toBe('running')
  expect(new Set(states.map(({ status }) => status))).toEqual(new Set(['resuming', 'running']))

  fixture.service.onConnect = (socket) => fixture.service.later(() => socket.closes(1006))
  fixture.service.last.closes(1006)
  await fixture.run(3000)
  expect(states.at(-1)).toMatchObject({ taskId: 1001, status: 'resuming' })
  fixture.store.abortAutoReconnect()
  expect(states.at(-1)).toMatchObject({ taskId: 1001, status: 'paused' })
})
