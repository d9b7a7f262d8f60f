/** What the trial's card listens to. Only its scripted form opens a microphone itself. */
import { computed, reactive, ref, watch } from 'vue'
import { useOnboardingLightMessage } from '@/core/account'
import { t } from '@/locales'
import type { TrialSources } from '../../trial/types'
import { DEFAULT_DEVICE } from '../devices/headset'
import { microphoneLevelMeter } from '../devices/microphoneLevelMeter'
import { localText } from '../messages'
import type { TranslationPreviewProps } from './types'

export function useCardSources(
  props: TranslationPreviewProps,
  isGuideSpeaking: () => boolean,
  onChange: (sources: TrialSources) => void,
) {
  const message = useOnboardingLightMessage()
  // With nothing given, the card starts with the microphone on and system sound off.
  const microphone = ref(props.selectedAudioSources?.microphone ?? true)
  const system = ref(props.selectedAudioSources?.system ?? false)
  // An empty id counts as missing too and means the default device.
  const givenDevice = (): string => props.microphoneDeviceId || DEFAULT_DEVICE
  // The meter is wanted only in the scripted form, while it runs with the microphone on and the
  // guide is silent.
  const meter = microphoneLevelMeter(
    () => !props.live && props.running && microphone.value && !isGuideSpeaking(),
    (wasRefused) => {
      // Turning the switch off also makes the condition above false, so it doesn't ask for the
      // device again until the user turns it back on.
      microphone.value = false
      message.warning(localText(wasRefused ? 'desktop.denied' : 'desktop.unavailable'))
    },
    { initialDevice: givenDevice() },
  )

  watch(givenDevice, meter.select)
  watch(
    () => props.selectedAudioSources,
    (given) => {
      microphone.value = given?.microphone ?? microphone.value
      system.value = given?.system ?? system.value
    },
    { deep: true },
  )
  // Every report restarts a running trial, so what came from the trial is never reported back.
  watch([microphone, system, meter.selected], ([hasMicrophone, hasSystem, deviceId]) => {
    // If system sound was given as false and the user turns it on, the values differ and
    // `onChange` is called. Once the trial hands back true, they match and nothing more is
    // reported.
    const given = props.selectedAudioSources
    const isAsGiven =
      hasMicrophone === given?.microphone && hasSystem === given.system && deviceId === givenDevice()
    if (props.live && !isAsGiven) onChange({ microphone: hasMicrophone, system: hasSystem, deviceId })
  })
  // The names of the devices are hidden until a microphone has been opened.
  watch(() => props.running, meter.refreshDevices)

  // The default entry comes first and is left out of the rest. Nameless devices are numbered from
  // 2, since the default takes the first place; the index counts named ones as well, so a nameless
  // device after a named one gets 3.
  const devices = computed(() => [
    { id: DEFAULT_DEVICE, label: t('audioSource.defaultMicrophone') },
    ...meter.devices.value
      .filter(({ deviceId }) => deviceId && deviceId !== DEFAULT_DEVICE)
      .map(({ deviceId, label }, at) => ({
        id: deviceId,
        label: label || `${t('audioSource.microphoneAudio')} ${at + 2}`,
      })),
  ])

  // The level is the trial's `liveVolume` when live, or 0 without one, and otherwise the meter's
  // own.
  return reactive({
    microphone,
    system,
    devices,
    deviceId: meter.selected,
    isMeterReady: meter.ready,
    level: computed(() => (props.live ? (props.liveVolume ?? 0) : meter.volume.value)),
  })
}

export type CardSources = ReturnType<typeof useCardSources>
