/*
 * Lists microphones and speakers from whichever source applies, be it a phone session, the desktop
 * harness, the native shell or the page, and stores the results in the shared CaptureState. Each
 * refresh in the iOS app also rebuilds the microphone to speaker bindings, which depend on both
 * lists. A speaker refresh then checks whether the chosen speaker is still there and, if not, asks
 * for the default one. Failures differ: a microphone listing reports and rethrows, while a speaker
 * listing falls back to the default entry.
 */
import { describeAudioDiagnosticError, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isApp, isBrowser, isIosApp } from '@/core/platform'
import { t } from '@/locales'
import { getDesktopHarnessAudioDevices } from '../desktop/harnessDevices'
import { isDesktopHarnessAudioConfigured } from '../pcm/harnessAudio'
import { phoneAudioPort } from '../phone/port'
import type { CaptureState } from '../state'
import type { AudioDeviceOption, IosMicrophoneSpeakerBinding } from '../types'
import { getAudioDevices } from './audioDeviceListener'
import type { BuildAudioDiagnosticSnapshot } from './diagnosticSnapshot'
import { normalizeDeviceLabel } from './labels'
import { bindSpeakersToMicrophones, isReceiver } from './speakerBindings'

/**
 * Both getters also replace the matching list in the capture state, so calling one changes what
 * the diagnostics and the bindings see.
 */
export interface DeviceLists {
  getMicrophoneSources(): Promise<AudioDeviceOption[]>
  /** Never fails: there is always the default speaker. */
  getSpeakerSources(): Promise<AudioDeviceOption[]>
  /** A speaker with this id is gone. Never so while the browser hides all ids, as before permission. */
  isSpeakerGone(deviceId: string | null): boolean
  /**
   * Null for a missing or empty id, for a microphone without a binding, and outside the iOS app,
   * where the bindings are kept empty.
   */
  getSpeakerBindingForMicrophoneDevice(microphoneId?: string | null): IosMicrophoneSpeakerBinding | null
}

/** No entry has an id: the browser hides them until the user allowed a microphone. */
export const areIdsHidden = (devices: readonly { deviceId: string }[]): boolean =>
  devices.every(({ deviceId }) => !deviceId)

export interface DeviceListsNeeds {
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
  /** The chosen speaker is gone. */
  selectDefaultSpeaker(): Promise<void>
}

export function createDeviceLists(
  state: CaptureState,
  { buildAudioDiagnosticSnapshot, selectDefaultSpeaker }: DeviceListsNeeds,
): DeviceLists {
  // Starts as true so that no speaker is taken for gone before a first listing has succeeded.
  let speakerIdsHidden = true

  const isSpeakerGone = (id: string | null): boolean =>
    id !== null && !speakerIdsHidden && !state.speakerSources.some(({ deviceId }) => deviceId === id)

  function rebuildIosMicrophoneSpeakerBindings(): void {
    // Elsewhere the bindings are emptied rather than left alone, so lookups find nothing.
    if (!isIosApp()) {
      state.iosSpeakerBindings = []
      return
    }
    state.iosSpeakerBindings = bindSpeakersToMicrophones(state.microphoneSources, state.speakerSources)
    console.info('[AudioStream] speakers bound to microphones:', state.iosSpeakerBindings)
  }

  function keepMicrophones(devices: AudioDeviceOption[]): AudioDeviceOption[] {
    state.microphoneSources = devices
    rebuildIosMicrophoneSpeakerBindings()
    return devices
  }

  async function getMicrophoneSources(): Promise<AudioDeviceOption[]> {
    try {
      // The await must stay inside the try: returning the bare promise would let a rejection pass
      // the catch below.
      return keepMicrophones(await listMicrophones())
    } catch (error) {
      console.error('[AudioStream] microphones could not be listed:', error)
      reportAudioDiagnostic('get_microphone_sources_failed', {
        phase: 'get_microphone_sources',
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeAudioDiagnosticError(error),
      })
      // Callers have to handle this themselves; the microphone opener, for one, catches it and
      // keeps its stream.
      throw error
    }
  }

  async function listSpeakers(): Promise<AudioDeviceOption[]> {
    const speakers = createSpeakerList(state.currentSpeakerId)
    if (isApp()) {
      // Native devices go in before the page's, so where both carry the same label the native id
      // stands, unless the page's id is the chosen one.
      for (const device of await getAudioDevices()) {
        if (device.isOutput) speakers.add(device.id, device.name, device.type)
      }
    }
    const devices = await navigator.mediaDevices.enumerateDevices()
    const outputs = devices.filter(({ kind }) => kind === 'audiooutput')
    for (const { deviceId, label } of outputs) speakers.add(deviceId, label)
    const listed = speakers.list()
    // Both halves are needed. The page may hide its ids while the native shell has already named
    // speakers, and then the list is longer than one and can be relied on to miss a device. With
    // no outputs at all, areIdsHidden is true for the empty array, so a lone default entry counts
    // as hidden too.
    speakerIdsHidden = areIdsHidden(outputs) && listed.length === 1
    return listed
  }

  async function getSpeakerSources(): Promise<AudioDeviceOption[]> {
    if (phoneAudioPort.getMobileAudioSession()) return (state.speakerSources = [])
    try {
      state.speakerSources = await listSpeakers()
    } catch (error) {
      console.error('[AudioStream] speakers could not be listed:', error)
      // Leaving here skips the check below, so a failed listing does not cost the user the chosen
      // speaker.
      return (state.speakerSources = [defaultSpeaker()])
    }
    rebuildIosMicrophoneSpeakerBindings()
    // Has to follow the assignment above, because isSpeakerGone looks in state.speakerSources.
    if (isSpeakerGone(state.currentSpeakerId)) await selectDefaultSpeaker()
    return state.speakerSources
  }

  return {
    getMicrophoneSources,
    getSpeakerSources,
    isSpeakerGone,
    getSpeakerBindingForMicrophoneDevice: (microphoneId) =>
      (microphoneId &&
        state.iosSpeakerBindings.find((binding) => binding.microphoneDeviceId === microphoneId)) ||
      null,
  }
}

/**
 * The first source that applies wins: a phone session, then the harness, then the page's own
 * devices.
 */
async function listMicrophones(): Promise<AudioDeviceOption[]> {
  const phoneLabel = t('audioSource.phoneMicrophone')
  const session = phoneAudioPort.getMobileAudioSession()
  if (session) return await session.sources(phoneLabel)
  if (await isDesktopHarnessAudioConfigured()) return await getDesktopHarnessAudioDevices()

  const devices = await navigator.mediaDevices.enumerateDevices()
  // Copied into plain objects because the browser's MediaDeviceInfo exposes its fields through
  // prototype getters, which the object spread in tidyAndroidInputs would lose.
  const inputs: AudioDeviceOption[] = devices
    .filter(({ kind }) => kind === 'audioinput')
    .map(({ deviceId, label, groupId, kind }) => ({ deviceId, label, groupId, kind }))
  if (isAndroidApp()) {
    // Not awaited, so the diagnostic does not delay the listing.
    void phoneAudioPort.reportAndroidAudioInputDiagnostic('devices', inputs)
    // Only null or undefined from the native side leads to the tidied page list; an empty native
    // list is returned as it is.
    return (
      (await phoneAudioPort.getNativeInputRouteSources(phoneLabel)) ?? tidyAndroidInputs(inputs, phoneLabel)
    )
  }
  // Sorting in place is fine here as `inputs` is a fresh array. The sort is stable, so a, default,
  // b becomes default, a, b.
  return isBrowser() ? inputs.sort(byDefaultFirst) : inputs
}

/**
 * For one = 'a' and other = 'default' this gives 1 - 0 = 1, which moves the default ahead. Two
 * ordinary devices give 0 and keep their order.
 */
const byDefaultFirst = (one: AudioDeviceOption, other: AudioDeviceOption): number =>
  Number(other.deviceId === 'default') - Number(one.deviceId === 'default')

/** Android lists one microphone once for each way of holding the phone. */
const tidyAndroidInputs = (inputs: AudioDeviceOption[], phoneLabel: string): AudioDeviceOption[] =>
  inputs
    .filter(({ label }) => !label.toLowerCase().includes('earpiece'))
    .map((input) => (input.label.toLowerCase() === 'speakerphone' ? { ...input, label: phoneLabel } : input))

const defaultSpeaker = (): AudioDeviceOption => ({
  deviceId: 'default',
  label: t('audioSource.defaultSpeaker'),
})

/** One entry a speaker, though phone and page both list it; the chosen id wins. */
function createSpeakerList(chosenId: string | null) {
  // Keyed by normalised label, so " desk  speaker " and "Desk Speaker" meet in one entry.
  const byKey = new Map<string, AudioDeviceOption>()
  return {
    add(deviceId: string, label: string, type?: string): void {
      // The map is keyed by label, so the same id under a second label has to be looked for
      // separately.
      const isKnown = [...byKey.values()].some((speaker) => speaker.deviceId === deviceId)
      // The system's own 'default' entry is dropped because list() puts a translated one in front.
      if (!deviceId || deviceId === 'default' || isKnown) return
      if (isIosApp() && isReceiver(label, type)) return
      // Speakers without a label fall back to their id, or all of them would merge under the empty
      // key.
      const key = normalizeDeviceLabel(label) || `id:${deviceId}`
      const present = byKey.get(key)
      // The first entry with a label stays unless the newcomer is the chosen speaker. With 'a'
      // present and 'b' chosen, 'b' passes and takes over the entry.
      if (present && (deviceId !== chosenId || present.deviceId === chosenId)) return
      // Setting an existing key keeps its place in the map, so a replacement does not reorder the
      // list.
      byKey.set(key, { deviceId, label: label || t('audioSource.unknownDevice') })
    },
    list: (): AudioDeviceOption[] => [defaultSpeaker(), ...byKey.values()],
  }
}
