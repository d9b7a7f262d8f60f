/** The microphones that there are, and the chosen one, which follows them as they come and go. */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { DEFAULT_DEVICE, type Device, preferredHeadsetInput } from './headset'

export interface MicrophoneOptions {
  /** Names the browser's default input, instead of leaving the choice to the system. */
  useBrowserDefault?: boolean
  preferHeadset?: boolean
  initialDevice?: string
}

/** Ids and labels are hidden until the permission is given. */
const isNamed = ({ deviceId, label }: Device): boolean => Boolean(deviceId && label)

/** Nothing is known where the list can't be read, and the last one stays. */
const listDevices = async (): Promise<Device[]> =>
  (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? []

export function createMicrophoneChoice(isActive: () => boolean, options: MicrophoneOptions) {
  const devices = shallowRef<Device[]>([])
  const selected = ref(options.initialDevice || DEFAULT_DEVICE)
  const enumeration = createLatest()
  let mayGuessHeadset = options.preferHeadset ?? false

  function select(deviceId: string): void {
    mayGuessHeadset = false
    selected.value = deviceId
  }

  async function refreshDevices(): Promise<void> {
    const isNewest = enumeration.begin()
    const all = await listDevices()
    if (!isNewest() || all.length === 0) return
    const inputs = all.filter(({ kind }) => kind === 'audioinput')
    devices.value = inputs
    if (inputs.length > 0 && !inputs.some(isNamed)) return
    if (selected.value !== DEFAULT_DEVICE) {
      const isListWhole = !options.useBrowserDefault || inputs.every(isNamed)
      const isPresent = inputs.some(({ deviceId }) => deviceId === selected.value)
      if (isListWhole && !isPresent) selected.value = DEFAULT_DEVICE
    } else if (isActive() && mayGuessHeadset) {
      selected.value = preferredHeadsetInput(all, inputs)?.deviceId ?? DEFAULT_DEVICE
    }
  }

  const browserDefault = (): string | undefined =>
    (devices.value.find(({ deviceId }) => deviceId === DEFAULT_DEVICE) ?? devices.value[0])?.deviceId

  onScopeDispose(enumeration.cancel)
  return { devices, selected, select, refreshDevices, browserDefault }
}
