/** Sound that a helper captures and the page hears. At most one process of each helper counts. */
import type { BrowserWindow } from 'electron'
import type { NativeCaptureStoppedEvent, NativePcmChunk } from '@shared/desktop/nativeSound'
import type { Channel } from '@shared/shellCalls'
import { answerOr } from '@shared/util/time'
import { tellPage } from '../window/shellWindows'
import { exitText, type HelperListener, type HelperProcess, launchHelper } from './helpers/helperProcess'
import { createPendingStart, type PendingStart } from './helpers/pendingStart'
import type { HelperRecord } from './helpers/recordReader'

const STOP_WAIT_MS = 1000

interface CaptureHelper<Started> {
  /** As errors call it. */
  name: string
  tag: string
  findProgram(): string | Promise<string>
  args: string[]
  env?: NodeJS.ProcessEnv
  pcmChannel: Channel<(callback: (chunk: NativePcmChunk) => void) => unknown>
  stoppedChannel: Channel<(callback: (event: NativeCaptureStoppedEvent) => void) => unknown>
  /** What a start does that finds another one under way: wait for it, or end it and begin anew. */
  secondStart: 'joins' | 'replaces'
  readStart(ready: HelperRecord): Started
  describeUnreadable(line: string, error: unknown): unknown[]
}

export interface NativeCapture<Started> {
  /** The sound goes to this window, and to no later one. */
  start(window: BrowserWindow | null): Promise<Started>
  /** Never fails, however slowly the helper ends. */
  stop(): Promise<void>
}

/** One process of the helper, with all that belongs to it: what comes late can't touch the next one. */
interface Run<Started> {
  window: BrowserWindow | null
  start: PendingStart<Started>
  helper: HelperProcess | null
  ready: Started | null
  isStopRequested: boolean
}

async function waitForExit({ exited }: HelperProcess): Promise<void> {
  await answerOr(STOP_WAIT_MS, exited, undefined)
}

export function createNativeCapture<Started>(kind: CaptureHelper<Started>): NativeCapture<Started> {
  let current: Run<Started> | null = null
  const getCurrent = (): Run<Started> | null => current

  function finish(run: Run<Started>, failure: Error, event: NativeCaptureStoppedEvent): void {
    run.start.fail(failure)
    if (run !== current) return
    tellPage(run.window, kind.stoppedChannel, event)
    current = null
  }

  function hearRecord(run: Run<Started>, record: HelperRecord): void {
    if (run !== current) return
    if (record.type === 'pcm') {
      const { sampleRate, channels, frames, sequence, pcmBase64 } = record as unknown as NativePcmChunk
      tellPage(run.window, kind.pcmChannel, { sampleRate, channels, frames, sequence, pcmBase64 })
    }
    // A helper that is ending must not be taken for one that a later start can use.
    if (record.type !== 'ready' || run.isStopRequested) return
    run.ready = kind.readStart(record)
    run.start.succeed(run.ready)
  }

  async function launch(run: Run<Started>): Promise<void> {
    const program = await kind.findProgram()
    if (run.isStopRequested) throw new Error(exitText(kind.name, 'SIGTERM'))
    run.start.limit(() => void stop())
    const listener: HelperListener = {
      hearRecord: (record) => hearRecord(run, record),
      hearUnreadable: (line, error) => console.warn(kind.tag, ...kind.describeUnreadable(line, error)),
      hearError: (error) => finish(run, error, { reason: 'error', message: error.message }),
      hearExit({ code, signal, message }) {
        const reason = run.isStopRequested ? 'stopped' : 'exit'
        const failure = new Error(message ?? exitText(kind.name, code ?? signal))
        finish(run, failure, { reason, ...(message && { message }), code, signal })
      },
    }
    run.helper = launchHelper(program, kind.args, listener, kind.env)
    run.helper.closeInput()
  }

  function begin(window: BrowserWindow | null): Promise<Started> {
    const start = createPendingStart<Started>(kind.name)
    const run: Run<Started> = { window, start, helper: null, ready: null, isStopRequested: false }
    current = run
    launch(run).catch((error: Error) => {
      start.fail(error)
      if (run === current) current = null
    })
    return start.outcome
  }

  async function start(window: BrowserWindow | null): Promise<Started> {
    if (current?.ready) return current.ready
    if (kind.secondStart === 'replaces' && current?.helper) await stop()
    const found = getCurrent()
    if (found?.ready) return found.ready
    if (!found?.start.isPending) return begin(window)
    if (!found.helper) found.isStopRequested = false // wanted again before it was there
    return found.start.outcome
  }

  async function stop(): Promise<void> {
    const run = current
    if (!run) return
    run.isStopRequested = true
    run.ready = null
    if (!run.helper) return // its start sees the request
    run.helper.terminate()
    await waitForExit(run.helper)
  }

  return { start, stop }
}
