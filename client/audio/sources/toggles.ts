/** The operations by which the user turns sources on and off. */
import { useUserConfigStore } from '@/core/deviceSettings'
import { desktopApi, isAndroidApp, isBrowser, isIosApp } from '@/core/platform'
import { t } from '@/locales'
import type { DeviceLists } from '../devices/deviceLists'
import type { MicrophoneChoice } from '../devices/microphoneChoice'
import type { EvidenceRecorder } from '../evidence/recorder'
import { isTransientCaptureError } from '../failures'
import type { ToggleMicrophoneOptions, ToggleSystemOptions } from '../members'
import { iosBroadcastActive } from '../phone/broadcastState'
import { beginAudioOperation, finishAudioOperation } from '../phone/observedOperation'
import { phoneAudioPort } from '../phone/port'
import type { AudioOperationRecord } from '../phone/types'
import { observeAudio, type CaptureState } from '../state'
import type { MicrophoneSelectionResult } from '../types'
import type { BrowserShare } from './browserShare'
import type { MicrophoneWishes } from './microphoneWishes'
import { applyIosInternalAudio } from './phoneSource'
import type { SourceRelease } from './release'
import type { SwitchAudioSource } from './switchAudioSource'
import type { SwitchRequest } from './switchRequest'

/**
 * With these reasons a microphone that waits to be restored is forgotten. Others, such as
 * restore_previous, leave it pending.
 */
const USER_REASONS = ['microphone_on', 'microphone_off', 'select_input']

export interface SourceToggles {
  toggleMicrophone(
    enable: boolean,
    deviceId?: string | null,
    options?: boolean | ToggleMicrophoneOptions,
    allowDefaultMicrophoneFallback?: boolean,
    reason?: string | AudioOperationRecord,
    evidenceOrigin?: string,
  ): Promise<void>
  /**
   * Resolves with default_fallback when the default input had to step in. Rejects with the first
   * error if the chosen device failed, even when the previous one runs again.
   */
  selectMicrophone(deviceId?: string | null): Promise<MicrophoneSelectionResult>
  toggleSystem(enable: boolean, options?: ToggleSystemOptions): Promise<void>
}

export interface SourceTogglesNeeds {
  evidence: Pick<EvidenceRecorder, 'note'>
  lists: Pick<DeviceLists, 'getSpeakerBindingForMicrophoneDevice'>
  release: Pick<SourceRelease, 'releaseAllAudioSources'>
  share: Pick<BrowserShare, 'withShare' | 'abandonPicker'>
  switchAudioSource: SwitchAudioSource
  microphoneWishes: Pick<MicrophoneWishes, 'wish'>
  microphoneChoice: Pick<MicrophoneChoice, 'save'>
  selectSpeaker(deviceId?: string | null): Promise<void>
  supportsWebSpeakerSinkSwitch(): boolean
  whenSystemAudioIsKnown(): Promise<void>
  /** Aborts when the store gives up everything. */
  lifetime(): AbortSignal
}

export function createSourceToggles(state: CaptureState, needs: SourceTogglesNeeds): SourceToggles {
  const { evidence, release, switchAudioSource } = needs
  // The microphone as it was before iOS internal audio took over, or null when there is nothing to
  // go back to.
  let iosMicrophoneBeforeInternal: { enabled: boolean; deviceId: string | null } | null = null

  // Records the wish first and then switches, in two steps if another device has to close. It
  // resolves without an error when the signal aborts or a newer wish takes over, so a resolved
  // promise does not prove that the microphone runs.
  const toggleMicrophone: SourceToggles['toggleMicrophone'] = async (
    enable,
    deviceId,
    options = false,
    allowDefaultMicrophoneFallback = true,
    reason = enable ? 'microphone_on' : 'microphone_off',
    evidenceOrigin,
  ) => {
    // A bare boolean stands for skipSaveConfig and brings no signal.
    const { skipSaveConfig = false, signal }: ToggleMicrophoneOptions =
      typeof options === 'boolean' ? { skipSaveConfig: options } : options
    if (signal?.aborted) return

    const isNamed = typeof reason === 'string'
    // The user decided, so nothing is left to restore.
    if (isNamed && USER_REASONS.includes(reason)) state.pendingMicrophoneRestore = null
    // A string begins an operation that is also finished here. A record belongs to the caller, who
    // finishes it, so that several attempts can share one.
    const record = isNamed ? beginAudioOperation(reason, observeAudio(state)) : reason
    const common = {
      signal,
      diagnosticContext: record,
      evidenceOrigin: evidenceOrigin ?? (isNamed ? reason : 'unknown'),
    }
    const lifetime = needs.lifetime()
    // Switching off, an empty id and a missing id all give null, which means the default input.
    const wantedId = (enable && deviceId) || null
    // Must be read before the wish, which writes the new values to the state.
    const { microphoneEnabled: wasOn, currentMicrophoneId: previousId } = state
    const wish = needs.microphoneWishes.wish(enable, wantedId)
    const rollBack = (error: unknown): void => {
      // The phone refused this one, and goes on with the one before.
      if (enable && state.nativeOwnerActive) return wish.replace(true, previousId)
      // The device may be free again soon, so the wish stands: after a NotReadableError on B the
      // state still says on, with B.
      if (enable && isTransientCaptureError(error)) return
      evidence.note('rollback', { word: enable ? 'microphone_on' : 'microphone_off' })
      // A failed switch-on leaves the microphone off. A failed switch-off leaves it marked as on,
      // without a device id.
      wish.replace(!enable, null)
    }
    let failure: unknown
    try {
      // From A to B this runs one switch with the microphone off before the one that opens B. It
      // is skipped when the device stays the same, the microphone was off, or a mobile audio
      // session exists.
      if (enable && wasOn && wantedId !== previousId && !phoneAudioPort.getMobileAudioSession()) {
        // Some devices only open while the other one is closed.
        await switchAudioSource({ ...common, useMicrophone: false, useSystem: state.systemEnabled, rollBack })
        // A switch-off may have come while the old device closed. Going on would open the new one
        // against that newer wish.
        if (signal?.aborted || lifetime.aborted || !wish.isCurrent()) return
      }
      // The system flag is read again here, since it may have changed while the first switch ran.
      await switchAudioSource({
        ...common,
        useMicrophone: enable,
        useSystem: state.systemEnabled,
        deviceId: wantedId,
        allowDefaultMicrophoneFallback,
        rollBack,
        commit() {
          // Runs once the device is open, so a failed choice is not saved. Fallbacks and restores
          // pass skipSaveConfig, and switching off saves nothing.
          if (enable && !skipSaveConfig) needs.microphoneChoice.save(wantedId)
        },
      })
    } catch (error) {
      // Of a wish that a newer one has replaced, nobody waits for the outcome.
      if (signal?.aborted || !wish.isCurrent()) return
      failure = error
      console.error('[AudioStream] microphone toggle failed:', error)
      throw error
    } finally {
      // Runs after the quiet returns too, where failure is still undefined.
      if (isNamed) finishAudioOperation(record, observeAudio(state), failure)
    }
  }

  async function reusePhoneMicrophone(deviceId: string | null): Promise<boolean> {
    // The phone can reroute a running stream just when the microphone is the sole source and
    // ready. In other cases false sends the caller to an ordinary switch.
    const isOnlySource = state.microphoneEnabled && !state.systemEnabled
    const isRunning = state.currentSourceType === 'microphone' && state.deviceState === 'READY'
    if (!isAndroidApp() || !isOnlySource || !isRunning || !state.activeStream) return false
    if (!(await phoneAudioPort.reusePhoneInputRoute(state.activeStream, state.currentMicrophoneId, deviceId)))
      return false
    // No switch takes place on this path, so the device, its label and the saved choice are
    // updated by hand. A device that is not in the list gets null as its name.
    state.currentMicrophoneId = deviceId
    state.currentActualDeviceName =
      state.microphoneSources.find((input) => input.deviceId === deviceId)?.label ?? null
    needs.microphoneChoice.save(deviceId)
    return true
  }

  // Tries the wanted device, then the previous one, then the default input. Fallbacks run just
  // when the microphone was on before; otherwise a failure leaves it off.
  async function switchMicrophoneDevice(
    deviceId: string | null,
    record?: AudioOperationRecord,
  ): Promise<MicrophoneSelectionResult> {
    // No await lies between this check and setting the flag below, so two calls can't both pass.
    if (state.isSelectingMicrophone || state.isSwitchingAudioSource) {
      throw new Error(t('audioSource.microphoneFailed'))
    }
    const wasOn = state.microphoneEnabled
    const previousId = state.currentMicrophoneId
    // The default fallback is disallowed inside a single attempt, because the previous device must
    // get its turn before the default.
    const turnOn = (id: string | null, reason: string, skipSaveConfig: boolean): Promise<void> =>
      toggleMicrophone(true, id, skipSaveConfig, false, record ?? reason)
    /** Nobody chose what serves in the place of the one that was asked for. */
    const fallBackTo = (id: string | null, reason: string): Promise<boolean> =>
      succeeds(() => turnOn(id, reason, true))

    state.isSelectingMicrophone = true
    try {
      if (await reusePhoneMicrophone(deviceId)) return 'selected'
      await turnOn(deviceId, 'select_input', false)
      return 'selected'
    } catch (error) {
      if (wasOn) {
        // The previous device runs again, but the caller must still learn that the wanted one
        // failed.
        if (await fallBackTo(previousId, 'restore_previous')) throw error
        if (state.nativeOwnerActive) throw error
        // With a null previousId the default has just been tried as the previous device, so it is
        // not tried twice.
        if (previousId && (await fallBackTo(null, 'fallback_default'))) return 'default_fallback'
      }
      // Nothing could be opened, so the microphone is recorded as off.
      needs.microphoneWishes.wish(false, null)
      throw error
    } finally {
      state.isSelectingMicrophone = false
    }
  }

  async function selectMicrophone(deviceId?: string | null): Promise<MicrophoneSelectionResult> {
    const requestedId = deviceId || null
    const record = beginAudioOperation('select_input', observeAudio(state))
    // Neither report is awaited, so a slow phone does not hold up the choice.
    const report = (step: 'begin' | 'end' | 'failed'): void => {
      void phoneAudioPort.reportAndroidAudioOperation(`select_${step}`, { requestedId })
      void phoneAudioPort.reportIosAudioSnapshot(`source_${step}`, { requestedId, target: 'microphone' })
    }
    let failure: unknown
    report('begin')
    try {
      const result = await switchMicrophoneDevice(requestedId, record)
      // Follows the device that really serves: after a fallback to the default input, the speaker
      // goes to its default as well.
      await moveSpeakerAlong(result === 'default_fallback' ? null : requestedId)
      report('end')
      return result
    } catch (error) {
      failure = error
      report('failed')
      throw error
    } finally {
      finishAudioOperation(record, observeAudio(state), failure)
    }
  }

  // The default microphone brings the default speaker. A named one brings the speaker bound to it,
  // and without a binding the speaker stays as it is.
  async function moveSpeakerAlong(microphoneId: string | null): Promise<void> {
    if (phoneAudioPort.getMobileAudioSession() || !needs.supportsWebSpeakerSinkSwitch()) return
    if (!microphoneId) return await needs.selectSpeaker(null)
    const speakerId = needs.lists.getSpeakerBindingForMicrophoneDevice(microphoneId)?.speakerDeviceId
    if (speakerId) await needs.selectSpeaker(speakerId)
  }

  function switchToIosInternalAudio(): void {
    // Remembered just on the way in. A second call while internal audio runs would otherwise
    // overwrite the microphone to return to.
    if (!state.systemEnabled) {
      iosMicrophoneBeforeInternal = {
        enabled: state.microphoneEnabled,
        deviceId: state.currentMicrophoneId,
      }
    }
    release.releaseAllAudioSources()
    applyIosInternalAudio(state)
    state.recordingState = 'IDLE'
  }

  async function switchFromIosInternalAudio(options: ToggleSystemOptions): Promise<void> {
    const { signal, diagnosticContext, manageIosBroadcast = true } = options
    const config = useUserConfigStore()
    const before = iosMicrophoneBeforeInternal
    // An explicit option wins, then the remembered state, then the saved preference. A false
    // counts as an answer: restoreMicrophone false keeps the microphone off even if it was on
    // before.
    const restore = options.restoreMicrophone ?? before?.enabled ?? config.getPreferredMicrophoneEnabled()
    const deviceId = options.microphoneDeviceId ?? before?.deviceId ?? config.getCachedMicrophoneDeviceId()
    state.systemEnabled = false
    state.currentSourceType = null
    state.deviceState = 'NO_DEVICE'
    state.recordingState = 'IDLE'
    try {
      // With manageIosBroadcast set to false the broadcast is left to the caller.
      if (manageIosBroadcast) await phoneAudioPort.stopIosBroadcast()
      if (signal?.aborted) return
      if (restore) {
        const reason = diagnosticContext ?? 'internal_to_microphone'
        // Saves nothing, as going back to a microphone is not a new choice. The caller's record is
        // used when there is one.
        await toggleMicrophone(true, deviceId, { skipSaveConfig: true, signal }, true, reason)
      }
      iosMicrophoneBeforeInternal = null
    } catch (error) {
      if (signal?.aborted) return
      release.releaseAllAudioSources()
      state.recordingState = 'IDLE'
      state.microphoneEnabled = false
      state.currentMicrophoneId = null
      // A broadcast that is still active takes over again, and the remembered microphone is kept
      // for the next attempt. Without one the state becomes ERROR and the memory is dropped.
      if (iosBroadcastActive.value) {
        applyIosInternalAudio(state)
      } else {
        state.deviceState = 'ERROR'
        iosMicrophoneBeforeInternal = null
      }
      throw error
    }
  }

  async function toggleSystem(enable: boolean, options: ToggleSystemOptions = {}): Promise<void> {
    const { signal } = options
    if (signal?.aborted) return
    if (isIosApp()) {
      if (enable) switchToIosInternalAudio()
      else await switchFromIosInternalAudio(options)
      return
    }
    if (enable && desktopApi()?.platform === 'darwin') {
      // Availability may not be settled yet, and reading it too early could refuse a Mac that
      // supports the capture.
      await needs.whenSystemAudioIsKnown()
      if (signal?.aborted) return
      if (!state.systemAudioAvailable) throw new Error('macOS system audio capture is unavailable')
    }
    // The switch runs inside withShare, which gets the signal as well, because in a browser the
    // sound has to come from a share by the user.
    if (enable && isBrowser()) return await needs.share.withShare(() => switchSystem(true, signal), signal)
    // Switching off, or on outside a browser, has no use for a picker that may still be open.
    needs.share.abandonPicker()
    await switchSystem(enable, signal)
  }

  async function switchSystem(enable: boolean, signal?: AbortSignal): Promise<void> {
    const origin = enable ? 'system_on' : 'system_off'
    // A function and not a value, so that each switch reads the state of its moment: the first
    // asks for the new system setting, the one after a failure for the setting that was rolled
    // back.
    const choice = (): SwitchRequest => ({
      useMicrophone: state.microphoneEnabled,
      useSystem: state.systemEnabled,
      deviceId: state.currentMicrophoneId,
      keepsMicrophone: true,
      signal,
      evidenceOrigin: origin,
    })
    function rollBack(): void {
      // A browser's share that was closed can't be had back.
      state.systemEnabled = !enable && !isBrowser()
      evidence.note('rollback', { word: origin })
    }
    // Must come before choice() is called, which takes useSystem from here.
    state.systemEnabled = enable
    try {
      await switchAudioSource({ ...choice(), rollBack })
    } catch (error) {
      if (signal?.aborted) return
      // The failed switch has closed the microphone too.
      if (enable) await succeeds(() => switchAudioSource(choice()))
      throw error
    }
  }

  return { toggleMicrophone, selectMicrophone, toggleSystem }
}

/**
 * Turns a rejection into false, so fallbacks can be tried in a row while the caller still holds
 * the error that started them.
 */
async function succeeds(step: () => Promise<unknown>): Promise<boolean> {
  try {
    await step()
    return true
  } catch {
    // The first failure is the one that the caller hears of.
    return false
  }
}
