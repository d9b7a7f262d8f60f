/** The speaker on which translations are heard: the live task's, or that of a call. */
import { computed } from 'vue'
import { toast } from '@/kit/toast'
import { useAudioStreamStore } from '../store'
import { resolveUserErrorMessage } from '@/core/errors'
import { isApp } from '@/core/platform'
import { t } from '@/locales'
import { sourceDialogTaskPort } from './ports'
import { DEFAULT_DEVICE, type DeviceRow, isSameDevice, labelSpeaker, withDefault } from './rows'
import type { SourceDialogProps } from './types'
import type { SourceSwitching } from './useSourceSwitching'

const FULL_METER = 51
/** Speech is quiet most of the time: the curve keeps its lower part low. */
const METER_CURVE = 1.35

/** An output level of 0 to 100 as the meters, made for microphones, show it best. */
export const speakerMeter = (level: number): number =>
  Math.round((Math.min(100, Math.max(0, level)) / 100) ** METER_CURVE * FULL_METER)

export function useSpeaker(props: SourceDialogProps, switching: SourceSwitching) {
  const audio = useAudioStreamStore()
  const isFixed = computed(() => props.callRuntime?.supportsOutputSelection() === false)

  const rows = computed<DeviceRow[]>(() => {
    const call = props.callRuntime
    const selected = call ? call.outputDeviceId : (audio.currentSpeakerId ?? '')
    const listed = (call && props.setupMicrophones?.speakers) || audio.speakerSources
    return withDefault(isFixed.value ? [] : listed).map((device) => ({
      deviceId: device.deviceId,
      label: labelSpeaker(device, isFixed.value),
      isSelected: !call?.outputBlocked && isSameDevice(device.deviceId, selected),
    }))
  })

  async function choose({ deviceId, isSelected }: DeviceRow): Promise<void> {
    const call = props.callRuntime
    if (isFixed.value || (switching.isBusy.value && !props.setupMicrophones)) return
    // The mark is still on the old output while a change is on its way: choosing it takes the change back.
    if (isSelected && (call?.pendingOutput ?? null) === null) return
    const isDefault = deviceId === DEFAULT_DEVICE
    try {
      await (call
        ? call.setOutputDevice(isDefault ? '' : deviceId)
        : audio.selectSpeaker(isDefault ? null : deviceId))
    } catch (error) {
      toast.error(resolveUserErrorMessage(error, t('audioSource.speakerFailed')))
    }
  }

  return {
    isShown: computed(() => Boolean(props.callRuntime) || !isApp()),
    rows,
    areRowsDisabled: computed(
      () => Boolean(props.setupMicrophones) && !props.callRuntime?.supportsOutputSelection(),
    ),
    level: (): number =>
      props.setupMicrophones
        ? 0
        : speakerMeter(props.callRuntime?.outputLevel ?? sourceDialogTaskPort.speechLevel()),
    choose,
  }
}
