/** Turns the device events of phones and browsers into one kind of notice. */
import { NATIVE_FEATURE, isAndroidApp, isApp, isNativeFeatureSupported, phonePlugin } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { phoneAudioPort } from '../phone/port'

/**
 * Only changeType is certain. The phone fills in the rest as far as it knows the device, while
 * changes found by comparing browser lists carry nothing else.
 */
export interface AudioDeviceChangeEvent {
  changeType: 'connected' | 'disconnected' | 'unknown'
  deviceName?: string
  deviceType?: string
  isInput?: boolean
  isOutput?: boolean
}

export interface NativeAudioDevice {
  id: string
  name: string
  type: string
  isInput: boolean
  isOutput: boolean
}

export interface NativeInputDevice {
  name: string
  type: string
}

interface AudioDevicePlugin {
  startListening(): Promise<void>
  getAudioDevices(): Promise<{ devices?: NativeAudioDevice[] }>
  getCurrentInputDevice(): Promise<{ device?: NativeInputDevice | null }>
  getBluetoothInputName(options: { requestPermission: boolean }): Promise<{ name?: string }>
  addListener(
    event: 'audioDeviceChanged',
    listener: (event: {
      changeType: AudioDeviceChangeEvent['changeType']
      device?: Partial<NativeAudioDevice>
    }) => void,
  ): Promise<unknown>
  addListener(
    event: 'bluetoothAudioStateChanged',
    listener: (event: { state: number; previousState: number }) => void,
  ): Promise<unknown>
}

type ChangeCallback = (event: AudioDeviceChangeEvent) => void

const plugin = (): AudioDevicePlugin | null => phonePlugin<AudioDevicePlugin>('AudioDevice')

/**
 * One listener for the whole page. It doubles as the mark that listening has begun, and nothing
 * here clears it.
 */
let callback: ChangeCallback | null = null
/**
 * The device ids at the last look. The browser's event doesn't say what changed, so each change is
 * found by comparing with this set.
 */
let knownIds = new Set<string>()
let bluetoothPreparation: Promise<unknown> | null = null

/** Listens from the first call on, for as long as the page lives. */
export async function startAudioDeviceListener(onChange: ChangeCallback): Promise<void> {
  // The first callback stays in use; one given by a later call is ignored.
  if (callback) {
    console.debug('[AudioDeviceListener] already listening')
    return
  }
  // Set before the first await, so that a second call made meanwhile returns early and no listener
  // is added twice.
  callback = onChange
  const native = isApp() && (await listenToPhone())
  if (native && isAndroidApp()) {
    // Not awaited, and a failure is only logged: device changes are reported without the Bluetooth
    // states too.
    plugin()
      ?.addListener(
        'bluetoothAudioStateChanged',
        (event) => void phoneAudioPort.reportAndroidBluetoothAudioState(event),
      )
      .catch((error: unknown) => console.debug('[AudioDeviceListener] no Bluetooth states:', error))
  }
  // The cast admits what the types hide: browsers leave mediaDevices undefined on pages without a
  // secure context.
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (devices) {
    // Read before the listener is added, so there is something to compare with. If it can't be
    // read the set is empty, and the first change that finds a device counts as 'connected'.
    knownIds = await readIds().catch(() => new Set<string>())
    devices.addEventListener('devicechange', () => void handlePlatformChange())
  } else if (!native) {
    console.warn('[AudioDeviceListener] nothing reports device changes here')
  }
}

async function listenToPhone(): Promise<boolean> {
  try {
    const phone = plugin()
    if (!phone) return false
    // Registered before startListening, so that nothing reported right after the start is lost.
    await phone.addListener('audioDeviceChanged', ({ changeType, device }) => {
      console.info('[AudioDeviceListener] phone:', changeType, device?.type)
      callback?.({
        changeType,
        deviceName: device?.name,
        deviceType: device?.type,
        isInput: device?.isInput,
        isOutput: device?.isOutput,
      })
    })
    await phone.startListening()
    return true
  } catch (error) {
    console.error('[AudioDeviceListener] the phone does not report device changes:', error)
    // False lets the caller go on with the browser's events, and warn if those are missing too.
    return false
  }
}

async function readIds(): Promise<Set<string>> {
  const devices = await navigator.mediaDevices.enumerateDevices()
  // Cameras are left out, so plugging one in changes nothing in the set and is seen as 'unknown'.
  return new Set(devices.filter(({ kind }) => kind !== 'videoinput').map(({ deviceId }) => deviceId))
}

async function handlePlatformChange(): Promise<void> {
  try {
    const ids = await readIds()
    const changeType = compareIds(knownIds, ids)
    // Updated even if no notice follows, so the same change isn't found again next time. When the
    // list can't be read, the old set stays.
    knownIds = ids
    // The phone reports its own changes, and better.
    if (changeType !== 'unknown' || !isApp()) callback?.({ changeType })
  } catch (error) {
    console.error('[AudioDeviceListener] devices could not be listed:', error)
    // Something did change, so the listener is still told, without saying what.
    callback?.({ changeType: 'unknown' })
  }
}

function compareIds(before: Set<string>, now: Set<string>): AudioDeviceChangeEvent['changeType'] {
  // Additions are looked at first: going from a and b to b and c is 'connected', although a has
  // gone. Only a pure loss is 'disconnected', and equal sets give 'unknown'.
  if ([...now].some((id) => !before.has(id))) return 'connected'
  return [...before].some((id) => !now.has(id)) ? 'disconnected' : 'unknown'
}

export async function getAudioDevices(): Promise<NativeAudioDevice[]> {
  try {
    // In the app only the plugin is asked. Without it the list is empty; the browser's list isn't
    // used as a substitute.
    if (isApp()) return (await plugin()?.getAudioDevices())?.devices ?? []
    const devices = await navigator.mediaDevices.enumerateDevices()
    // Browsers hold labels back until the microphone is permitted, hence the general names for
    // devices without one.
    return devices
      .filter(({ kind }) => kind !== 'videoinput')
      .map(({ deviceId, label, kind }) => ({
        id: deviceId,
        name: label || (kind === 'audioinput' ? 'Microphone' : 'Speaker'),
        type: 'unknown',
        isInput: kind === 'audioinput',
        isOutput: kind === 'audiooutput',
      }))
  } catch (error) {
    console.error('[AudioDeviceListener] devices could not be listed:', error)
    // A failure looks the same as having no devices; only the log tells them apart.
    return []
  }
}

export async function getNativeCurrentInputDevice(): Promise<NativeInputDevice | null> {
  try {
    // Null stands for a missing plugin, no current input and a failed call alike, so callers can't
    // draw more from it than "not known".
    return (await plugin()?.getCurrentInputDevice())?.device ?? null
  } catch (error) {
    console.error('[AudioDeviceListener] current input is unknown:', error)
    return null
  }
}

/**
 * With refresh the version information is loaded again and the user may be asked for permission;
 * without it the call relies on what is already known and asks for nothing.
 */
export async function getAndroidBluetoothInputName(refresh = false): Promise<string | null> {
  try {
    // An app that was updated while the page lived may have learnt it.
    if (refresh) await useVersionStore().initVersionInfo()
    // An app too old for this call must not receive it. The check follows the refresh above, so
    // that it uses the new version.
    if (!isNativeFeatureSupported(NATIVE_FEATURE.ANDROID_BLUETOOTH_INPUT_NAME)) return null
    const answer = await plugin()?.getBluetoothInputName({ requestPermission: refresh })
    // A name made of blanks becomes an empty string after trimming and is turned into null as
    // well.
    return answer?.name?.trim() || null
  } catch (error) {
    console.debug('[AudioDeviceListener] no Bluetooth input name:', error)
    return null
  }
}

/** Asks once for the right to see Bluetooth, so that a headset can be the input. */
export async function prepareAndroidBluetoothAudio(): Promise<void> {
  if (!isAndroidApp()) return
  // The promise is kept, not its result, so callers arriving at the same time share a single
  // request. It never rejects, because errors become null above; a failed attempt therefore also
  // counts as done and isn't repeated while the page lives.
  bluetoothPreparation ??= getAndroidBluetoothInputName(true)
  await bluetoothPreparation
}
