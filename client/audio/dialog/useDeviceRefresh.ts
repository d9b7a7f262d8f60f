/** Keeps the device lists fresh while they are looked at. */
import { type Ref, ref, shallowRef, watch } from 'vue'
import { getAndroidBluetoothInputName } from '../devices/audioDeviceListener'
import { useAudioStreamStore } from '../store'
import type { AudioDeviceOption } from '../types'
import { isAndroidApp, isApp, isUiForeground } from '@/core/platform'
import { isNamelessHeadset } from './rows'
import type { SourceDialogProps } from './types'

const REFRESH_MS = 2000

/** Runs the task now and then at every interval, but never twice at once. Returns what ends it. */
export function repeat(task: () => Promise<unknown>, intervalMs: number): () => void {
  let isRunning = false
  async function run(): Promise<void> {
    // A tick that finds the last run unfinished is dropped, not queued. A task of 5 s at an
    // interval of 2 s starts at 0 and then at 6 s, since the ticks at 2 s and 4 s do nothing.
    if (isRunning) return
    isRunning = true
    try {
      await task()
    } catch (error) {
      console.warn('[AudioSourceDialog] The devices were not refreshed:', error)
    } finally {
      isRunning = false
    }
  }
  void run()
  const timer = setInterval(run, intervalMs)
  // This stops later ticks, but a run already under way goes on to its end, so a task has to check
  // for itself whether its result is still wanted.
  return () => clearInterval(timer)
}

export interface DeviceRefresh {
  /** Inputs that a phone's page lists itself for a call; null where the store does it. */
  ownInputs: Readonly<Ref<readonly AudioDeviceOption[] | null>>
  /** What the one headset is called that Android doesn't name. */
  headsetName: Readonly<Ref<string | null>>
}

export interface DeviceRefreshNeeds {
  askSetup(): void
  refreshVirtualMic(): Promise<void>
}

export function useDeviceRefresh(props: SourceDialogProps, needs: DeviceRefreshNeeds): DeviceRefresh {
  const audio = useAudioStreamStore()
  const ownInputs = shallowRef<readonly AudioDeviceOption[] | null>(null)
  const headsetName = ref<string | null>(null)
  let headsetLookup = 0

  const isLookedAt = (): boolean => props.visible && isUiForeground.value

  async function refreshInputs(): Promise<void> {
    if (!isApp() || !props.callRuntime?.usesWebMicrophone()) {
      // Null sends useMicrophone on to the store's own list, which the next call refreshes.
      ownInputs.value = null
      await audio.getMicrophoneSources()
      return
    }
    const devices = await navigator.mediaDevices.enumerateDevices()
    // Browsers leave deviceId empty until the microphone is permitted; such an entry couldn't be
    // chosen.
    ownInputs.value = devices.filter(({ kind, deviceId }) => kind === 'audioinput' && deviceId)
  }

  async function nameHeadset(): Promise<void> {
    const lookup = (headsetLookup += 1)
    const isOnlyOne = audio.microphoneSources.filter(isNamelessHeadset).length === 1
    const name = isOnlyOne ? await getAndroidBluetoothInputName() : null
    // With no nameless headset, or with two, the old name goes at once. A name that was looked up
    // counts only if no newer lookup has begun and the lists are still shown; an empty one becomes
    // null.
    if (!isOnlyOne || (lookup === headsetLookup && isLookedAt())) headsetName.value = name || null
  }

  async function refreshDevices(): Promise<void> {
    await Promise.all([refreshInputs(), audio.getSpeakerSources()])
    // The naming counts headsets in the store's microphoneSources, so it has to wait for the lists
    // above.
    if (isAndroidApp()) await nameHeadset()
  }

  async function refreshAudioDeviceLists(): Promise<void> {
    if (props.setupMicrophones) needs.askSetup()
    else await Promise.all([needs.refreshVirtualMic(), refreshDevices()])
  }

  watch(
    [isLookedAt, () => Boolean(props.setupMicrophones), () => Boolean(props.callRuntime)],
    ([isShown], _before, onCleanup) => {
      // Any change of the three sources ends the old repetition before a new one starts, and that
      // one runs at once: a set-up or call that appears gets its lists without waiting for a tick.
      if (isShown) onCleanup(repeat(refreshAudioDeviceLists, REFRESH_MS))
    },
    { immediate: true },
  )
  return { ownInputs, headsetName }
}
