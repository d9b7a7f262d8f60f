/** One opened session of the phone's native audio plugin. */
import { PCM_SAMPLE_RATE } from '@/audio/pcm/samples'
import type {
  AudioOperationRecorder,
  MobileAudioPluginSession,
  MobileAudioSubscriber,
  NativeCloneEvent,
  NativePlaybackEvent,
} from '../../types'
import { bindMobileAudioBinaryChannel } from './binaryChannel'
import { createCallOutput } from './callOutput'
import { createCaptureIntake } from './captureIntake'
import { createOperationQueue } from './operationQueue'
import type { MobileAudioCapabilities, MobileAudioPlugin } from './plugin'

const PROTOCOL_VERSION = 1
/**
 * Used for a regular stop, since the session has forgotten the id of its capture by then.
 */
const EVERY_CAPTURE = '*'
/**
 * After one of these states a playback gets no more events.
 */
const ENDED_PLAYBACK = ['completed', 'cancelled', 'failed']

export interface PluginReceivers extends MobileAudioSubscriber {
  clone(event: NativeCloneEvent): void
}

export interface PluginSessionOptions {
  plugin: MobileAudioPlugin
  receivers: PluginReceivers
  recorder: AudioOperationRecorder | null
}

type Undo = () => unknown

/**
 * Browsers lack randomUUID outside secure contexts, where 16 random bytes as 32 hex digits do as
 * well. The padding keeps two digits for each byte: 10 becomes 0a.
 */
function createPrefix(): string {
  if (typeof crypto.randomUUID === 'function') return crypto.randomUUID()
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/**
 * The async wrapper turns an undo that throws directly into a rejection, so one failure doesn't
 * keep the others from running.
 */
const undoAll = (undos: readonly Undo[]): Promise<unknown> =>
  Promise.allSettled(undos.map(async (undo) => await undo()))

/** Fails when the shell speaks another protocol; then nothing is left behind. */
export async function openMobileAudioPluginSession(
  options: PluginSessionOptions,
): Promise<MobileAudioPluginSession> {
  const { plugin, recorder } = options
  const capabilities = await (recorder
    ? plugin.getCapabilities({ diagnostics: true })
    : plugin.getCapabilities())
  const lacksOptions = capabilities.sessionOptions === true && !plugin.setSessionOptions
  if (capabilities.protocolVersion !== PROTOCOL_VERSION || lacksOptions) {
    throw new Error('mobile_audio_protocol_mismatch')
  }
  // Filled by connectSession as it goes and held out here, so that a failure halfway can undo
  // exactly what was done.
  const undos: Undo[] = []
  try {
    return await connectSession(options, capabilities, undos)
  } catch (error) {
    await undoAll(undos)
    throw error
  }
}

async function connectSession(
  { plugin, receivers, recorder }: PluginSessionOptions,
  capabilities: MobileAudioCapabilities,
  undos: Undo[],
): Promise<MobileAudioPluginSession> {
  // Sets the ids of this session apart from those of another one, whose late events then match
  // nothing here.
  const prefix = createPrefix()
  const diagnostics = capabilities.audioDiagnostics === true ? recorder : null
  const intake = createCaptureIntake(receivers.capture)
  const playbacks = new Map<string, (event: NativePlaybackEvent) => void>()
  let isClosed = false
  // Captures, playbacks and call streams share this counter. No number comes twice, and a later
  // stream has the higher one.
  let lastNumber = 0
  // Rises with each stop. A start that remembers an older value has been cancelled.
  let captureGeneration = 0
  let routeRevision = -1
  const nextNumber = (): number => ++lastNumber
  const operations = createOperationQueue({ isClosed: () => isClosed, recorder: diagnostics })

  // Events of the phone

  /** Also a frame that is of no use is acknowledged: the phone counts those that are on their way. */
  function receiveCapture(payload: unknown): void {
    if (isClosed) return
    const { captureId, sequence } = (payload ?? {}) as { captureId?: unknown; sequence?: unknown }
    // Sent past the queue, because a frame must not wait until a slow native call is over.
    plugin.acknowledgeCapture({ captureId, sequence }).catch((error: unknown) => {
      console.debug('[AudioStream] a frame was not acknowledged:', error)
    })
    intake.receiveEvent(payload)
  }

  function receivePlayback(event: NativePlaybackEvent): void {
    // Looked up before the entry is removed, so the last event still reaches its listener. Events
    // of unknown playbacks are ignored.
    const notify = playbacks.get(event.playbackId)
    if (ENDED_PLAYBACK.includes(event.state)) playbacks.delete(event.playbackId)
    notify?.(event)
  }

  async function listen(): Promise<void> {
    // The listeners are added one by one, and each removal is noted at once. If the third fails,
    // the first two can be undone.
    const keep = async (listening: ReturnType<MobileAudioPlugin['addListener']>): Promise<void> => {
      const handle = await listening
      undos.push(() => handle.remove())
    }
    await keep(plugin.addListener('capture', receiveCapture))
    await keep(
      plugin.addListener('route', (route) => {
        // A route without a revision counts as -1 and is dropped, as it isn't above even the
        // starting value.
        const { revision = -1 } = route
        if (isClosed || revision <= routeRevision) return
        routeRevision = revision
        receivers.route(route)
      }),
    )
    await keep(
      plugin.addListener('state', (event) => {
        // An event that names a capture must name the running one. With none running, each event
        // that names one is foreign.
        const isForeign = Boolean(event.captureId) && event.captureId !== intake.current()
        if (!isClosed && !isForeign) receivers.state(event)
      }),
    )
    await keep(plugin.addListener('playback', receivePlayback))
    await keep(plugin.addListener('clone', (event) => !isClosed && receivers.clone(event)))
    if (!diagnostics) return
    // Unlike the listeners above, this one may fail without failing the opening.
    try {
      await keep(plugin.addListener('diagnostic', (event) => diagnostics.system(event)))
    } catch (error) {
      console.debug('[AudioDiagnostics] the phone sends no diagnostics:', error)
    }
  }

  const hasBinaryFrames = capabilities.binaryPcm === true
  // Bound before the listeners, and first in the list of undos. Its frames go straight to the
  // intake and not through receiveCapture, so they are not acknowledged there.
  if (hasBinaryFrames) undos.push(await bindMobileAudioBinaryChannel(intake.receive))
  await listen()

  // Operations

  const startCapture: MobileAudioPluginSession['startCapture'] = (selection, { record, preview } = {}) => {
    // Taken when the start is requested and not at its turn, so a stop in between cancels a start
    // that still waits.
    const generation = captureGeneration
    const refuseCancelled = (): void => {
      if (generation !== captureGeneration) throw new Error('mobile_audio_capture_cancelled')
    }
    return operations.run(
      'startCapture',
      async () => {
        refuseCancelled()
        if (intake.current() !== null) throw new Error('mobile_audio_capture_busy')
        const captureId = `${prefix}:capture:${nextNumber()}`
        // Comes before the native call, since the first frames and states may arrive ahead of its
        // answer and would be dropped as foreign.
        intake.begin(captureId, PCM_SAMPLE_RATE)
        try {
          const route = await plugin.startCapture({
            captureId,
            selection,
            sampleRate: PCM_SAMPLE_RATE,
            ...(preview && { previewOnly: true }),
            ...(hasBinaryFrames && { binaryPcm: true }),
          })
          // A stop may have come while the phone was opening the microphone. The answer is then
          // treated as a failure, and the capture is closed below.
          refuseCancelled()
          return route
        } catch (error) {
          intake.end()
          // Calls the plugin directly. A stop through the queue would wait for this very step to
          // end. Its own failure is just logged, so the caller gets the first error.
          await plugin.stopCapture({ captureId }).catch((stopError: unknown) => {
            console.warn('[AudioStream] a failed capture was not stopped:', stopError)
          })
          throw error
        }
      },
      record,
    )
  }

  // Cancels the starts that are under way and shuts the intake, both without waiting.
  function endCapture(): void {
    captureGeneration += 1
    intake.end()
  }

  /** Queues a call whose answer nobody reads. */
  const tell = (method: string, call: () => Promise<unknown>): Promise<void> =>
    operations.run(method, async () => void (await call()))

  return {
    supportsBackgroundWebView:
      capabilities.sessionOptions === true && capabilities.backgroundWebView === true,
    setSessionOptions: (sessionOptions) =>
      tell('setSessionOptions', async () => {
        // Without the capability the call still takes its turn, and succeeds without doing
        // anything.
        if (capabilities.sessionOptions === true) await plugin.setSessionOptions?.(sessionOptions)
      }),
    resumeAfterBroadcastPicker: () =>
      tell('resumeAfterBroadcastPicker', () => plugin.resumeAfterBroadcastPicker()),
    getDevices: () => operations.run('getDevices', () => plugin.getDevices()),
    inspectAudio: (audioDataBase64) =>
      operations.run('inspectAudio', () => plugin.inspectAudio({ audioDataBase64 })),
    startClone: (cloneId, selection, isCurrent) =>
      tell('startClone', async () => {
        // Asked at its turn, because the clone may have been given up while the call waited.
        if (isCurrent()) await plugin.startClone({ cloneId, selection })
      }),
    stopClone: (cloneId, discard) =>
      operations.run('stopClone', () => plugin.stopClone({ cloneId, discard })),
    selectDevice: (selection, record) =>
      operations.run('selectDevice', () => plugin.selectDevice({ selection }), record),
    startCapture,
    stopCapture(record) {
      // Happens before the stop is queued: frames end at once, even if another native call keeps
      // the queue busy.
      endCapture()
      return operations.run(
        'stopCapture',
        async () => void (await plugin.stopCapture({ captureId: EVERY_CAPTURE })),
        record,
      )
    },
    // Resolves with the id that the other playback methods need, as soon as the phone has accepted
    // the sound and not when it ends.
    play: ({ onEvent, progressEvents = true, progressIntervalMs, ...sound }) =>
      operations.run('play', async () => {
        const playbackId = `${prefix}:playback:${nextNumber()}`
        // Registered before the phone is asked, so that events ahead of the answer find their
        // listener.
        playbacks.set(playbackId, onEvent)
        try {
          await plugin.play({
            ...sound,
            playbackId,
            ...(capabilities.playbackProgressControl === true && { progressEvents }),
            ...(progressIntervalMs !== undefined && { progressIntervalMs }),
          })
          return playbackId
        } catch (error) {
          // Without an id the caller can't stop this playback, so its listener would otherwise
          // stay behind.
          playbacks.delete(playbackId)
          throw error
        }
      }),
    pausePlayback: (playbackId) => tell('pausePlayback', () => plugin.pausePlayback({ playbackId })),
    resumePlayback: (playbackId) => tell('resumePlayback', () => plugin.resumePlayback({ playbackId })),
    stopPlayback: (playbackId) => tell('stopPlayback', () => plugin.stopPlayback({ playbackId })),
    setPlaybackOptions: (playbackId, { volume, rate }) =>
      tell('setPlaybackOptions', () => plugin.setPlaybackOptions({ playbackId, volume, rate })),
    createCallOutput() {
      const captureId = intake.current()
      if (captureId === null || capabilities.callStreamPlayback !== true) return null
      // Compares ids and not merely whether something runs: an output of an earlier capture stays
      // silent in a later one.
      const isLive = (): boolean => !isClosed && intake.current() === captureId
      return createCallOutput({ plugin, captureId, isLive, nextStream: nextNumber })
    },
    async recordCallPlayback(record) {
      // Not queued, so it doesn't hold up the calls that do something. Without the capability the
      // record is dropped.
      if (capabilities.callPlaybackDiagnostics === true && !isClosed)
        await plugin.recordCallPlayback?.(record)
    },
    getPendingOperationDiagnostic: operations.describe,
    async close() {
      // A second call returns at once and doesn't wait for the first to finish.
      if (isClosed) return
      // Set before waiting, so the queued calls fail at their turn and just the running one is
      // waited for.
      isClosed = true
      endCapture()
      playbacks.clear()
      await operations.whenDrained()
      try {
        await plugin.release()
      } finally {
        // The listeners and the channel go even when the release fails, and that failure still
        // reaches the caller.
        await undoAll(undos)
      }
    },
  }
}
