/**
 * The choice of the speaker. A call never falls back to another one by itself: what was meant for
 * a headset must not be heard in the room. So a failure blocks the output until the user chooses again.
 */
import { createLatest, type IsCurrent } from '@shared/util/latest'
import type { CallDiagnostics } from '../diagnostics'
import type { CallState, ReportDeviceError } from '../state'
import type { Destination } from './graph'
import { canChooseOutput, hasTimedOut, route, RoutingTimeout } from './routing'
import type { Speech } from './speech'

export interface OutputNeeds {
  state: CallState
  destination: Destination
  speech: Speech
  diagnostics: CallDiagnostics
  onDeviceError: ReportDeviceError
  onOutputChanged(): void
}

/** One switch, and how far it has come. */
interface OutputSwitch {
  deviceId: string
  /** Applies the choice to a new context, which has no earlier output to go back to. */
  isForced: boolean
  context: AudioContext | undefined
  hasMovedContext: boolean
  isWanted: IsCurrent
}

export function createOutput({
  state,
  destination,
  speech,
  diagnostics,
  onDeviceError,
  onOutputChanged,
}: OutputNeeds) {
  const sessions = createLatest()
  const selections = createLatest()
  /** Devices that went away while a switch was under way. */
  const removed = new Set<string>()

  function block(error: unknown): void {
    diagnostics.failed('sink', error)
    if (state.outputBlocked) return
    state.outputBlocked = true
    speech.stop()
    onOutputChanged()
    onDeviceError('audioSource.speakerFailed')
  }

  /** Answers whether media elements have to carry the speech. */
  async function routeAll(change: OutputSwitch): Promise<boolean> {
    const { deviceId, context } = change
    let needsElements = Boolean(deviceId) || (context !== undefined && hasTimedOut(context))
    if (context && canChooseOutput(context) && !hasTimedOut(context)) {
      try {
        await route(context, deviceId)
        change.hasMovedContext = true
        needsElements = false
      } catch (error) {
        if (!deviceId || error instanceof RoutingTimeout) throw error
      }
    }
    // Without an element that plays, a fresh one finds out whether the device can be had.
    const element = speech.clips.element() ?? (needsElements ? new Audio() : undefined)
    if (element && change.isWanted()) await route(element, deviceId)
    return needsElements
  }

  async function recover({ deviceId, isForced, context, hasMovedContext }: OutputSwitch, error: unknown) {
    if (error instanceof RoutingTimeout) {
      if (isForced || (!context && !state.outputDeviceId)) state.outputDeviceId = deviceId
      return block(error)
    }
    if (context && hasMovedContext) await route(context, state.outputDeviceId).catch(block)
    if (isForced) {
      state.outputDeviceId = deviceId
      return block(error)
    }
    diagnostics.failed('sink', error)
    onDeviceError('audioSource.speakerFailed')
  }

  function commit(deviceId: string, needsElements: boolean): void {
    if (deviceId) speech.native.use(null)
    destination.prefersElements = needsElements
    state.outputBlocked = false
    state.outputDeviceId = deviceId
    if (!needsElements) return
    speech.clips.reroute()
    speech.chunks.degrade()
  }

  async function runSwitch(change: OutputSwitch): Promise<void> {
    if (!change.isWanted()) return
    try {
      const needsElements = await routeAll(change)
      // Even when a newer choice waits: the sound has moved, and that choice may still fail.
      if (change.context === destination.graph?.context) commit(change.deviceId, needsElements)
    } catch (error) {
      if (change.isWanted()) await recover(change, error)
    }
  }

  function endSwitch(): void {
    destination.switching = null
    state.pendingOutput = null
    if (removed.has(state.outputDeviceId)) confirmOutputRemoved(state.outputDeviceId)
    removed.clear()
    speech.deliverWaiting()
  }

  function select(deviceId: string, isForced: boolean): Promise<void> {
    const [isSameSession, isLatest] = [sessions.hold(), selections.begin()]
    const context = destination.graph?.context
    const isWanted = (): boolean => isSameSession() && (isForced || isLatest())
    const change = { deviceId, isForced, context, hasMovedContext: false, isWanted }
    const before = destination.switching
    const switching: Promise<void> = (async () => {
      await before
      await runSwitch(change)
    })().finally(() => destination.switching === switching && endSwitch())
    destination.switching = switching
    state.pendingOutput = deviceId
    onOutputChanged()
    return switching
  }

  function confirmOutputRemoved(deviceId: string): void {
    if (!deviceId) return
    if (destination.switching) return void removed.add(deviceId)
    if (deviceId !== state.outputDeviceId) return
    if (state.micActive || destination.graph || speech.clips.isPlaying()) {
      return block(new Error('Selected output disconnected'))
    }
    state.outputDeviceId = ''
    state.outputBlocked = false
    onDeviceError('audioSource.speakerFailed')
  }

  /** Makes all switches void, and answers where the last one was going. */
  function cancel(): string | null {
    const pending = state.pendingOutput
    sessions.cancel()
    removed.clear()
    destination.switching = null
    state.pendingOutput = null
    if (pending !== null) onOutputChanged()
    return pending
  }

  /** Carries the choice, and one that was under way, over to a new context. */
  function reapply(): void {
    const pending = cancel()
    const { outputDeviceId: current, outputBlocked } = state
    if (current || (outputBlocked && pending === null)) void select(current, true)
    if (pending !== null) void select(pending, !current && pending !== '')
  }

  return {
    setOutputDevice: (deviceId: string): Promise<void> => select(deviceId, false),
    confirmOutputRemoved,
    block,
    cancel,
    reapply,
  }
}
