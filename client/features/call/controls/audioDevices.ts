/*
 * Holds the microphones and speakers on offer for a call in two refs that stay empty until
 * loadDevices is called. A load asks the page, the native session or both, and replaces each list
 * for which it got an answer. A newer load or a change of runtime makes a running one stale, so a
 * late answer can't fill the lists.
 */
import { onScopeDispose, shallowRef, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import type { AudioDeviceOption } from '@/audio'
import { logFailure } from '../api/failures'
import { findNativeCallSession, listNativeMicrophones } from '../runtime/microphone/nativeCapture'
import { isNamedDevice } from '../runtime/microphone/openStream'
import type { CallLinkRuntime } from '../runtime/runtime'

type Listed = readonly (AudioDeviceOption | MediaDeviceInfo)[]

/** The entry for the system's default is added by whoever shows the list. */
const named = (devices: Listed, kind: AudioDeviceOption['kind']): AudioDeviceOption[] =>
  devices
    .filter((device) => device.kind === kind && isNamedDevice(device.deviceId))
    .map(({ deviceId, label, groupId }) => ({ deviceId, label, groupId, kind }))

/**
 * Null stands for a failed question, unlike an empty list, which does replace what is shown.
 */
async function tryListing(list: () => Promise<Listed>): Promise<Listed | null> {
  try {
    return await list()
  } catch (error) {
    logFailure('No list of devices', error)
    return null
  }
}

/** The microphones and speakers that a call may use. A list that can't be had stays as it was. */
export function useCallLinkAudioDevices(getRuntime: () => CallLinkRuntime | undefined) {
  const devices = shallowRef<AudioDeviceOption[]>([])
  const speakers = shallowRef<AudioDeviceOption[]>([])
  const loads = createLatest()

  function takeSpeakers(runtime: CallLinkRuntime, listed: AudioDeviceOption[]): void {
    const isChosen = ({ deviceId }: AudioDeviceOption): boolean => deviceId === runtime.outputDeviceId
    // Only a speaker that was listed before counts as removed. With b chosen, going from [a, b] to
    // [a] reports it, but from [] to [a] does not. The old list is compared here, so it is
    // replaced last.
    if (speakers.value.some(isChosen) && !listed.some(isChosen))
      runtime.confirmOutputRemoved(runtime.outputDeviceId)
    speakers.value = listed
  }

  async function loadDevices(): Promise<void> {
    const runtime = getRuntime()
    if (!runtime) return
    const isCurrent = loads.begin()
    const native = await findNativeCallSession()
    const hasOutputs = runtime.supportsOutputSelection()
    // With a native session the page is asked for speakers alone, and only if one can be chosen.
    const ofPage =
      !native || hasOutputs ? await tryListing(() => navigator.mediaDevices.enumerateDevices()) : null
    const inputs = native ? await tryListing(() => listNativeMicrophones(native)) : ofPage
    if (!isCurrent()) return
    if (inputs) devices.value = named(inputs, 'audioinput')
    if (hasOutputs && ofPage) takeSpeakers(runtime, named(ofPage, 'audiooutput'))
  }

  function forget(): void {
    loads.cancel()
    devices.value = speakers.value = []
  }
  // Sync, so that no load can finish between the change of runtime and its cancelling.
  watch(getRuntime, forget, { flush: 'sync' })
  onScopeDispose(loads.cancel)

  return { devices, speakers, loadDevices }
}
