/** The helper that carries the sound of the application into the virtual microphone of Windows. */
import { isWindows } from '@shared/systemName'
import { resolveWindowsHelper } from '../../device/nativeParts'
import { exitText, type HelperListener, type HelperProcess, launchHelper } from '../helpers/helperProcess'
import { createPendingStart, type PendingStart } from '../helpers/pendingStart'
import type { HelperRecord } from '../helpers/recordReader'
import { VIRTUAL_MIC_HELPER } from './helperPrograms'

const NAME = 'Windows virtual mic relay'
const TAG = '[windowsVirtualMic]'
const STOP_STEP_MS = 1500

const COUNTERS = ['droppedBytes', 'underrunBytes', 'activeCaptureStreams']

interface Relay {
  start: PendingStart<void>
  helper: HelperProcess
  isReady: boolean
  isStopRequested: boolean
  statistics: HelperRecord | null
}

export function createVirtualMicRelay() {
  let current: Relay | null = null
  let stopping: Promise<void> | null = null

  function hearRecord(relay: Relay, record: HelperRecord): void {
    if (relay !== current || relay.isStopRequested) return
    if (record.type === 'ready') {
      console.info(TAG, 'The relay is ready:', record.deviceInterfacePath)
      relay.isReady = true
      relay.start.succeed()
    } else if (record.type === 'stats') {
      const { statistics } = relay
      if (!statistics || COUNTERS.some((name) => statistics[name] !== record[name])) {
        console.info(TAG, 'Relay statistics:', record)
      }
      relay.statistics = record
    } else if (record.type === 'stopped') console.info(TAG, 'The relay has stopped:', record)
  }

  function begin(): Promise<void> {
    const program = resolveWindowsHelper(VIRTUAL_MIC_HELPER)
    const start = createPendingStart<void>(NAME)
    const listener: HelperListener = {
      hearRecord: (record) => hearRecord(relay, record),
      hearUnreadable: (line, error) => console.warn(TAG, 'Unreadable line:', error, line),
      hearError(error) {
        start.fail(error)
        if (relay === current && !relay.helper.hasStarted) current = null
      },
      hearExit({ code, signal, message }) {
        start.fail(new Error(message ?? exitText(NAME, code ?? signal)))
        if (relay !== current) return
        if (!relay.isStopRequested) console.warn(TAG, 'The relay ended by itself:', code ?? signal, message)
        current = null
      },
    }
    const helper = launchHelper(program, ['run', '--target-pid', String(process.pid)], listener)
    const relay: Relay = { start, helper, isReady: false, isStopRequested: false, statistics: null }
    current = relay
    start.limit(() => {
      stop().catch((error: unknown) => console.warn(TAG, 'The relay did not stop:', error))
    })
    return start.outcome
  }

  async function start(): Promise<void> {
    if (!isWindows) throw new Error('Windows virtual mic relay is only available on Windows')
    if (stopping) {
      await stopping
      return start()
    }
    if (current?.isReady) return
    if (current?.start.isPending) return current.start.outcome
    if (!current) return begin()
    await stop()
    return start()
  }

  /** Closing its input asks the relay to end; one that doesn't is made to. */
  async function end(relay: Relay): Promise<void> {
    relay.isStopRequested = true
    relay.isReady = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const refusal = new Promise<never>((_resolve, reject) => {
      const terminate = (): void => {
        clearTimeout(timer)
        timer = setTimeout(() => reject(new Error(`${NAME} did not exit`)), STOP_STEP_MS)
        try {
          relay.helper.terminate()
        } catch (error) {
          reject(error as Error)
        }
      }
      timer = setTimeout(terminate, STOP_STEP_MS)
      relay.helper.closeInput(terminate)
    })
    try {
      await Promise.race([relay.helper.exited, refusal])
    } finally {
      clearTimeout(timer)
    }
  }

  function stop(): Promise<void> {
    if (!current) return Promise.resolve()
    stopping ??= end(current).finally(() => (stopping = null))
    return stopping
  }

  return { start, stop, isRunning: (): boolean => current?.isReady ?? false }
}

export const virtualMicRelay = createVirtualMicRelay()
