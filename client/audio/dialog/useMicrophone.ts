/** The microphone: on or off, and which one. Of the live task, of a call, or of somebody's set-up. */
import { computed, shallowRef } from 'vue'
import { toast } from '@/kit/toast'
import { iosBroadcastDeferredHandoff, iosBroadcastStartPending } from '../phone/broadcastState'
import { phoneAudioPort } from '../phone/port'
import { useAudioStreamStore } from '../store'
import type { AudioDeviceOption } from '../types'
import { useUserConfigStore } from '@/core/deviceSettings'
import { resolveUserErrorMessage } from '@/core/errors'
import { isAndroidApp, isIosApp } from '@/core/platform'
import { t } from '@/locales'
import { DEFAULT_DEVICE, type DeviceRow, isSameDevice, labelMicrophone, withDefault } from './rows'
import type { SourceDialogProps } from './types'
import type { SourceSwitching } from './useSourceSwitching'

export interface MicrophoneNeeds {
  switching: SourceSwitching
  /** Inputs that the dialog has listed for a call itself, or null. */
  ownInputs: () => readonly AudioDeviceOption[] | null
  headsetName: () => string | null
  turnComputerSoundOff(): Promise<void>
  chooseForSetup(deviceId: string): void
}

export function useMicrophone(props: SourceDialogProps, needs: MicrophoneNeeds) {
  const { switching } = needs
  const audio = useAudioStreamStore()
  /** Android opens a microphone slowly; until then the one before keeps its mark. */
  const pending = shallowRef<{ deviceId: string; previousId: string } | null>(null)

  const isOn = computed(() =>
    props.callRuntime ? !props.callRuntime.micMuted : audio.getAudioSourceState.microphoneEnabled,
  )
  /** Why it can't be switched on, for as long as the last try holds. */
  const obstacle = computed(() => {
    const isTaskMicrophone = !props.callRuntime && !props.setupMicrophones
    // A call and a set-up show no obstacle here, and neither does a microphone that is on, even if
    // the store still holds a reason.
    const reason = isTaskMicrophone && !isOn.value && audio.microphoneObstacle
    if (!reason) return ''
    return resolveUserErrorMessage(reason, t('audioSource.microphoneFailed'), { useRawMessage: false })
  })
  // While a phone's own session runs with its microphone off, no row can be chosen; choose checks
  // this too, not just the view.
  const areRowsDisabled = computed(
    () =>
      !props.setupMicrophones &&
      !props.callRuntime &&
      phoneAudioPort.getMobileAudioSession() !== null &&
      !isOn.value,
  )

  /** The device that carries the mark; "" stands for the default one. */
  function selectedId(): string | null {
    // Null marks no row at all, whereas an empty string would mark the default one.
    if (props.callRuntime?.inputUnavailable) return null
    const chosen = props.setupMicrophones?.selected ?? props.callRuntime?.inputDeviceId
    // An empty string passes here as a real choice, because ?? skips just null and undefined.
    if (chosen !== undefined) return chosen
    // While Android opens "b" after "a", this still gives "a", and the row of "b" is shown as
    // pending instead.
    return pending.value?.previousId ?? audio.currentMicrophoneId ?? ''
  }

  const rows = computed<DeviceRow[]>(() => {
    // The set-up's list goes first, then the one listed for a call, then the store's. An empty
    // list from an earlier source still wins, leaving what withDefault makes of it.
    const devices = props.setupMicrophones?.devices ?? needs.ownInputs() ?? audio.microphoneSources
    const selected = selectedId()
    // With a mobile session no row is shown as opening, though the mark still stays on the
    // previous device.
    const opening = phoneAudioPort.getMobileAudioSession() ? null : pending.value?.deviceId
    return withDefault(devices).map((device) => ({
      deviceId: device.deviceId,
      label: labelMicrophone(device, needs.headsetName()),
      isSelected: selected !== null && isSameDevice(device.deviceId, selected),
      isPending: device.deviceId === opening,
    }))
  })

  const fail = (error: unknown): void =>
    void toast.error(resolveUserErrorMessage(error, t('audioSource.microphoneFailed')))

  async function moveTask(deviceId?: string): Promise<void> {
    // Preference and message follow the finished switch. If it fails, neither happens and the
    // error is shown by the callers, change and choose.
    await switching.switchTaskSource('microphone', deviceId)
    switching.rememberMicrophone(true)
    toast.success(t('audioSource.microphoneEnabled'))
  }

  /** For a phone's own session, off and on is the way out of a device that doesn't open. */
  const chosenBefore = (): string | null =>
    phoneAudioPort.getMobileAudioSession() ? null : useUserConfigStore().getCachedMicrophoneDeviceId()

  async function switchMicrophone(on: boolean): Promise<void> {
    const isInternal = audio.getAudioSourceState.systemEnabled
    // This covers a live iPhone task that hears the system sound or has no mobile session.
    // Switching on moves the task to the microphone; switching off is ignored.
    if (switching.isIosTaskLive() && (isInternal || !phoneAudioPort.getMobileAudioSession())) {
      // A live task can't be without a source.
      if (on) await moveTask()
      return
    }
    // This is awaited before the microphone is touched, so an error here leaves the microphone as
    // it was.
    if (isIosApp() && isInternal) await needs.turnComputerSoundOff()
    // Only switching on names a device; switching off passes null.
    await audio.toggleMicrophone(on, on ? chosenBefore() : null)
    switching.rememberMicrophone(on)
    toast.success(t(on ? 'audioSource.microphoneEnabled' : 'audioSource.microphoneDisabled'))
  }

  async function change(on: boolean): Promise<void> {
    // A call knows muting alone, so on = true becomes setMicMuted(false). The store, the
    // remembered preference and the busy state play no part.
    if (props.callRuntime) return props.callRuntime.setMicMuted(!on)
    try {
      if (isIosApp() && iosBroadcastStartPending.value) {
        // A broadcast start that is still pending is merely cancelled, and the microphone stays as
        // it is. With a deferred handoff the start is aborted first and the switch below still
        // follows. Neither way asks isBusy.
        if (!iosBroadcastDeferredHandoff.value) return void phoneAudioPort.cancelIosBroadcastStart()
        await phoneAudioPort.abortIosBroadcastStart()
      } else if (switching.isBusy.value) {
        return
      }
      await switchMicrophone(on)
    } catch (error) {
      fail(error)
    }
  }

  async function select(deviceId: string | null): Promise<void> {
    const result = await audio.selectMicrophone(deviceId)
    switching.rememberMicrophone(true)
    // After a fallback to the default device the microphone still counts as on and is remembered
    // so; the warning then names the device that took over.
    if (result !== 'default_fallback') return
    const device = labelMicrophone({ deviceId: DEFAULT_DEVICE, label: '' }, null)
    toast.warning(`${t('audioSource.microphoneFailed')}；${t('audio.switchedToDevice', { device })}`)
  }

  async function choose({ deviceId, isSelected }: DeviceRow): Promise<void> {
    const isDefault = deviceId === DEFAULT_DEVICE
    // The default device has a different form for each receiver: the set-up gets an empty string,
    // the store null, and a call the row's own id. The set-up's choice is passed on even while
    // sources are switching.
    if (props.setupMicrophones) return needs.chooseForSetup(isDefault ? '' : deviceId)
    if (switching.isBusy.value || areRowsDisabled.value) return
    try {
      if (props.callRuntime) return void (await props.callRuntime.switchMicrophone(deviceId))
      // The pending start has to be gone before another microphone is chosen, or both would act on
      // the same sources.
      if (isIosApp() && iosBroadcastDeferredHandoff.value) await phoneAudioPort.abortIosBroadcastStart()
      // The marked row needs no work only while the microphone is on. When it is off, choosing the
      // same row goes on to the selection below.
      if (isOn.value && isSelected) {
        console.debug('[AudioSourceDialog] This microphone is in use already')
        return
      }
      // The device in use is noted before the selection starts, because the store's
      // currentMicrophoneId may change on the way.
      if (isAndroidApp()) pending.value = { deviceId, previousId: audio.currentMicrophoneId ?? '' }
      // A live iPhone task on system sound needs its whole source switched, not just another
      // input.
      if (switching.isIosTaskLive() && audio.getAudioSourceState.systemEnabled) {
        await moveTask(deviceId)
      } else {
        await select(isDefault ? null : deviceId)
      }
    } catch (error) {
      fail(error)
    } finally {
      // Failure clears this too, so the mark returns to what the store reports.
      pending.value = null
    }
  }

  return {
    isOn,
    obstacle,
    hasMeter: computed(() => Boolean(props.callRuntime) || isOn.value),
    // The first source that has a level wins; a level of 0 counts as one, so silence in a set-up
    // doesn't fall through to the store.
    level: (): number =>
      props.setupMicrophones?.level ?? props.callRuntime?.inputLevel ?? audio.getMicrophoneVolume,
    label: (): string => t(isIosApp() ? 'audioSource.phoneMicrophone' : 'audioSource.microphoneAudio'),
    rows,
    areRowsDisabled,
    change,
    choose,
  }
}
