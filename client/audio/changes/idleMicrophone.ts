/** Closes a microphone that nobody records with while the page can't use it, and opens it again. */
import { createLatest } from '@shared/util/latest'
import { isIosApp, isMobile, isTablet } from '@/core/platform'
import type { SourceToggles } from '../sources/toggles'
import type { CaptureState } from '../state'

/** Stands for the system's default where a device id is remembered. */
const DEFAULT_MICROPHONE = 'DEFAULT'
const PHONE_OWNER = 'phone'

export interface IdleMicrophone {
  /** At least one page that only plays audio is open. */
  readonly isBlocked: boolean
  readonly hasPendingRestore: boolean
  releaseMicrophoneForBackground(signal?: AbortSignal): Promise<void>
  restoreMicrophoneForForeground(signal?: AbortSignal): Promise<void>
  forgetPendingMicrophoneRestore(): void
  setIdleMicrophoneRecoveryBlocked(blocked: boolean, ownerKey?: string, restore?: boolean): Promise<void>
  /** The phone mode was there before the first initialisation: its microphone is restored afterwards. */
  rememberForPhoneMode(deviceId: string | null): void
}

export function createIdleMicrophone(
  state: CaptureState,
  toggleMicrophone: SourceToggles['toggleMicrophone'],
): IdleMicrophone {
  const owners = new Set<string>()
  let pendingRestore: string | null = null
  let phoneModeRestore: string | null = null
  const restores = createLatest()

  const currentMicrophone = (): string => state.currentMicrophoneId ?? DEFAULT_MICROPHONE

  async function releaseMicrophoneForBackground(signal?: AbortSignal): Promise<void> {
    if (!isMobile() && !isTablet()) return
    if (!state.microphoneEnabled || state.deviceState === 'NO_DEVICE') {
      console.debug('[AudioStream] no microphone to release')
      return
    }
    pendingRestore = currentMicrophone()
    restores.cancel()
    await toggleMicrophone(false, null, { skipSaveConfig: true, signal }, true, 'background_release')
  }

  async function restoreMicrophoneForForeground(signal?: AbortSignal): Promise<void> {
    if (!pendingRestore) return
    if (owners.size > 0) {
      pendingRestore = null
      console.info('[AudioStream] microphone stays closed: this page only plays')
      return
    }
    const isCurrent = restores.hold()
    const deviceId = pendingRestore === DEFAULT_MICROPHONE ? null : pendingRestore
    await toggleMicrophone(true, deviceId, { skipSaveConfig: true, signal }, true, 'foreground_restore')
    // A release that came meanwhile remembered a microphone of its own.
    if (isCurrent()) pendingRestore = null
  }

  async function block(ownerKey: string): Promise<void> {
    const isIdle = state.recordingState === 'IDLE'
    if (ownerKey === PHONE_OWNER && isIdle) {
      phoneModeRestore = (state.microphoneEnabled ? currentMicrophone() : pendingRestore) ?? phoneModeRestore
    }
    pendingRestore = null
    if (!state.microphoneEnabled || !isIdle) return
    await toggleMicrophone(false, null, true, true, 'viewer_release')
  }

  async function unblock(): Promise<void> {
    if (owners.size > 0 || !phoneModeRestore) return
    const restore = phoneModeRestore
    phoneModeRestore = null
    const isInUse = state.microphoneEnabled || (isIosApp() && state.systemEnabled)
    if (isInUse || state.recordingState !== 'IDLE') return
    pendingRestore = restore
    restores.cancel()
    if (!document.hidden) await restoreMicrophoneForForeground()
  }

  return {
    get isBlocked() {
      return owners.size > 0
    },
    get hasPendingRestore() {
      return pendingRestore !== null
    },
    releaseMicrophoneForBackground,
    restoreMicrophoneForForeground,
    forgetPendingMicrophoneRestore() {
      pendingRestore = null
    },
    async setIdleMicrophoneRecoveryBlocked(blocked, ownerKey = 'page', restore = true) {
      if (owners.has(ownerKey) === blocked) return
      if (blocked) owners.add(ownerKey)
      else owners.delete(ownerKey)
      if (!restore) phoneModeRestore = null
      try {
        await (blocked ? block(ownerKey) : unblock())
      } catch (error) {
        console.error('[AudioStream] idle microphone was not switched:', error)
      }
    },
    rememberForPhoneMode(deviceId) {
      if (owners.has(PHONE_OWNER)) phoneModeRestore ??= deviceId ?? DEFAULT_MICROPHONE
    },
  }
}
