/** Inputs that an Android shell offers as routes: its own microphone, and headsets. */
import { isAndroidApp, isNativeFeatureSupported, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import type { AudioDeviceOption } from '../../../types'
import { isAndroidInputRouteId } from '../../deviceIds'
import { sleepUnlessAborted } from '../waiting'
import { createInputRouteCoordinator } from './coordinator'

interface InputRoute {
  id: string
  /** "phone", "bluetooth", or another word for a wired headset. */
  kind: string
}

interface InputRoutePlugin {
  getInputRoutes(): Promise<{ supported: boolean; routes: InputRoute[] }>
  applyInputRoute(options: { id: string | null; waitForCaptureStop: boolean }): Promise<unknown>
  isInputRouteReady(options: { id: string }): Promise<{ ready: boolean }>
}

const plugin = (): InputRoutePlugin | null => phonePlugin<InputRoutePlugin>('AudioDevice')

const isAndroidInputRoutesSupported = (): boolean =>
  isAndroidApp() && isNativeFeatureSupported(NATIVE_FEATURE.ANDROID_INPUT_ROUTES) && plugin() !== null

/**
 * Null means that the phone offers no routes at all, unlike an empty list, which means that it
 * found none.
 */
async function readRoutes(): Promise<InputRoute[] | null> {
  if (!isAndroidInputRoutesSupported()) return null
  const answer = await plugin()?.getInputRoutes()
  return answer?.supported ? answer.routes : null
}

/**
 * One coordinator for the whole module, because the phone has a single route that all captures
 * share. Should the plugin be absent, applying does nothing and a route counts as not ready.
 */
const inputRouteCoordinator = createInputRouteCoordinator({
  sleep: sleepUnlessAborted,
  applyRoute: async (id, waitForCaptureStop) => plugin()?.applyInputRoute({ id, waitForCaptureStop }),
  isReady: async (id) => (await plugin()?.isInputRouteReady({ id }))?.ready === true,
})

/**
 * Any kind but "phone" and "bluetooth" is labelled as a wired headset.
 */
const labelOf = (kind: string, phoneLabel: string): string => {
  if (kind === 'phone') return phoneLabel
  return kind === 'bluetooth' ? 'Bluetooth headset' : 'Wired headset'
}

export async function getNativeInputRouteSources(phoneLabel: string): Promise<AudioDeviceOption[] | null> {
  const routes = await readRoutes()
  if (!routes) return null
  const asInput = (deviceId: string, label: string): AudioDeviceOption => ({
    deviceId,
    label,
    groupId: '',
    kind: 'audioinput',
  })
  return [asInput('default', ''), ...routes.map(({ id, kind }) => asInput(id, labelOf(kind, phoneLabel)))]
}

/**
 * Both 'x' and { exact: 'x' } give 'x'. A list, an `ideal` wish, an empty id or plain `true` gives
 * null, which is then treated as no particular device.
 */
function requestedDeviceId(audio: MediaStreamConstraints['audio']): string | null {
  const wanted = typeof audio === 'object' ? audio.deviceId : undefined
  const id = typeof wanted === 'object' && !Array.isArray(wanted) ? wanted.exact : wanted
  return typeof id === 'string' && id ? id : null
}

export async function openMicrophoneWithInputRoute(
  constraints: MediaStreamConstraints,
): Promise<MediaStream> {
  const capture = (wanted: MediaStreamConstraints): Promise<MediaStream> =>
    navigator.mediaDevices.getUserMedia(wanted)
  const deviceId = requestedDeviceId(constraints.audio)
  const isRoute = isAndroidInputRouteId(deviceId)
  if (!isAndroidInputRoutesSupported()) {
    if (!isRoute) return await capture(constraints)
    // A route's id means nothing to getUserMedia, so it isn't passed on. The error takes the name
    // that getUserMedia uses for a missing device.
    throw Object.assign(new Error('Native input route unavailable'), { name: 'NotFoundError' })
  }
  // An ordinary device goes past the coordinator, so its stream neither holds a route nor blocks
  // one.
  if (deviceId && deviceId !== 'default' && !isRoute) return await capture(constraints)

  const { audio } = constraints
  // The id is dropped for routes and for "default" alike: the phone's route decides which
  // microphone is heard. Other wishes, such as echo cancellation, stay.
  const { deviceId: _route, ...anyDevice } = typeof audio === 'object' ? audio : {}
  const withoutDevice = { ...constraints, audio: typeof audio === 'object' ? anyDevice : audio }
  // Null keeps the phone's own choice, yet the stream is still counted, so a later open with a
  // headset is refused while this one lives.
  return await inputRouteCoordinator.open(isRoute ? deviceId : null, () => capture(withoutDevice))
}

/**
 * "default" and no id at all both stand for the phone's own choice.
 */
const routeOf = (deviceId: string | null): string | null =>
  deviceId && deviceId !== 'default' ? deviceId : null

export async function reusePhoneInputRoute(
  stream: MediaStream,
  currentId: string | null,
  wantedId: string | null,
): Promise<boolean> {
  // With a headset attached the phone's own choice may not be its microphone, so this gives an id
  // only if the phone's microphone is the sole route.
  const onlyPhone = async (): Promise<string | null> => {
    const routes = await readRoutes()
    const [only] = routes ?? []
    return routes?.length === 1 && only?.kind === 'phone' ? only.id : null
  }
  const phoneRoute = await onlyPhone()
  if (phoneRoute === null) return false
  return await inputRouteCoordinator.reusePhone({
    stream,
    phoneRoute,
    current: routeOf(currentId),
    wanted: routeOf(wantedId),
    // Asked anew around the switch, because a headset may appear while the request is queued or
    // the route is being applied.
    isPhoneOnlyRoute: async () => (await onlyPhone()) === phoneRoute,
  })
}
