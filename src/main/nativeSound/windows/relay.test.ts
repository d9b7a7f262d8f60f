import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { launched, turn } from '../testing/fakeHelpers'
import { createVirtualMicRelay } from './relay'

vi.mock('node:child_process', () => import('../testing/fakeHelpers'))
vi.mock('@shared/systemName', () => ({ systemName: 'win32', isWindows: true }))
vi.mock('../../device/nativeParts', () => ({ resolveWindowsHelper: (name: string) => name }))

const READY = { type: 'ready', deviceInterfacePath: 'relay' }

beforeEach(() => {
  launched.length = 0
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function startRelay() {
  const relay = createVirtualMicRelay()
  const started = Promise.all([relay.start(), relay.start()])
  await turn()
  await launched[0]!.write(READY)
  await started
  return relay
}

it('runs one relay for all who ask, and notices when it ends by itself', async () => {
  const relay = await startRelay()
  await relay.start()
  expect(launched.map(({ args }) => args)).toEqual([['run', '--target-pid', String(process.pid)]])
  expect(relay.isRunning()).toBe(true)

  const [helper] = launched
  const statistics = { type: 'stats', droppedBytes: 0, underrunBytes: 0, activeCaptureStreams: 1 }
  await helper!.write(statistics, { ...statistics, time: 2 }, { ...statistics, droppedBytes: 9 })
  expect(console.info).toHaveBeenCalledTimes(3) // ready, the first statistics, the change
  await helper!.exit(1, null, 'failed to open relay interface')
  expect(relay.isRunning()).toBe(false)
  expect(console.warn).toHaveBeenCalledOnce()
})

it('lets a start wait for a stop, which closes the input of the relay first', async () => {
  const relay = await startRelay()
  const stops = Promise.all([relay.stop(), relay.stop()])
  const restarted = relay.start()
  await turn()
  const [old] = launched
  expect([old!.stdin.writableEnded, old!.signals, launched.length]).toEqual([true, [], 1])
  await vi.advanceTimersByTimeAsync(1500)
  expect(old!.signals).toEqual(['SIGTERM'])
  await old!.write(READY)
  expect(relay.isRunning()).toBe(false)
  await old!.exit(null, 'SIGTERM')
  await stops
  await launched[1]!.write(READY)
  await restarted
  expect(relay.isRunning()).toBe(true)
})

it('says that a relay did not end, and tries again at the next stop', async () => {
  const relay = await startRelay()
  const failure = expect(relay.stop()).rejects.toThrow('Windows virtual mic relay did not exit')
  await vi.advanceTimersByTimeAsync(3000)
  await failure
  const again = relay.stop()
  await vi.advanceTimersByTimeAsync(1500)
  expect(launched[0]!.signals).toHaveLength(2)
  await launched[0]!.exit(null, 'SIGKILL')
  await again
})

it('ends a relay that does not get ready, and passes on what one says that fails', async () => {
  const relay = createVirtualMicRelay()
  const late = expect(relay.start()).rejects.toThrow('Windows virtual mic relay start timeout (10000ms)')
  await turn()
  await vi.advanceTimersByTimeAsync(10_000)
  await late
  expect(launched[0]!.stdin.writableEnded).toBe(true)
  await launched[0]!.exit(0)

  const failing = expect(relay.start()).rejects.toThrow(/^driver not installed or not started$/)
  await turn()
  await launched[1]!.exit(1, null, 'driver not installed or not started\r\n')
  await failing
})
