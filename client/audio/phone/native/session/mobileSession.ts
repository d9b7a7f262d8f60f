/** The page's one owner of phone audio: who may use the microphone, and what the phone must allow for it. */
import { isAndroidApp, isNativeFeatureSupported, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import { parseMobileAudioDeviceId, toMobileAudioDeviceId } from '../../deviceIds'
import { phoneAudioPort } from '../../port'
import type {
  AudioOperationRecord,
  MobileAudioCaptureListener,
  MobileAudioPluginSession,
  MobileAudioRoute,
  MobileAudioSelection,
  MobileAudioSession,
  MobileAudioSessionOptions,
  MobileAudioSubscriber,
  NativeCloneEvent,
} from '../../types'
import { createChain } from '../chain'
import type { MobileAudioPlugin } from './plugin'
import { openMobileAudioPluginSession } from './pluginSession'

const MICROPHONE_USAGE = 'microphone'
/**
 * One day, the highest age that a diagnostic reports.
 */
const MAX_AGE_MS = 86_400_000

/** A call or a preview owns its capture by its listener; the capture for tasks has none. */
type Owner = MobileAudioCaptureListener | null

/**
 * Two queues work together here. The chain of this function keeps a whole decision in one piece,
 * such as checking the owner and then starting, while the plugin session lines up the single
 * native calls below it.
 */
export function createMobileAudioSession(plugin: MobileAudioPlugin): MobileAudioSession {
  const subscribers = new Set<MobileAudioSubscriber>()
  const cloneListeners = new Set<(event: NativeCloneEvent) => void>()
  const usages = new Map<string, MobileAudioSessionOptions>()
  // A listener that was stopped can't start again in this session, so each call or preview needs a
  // function of its own. The set is weak and doesn't keep old listeners alive.
  const released = new WeakSet<MobileAudioCaptureListener>()
  const enqueue = createChain()
  let opening: Promise<MobileAudioPluginSession> | null = null
  let openingSince = 0
  // Set once the opening has succeeded, for the methods that must answer without waiting.
  let opened: MobileAudioPluginSession | null = null
  let isCapturing = false
  // Null both when nothing runs and when the tasks capture. Only together with isCapturing does it
  // tell which.
  let owner: Owner = null

  async function open(): Promise<MobileAudioPluginSession> {
    openingSince = Date.now()
    opened = await openMobileAudioPluginSession({
      plugin,
      recorder: phoneAudioPort.getAudioOperationRecorder(),
      receivers: {
        capture(frame, samples) {
          // An owner gets the frames alone. Subscribers hear those of a capture without a
          // listener.
          if (owner) owner(frame, samples)
          else for (const { capture } of subscribers) capture(frame, samples)
        },
        route: (route) => subscribers.forEach((subscriber) => subscriber.route(route)),
        state: (event) => subscribers.forEach((subscriber) => subscriber.state(event)),
        clone: (event) => cloneListeners.forEach((listener) => listener(event)),
      },
    })
    return opened
  }

  /** Made once: a phone that refused the session refuses it for as long as the page lives. */
  const session = (): Promise<MobileAudioPluginSession> => (opening ??= open())

  // Each feature states its own wish under a name, and the phone gets the union: one duplex makes
  // all duplex, one background allows it for all. This doesn't go through the chain, because
  // starting and stopping call it from inside their own turn and would wait for themselves.
  async function setUsage(usage: string, options: MobileAudioSessionOptions | null): Promise<void> {
    if (options) usages.set(usage, options)
    else usages.delete(usage)
    const wanted = [...usages.values()]
    const combined: MobileAudioSessionOptions = {
      mode: wanted.some(({ mode }) => mode === 'duplex') ? 'duplex' : 'playback',
      backgroundAllowed: wanted.some(({ backgroundAllowed }) => backgroundAllowed),
    }
    await (await session()).setSessionOptions(combined)
  }

  const allowMicrophone = (backgroundAllowed: boolean): Promise<void> =>
    setUsage(MICROPHONE_USAGE, { mode: 'duplex', backgroundAllowed })

  // Asked again after each wait in a start, since the listener may be released during any of them.
  function refuseReleased(listener: Owner): void {
    if (listener && released.has(listener)) throw new Error('capture_owner_released')
  }

  async function startMicrophone(
    phone: MobileAudioPluginSession,
    selection: MobileAudioSelection,
    listener: Owner,
    preview: boolean,
    record?: AudioOperationRecord,
  ): Promise<MobileAudioRoute> {
    const isCall = listener !== null && !preview
    // Android only lets an app into the background with a microphone that already runs.
    const allowsFirst = !(isCall && isAndroidApp())
    // Set before the start, so that frames which come ahead of its answer already reach the right
    // listener.
    owner = listener
    try {
      if (allowsFirst) await allowMicrophone(isCall)
      refuseReleased(listener)
      const route = await phone.startCapture(selection, { record, preview })
      // Noted before the next check. If the listener was released meanwhile, the error handling
      // below knows that there is a capture to stop.
      isCapturing = true
      refuseReleased(listener)
      if (!allowsFirst) await allowMicrophone(true)
      return route
    } catch (error) {
      // Failures while cleaning up are swallowed, so the caller gets the error that made the start
      // fail. When the start itself failed, the plugin session has already stopped its capture.
      await Promise.allSettled([isCapturing && phone.stopCapture(record)])
      isCapturing = false
      owner = null
      await Promise.allSettled([setUsage(MICROPHONE_USAGE, null)])
      throw error
    }
  }

  const useMicrophone: MobileAudioSession['useMicrophone'] = (
    deviceId,
    record,
    listener: Owner = null,
    preview = false,
  ) =>
    enqueue(async () => {
      const phone = await session()
      const selection = parseMobileAudioDeviceId(deviceId)
      refuseReleased(listener)
      // The same call starts the microphone or, for the owner of a running capture, changes its
      // device.
      if (!isCapturing) return await startMicrophone(phone, selection, listener, preview, record)
      if (listener !== owner) throw new Error('mobile_audio_capture_busy')
      return await phone.selectDevice(selection, record)
    })

  const stopMicrophone: MobileAudioSession['stopMicrophone'] = (record, listener: Owner = null) => {
    // At once: a start that still waits for its turn must not open the microphone any more.
    if (listener) released.add(listener)
    return enqueue(async () => {
      // Not the owner, so there is nothing of this listener to stop. A stop without a listener
      // also passes when nothing runs, and is then sent to the phone anyway.
      if (owner !== listener) return
      owner = null
      isCapturing = false
      try {
        await (await session()).stopCapture(record)
      } finally {
        // The wish for the microphone is withdrawn even when the stop fails, or the phone would
        // stay in duplex.
        await setUsage(MICROPHONE_USAGE, null)
      }
    })
  }

  return {
    session,
    setUsage,
    useMicrophone,
    stopMicrophone,
    subscribe(subscriber) {
      subscribers.add(subscriber)
      return () => void subscribers.delete(subscriber)
    },
    subscribeClone(listener) {
      cloneListeners.add(listener)
      return () => void cloneListeners.delete(listener)
    },
    async sources(phoneLabel) {
      const { devices } = await (await session()).getDevices()
      return devices.map(({ id, kind, name }) => ({
        deviceId: toMobileAudioDeviceId({ kind, id }),
        label: kind === 'phone' ? phoneLabel : name,
        groupId: id,
        kind: 'audioinput',
      }))
    },
    async previewMicrophone(deviceId, signal, onLevel) {
      const { devices, canPreviewMicrophone } = await (await session()).getDevices()
      // An absent flag counts as permission; just an explicit false prevents the preview.
      if (canPreviewMicrophone === false || signal.aborted) return
      const listener: MobileAudioCaptureListener = ({ level }) => {
        // Frames may still arrive between the cancellation and the stop, which has to wait for its
        // turn.
        if (!signal.aborted) onLevel(level)
      }
      const stop = (): void => {
        stopMicrophone(undefined, listener).catch((error: unknown) => {
          console.warn('[AudioStream] the preview of the microphone did not stop:', error)
        })
      }
      // Registered before the start, so a cancellation during it releases the listener and makes
      // the start fail.
      signal.addEventListener('abort', stop, { once: true })
      const isKnown = devices.some((device) => toMobileAudioDeviceId(device) === deviceId)
      try {
        await useMicrophone(isKnown ? deviceId : 'default', undefined, listener, true)
      } catch (error) {
        signal.removeEventListener('abort', stop)
        // After a cancellation the failed start is what was wanted, and no error for the caller.
        if (!signal.aborted) throw error
      }
    },
    recoverMicrophone: (deviceId, record) =>
      enqueue(async () => {
        // A call or a preview may have taken over while the recovery waited. Its device must not
        // be changed from here.
        if (!isCapturing || owner) throw new Error('capture_owner_released')
        return await (await session()).selectDevice(parseMobileAudioDeviceId(deviceId), record)
      }),
    // Anywhere but on Android this is answered without opening the session.
    supportsCallCapture: async () => !isAndroidApp() || (await session()).supportsBackgroundWebView,
    createCallOutput(listener) {
      // The check for the owner keeps others from playing into a capture that isn't theirs.
      if (listener !== owner || !isNativeFeatureSupported(NATIVE_FEATURE.IOS_CALL_STREAM_PLAYBACK))
        return null
      return opened?.createCallOutput() ?? null
    },
    recordCallPlayback: async (record) => await (await session()).recordCallPlayback(record),
    getPendingOperationDiagnostic() {
      if (opened) return opened.getPendingOperationDiagnostic()
      // The limits also cover a clock that was set back, which would give a negative age.
      const age = opening ? Math.min(MAX_AGE_MS, Math.max(0, Date.now() - openingSince)) : 0
      return { phase: opening ? 'opening' : 'uninitialized', opening_age_ms: age }
    },
  }
}

let page: MobileAudioSession | null = null

export function getMobileAudioSession(): MobileAudioSession | null {
  // Nothing is remembered while the feature or the plugin is lacking, so a later call looks for
  // them again.
  if (page || !isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_NATIVE_AUDIO)) return page
  const plugin = phonePlugin<MobileAudioPlugin>('MobileAudio')
  page = plugin && createMobileAudioSession(plugin)
  return page
}
