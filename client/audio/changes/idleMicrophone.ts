/** Closes a microphone that nobody records with while the page can't use it, and opens it again. */
import { createLatest } from '@shared/util/latest'
import { isIosApp, isMobile, isTablet } from '@/core/platform'
import type { SourceToggles } from '../sources/toggles'
import { DEFAULT_MICROPHONE, type CaptureState } from '../state'

/**
 * The one owner whose blocking remembers a microphone to be opened later; other keys just close
 * it.
 */
const PHONE_OWNER = 'phone'

export interface IdleMicrophone {
  /** At least one page that only plays audio is open. */
  readonly isBlocked: boolean
  /**
   * Does nothing off phones and tablets, or when no microphone is on.
   */
  releaseMicrophoneForBackground(signal?: AbortSignal): Promise<void>
  restoreMicrophoneForForeground(signal?: AbortSignal): Promise<void>
  /** Something else had taken the microphone; it may have given it back. */
  restoreMicrophoneAfterConflict(signal?: AbortSignal): Promise<void>
  /**
   * An owner counts once however often it blocks. With restore set to false, the microphone
   * remembered for the phone mode is forgotten. A failed switch is logged and not thrown.
   */
  setIdleMicrophoneRecoveryBlocked(blocked: boolean, ownerKey?: string, restore?: boolean): Promise<void>
  /** The phone mode was there before the first initialisation: its microphone is restored afterwards. */
  rememberForPhoneMode(deviceId: string | null): void
}

export interface IdleMicrophoneNeeds {
  toggleMicrophone: SourceToggles['toggleMicrophone']
  /** Aborts when the store gives up everything. */
  lifetime(): AbortSignal
}

export function createIdleMicrophone(
  state: CaptureState,
  { toggleMicrophone, lifetime }: IdleMicrophoneNeeds,
): IdleMicrophone {
  // Keys instead of a counter, so that a repeated block by one owner needs no second unblock.
  const owners = new Set<string>()
  // Kept apart from the pending restore in the state, which every block clears.
  let phoneModeRestore: string | null = null
  const restores = createLatest()

  // A missing id means the default device. It gets a name here because null in the remembered
  // values means that there is nothing to restore.
  const currentMicrophone = (): string => state.currentMicrophoneId ?? DEFAULT_MICROPHONE

  async function releaseMicrophoneForBackground(signal?: AbortSignal): Promise<void> {
    if (!isMobile() && !isTablet()) return
    if (!state.microphoneEnabled || state.deviceState === 'NO_DEVICE') {
      console.debug('[AudioStream] no microphone to release')
      return
    }
    // Taken before the switch-off, which may clear the current id. Cancelling the hold then keeps
    // a restore that is still running from erasing this value when it ends.
    state.pendingMicrophoneRestore = currentMicrophone()
    restores.cancel()
    await toggleMicrophone(false, null, { skipSaveConfig: true, signal }, true, 'background_release')
  }

  async function restoreMicrophoneForForeground(signal?: AbortSignal): Promise<void> {
    if (!state.pendingMicrophoneRestore) return
    if (owners.size > 0) {
      // Forgotten and not just put off: once the page is unblocked, only the phone mode's own
      // memory can bring a microphone back.
      state.pendingMicrophoneRestore = null
      console.info('[AudioStream] microphone stays closed: this page only plays')
      return
    }
    const isCurrent = restores.hold()
    const deviceId =
      state.pendingMicrophoneRestore === DEFAULT_MICROPHONE ? null : state.pendingMicrophoneRestore
    // If this throws, the remembered microphone stays, so a later return to the page tries again.
    await toggleMicrophone(true, deviceId, { skipSaveConfig: true, signal }, true, 'foreground_restore')
    // A release that came meanwhile remembered a microphone of its own.
    if (isCurrent()) state.pendingMicrophoneRestore = null
  }

  async function restoreMicrophoneAfterConflict(signal?: AbortSignal): Promise<void> {
    if (!state.audioConflictByMuted) return
    // Fetched before the first wait, so that it is the lifetime in which this began. If that one
    // ends during the release, the microphone is not opened again.
    const own = lifetime()
    await releaseMicrophoneForBackground(signal)
    if (signal?.aborted || own.aborted) return
    await restoreMicrophoneForForeground(signal)
    // An aborted attempt leaves the flag set, and the next return tries once more.
    if (!signal?.aborted) state.audioConflictByMuted = false
  }

  async function block(ownerKey: string): Promise<void> {
    const isIdle = state.recordingState === 'IDLE'
    // With "mine" open, "mine" is remembered. If hiding the page had closed it already, the
    // pending one is taken, and if neither exists the earlier memory stays.
    if (ownerKey === PHONE_OWNER && isIdle) {
      phoneModeRestore =
        (state.microphoneEnabled ? currentMicrophone() : state.pendingMicrophoneRestore) ?? phoneModeRestore
    }
    // Has to follow the lines above, which may still read it.
    state.pendingMicrophoneRestore = null
    if (!state.microphoneEnabled || !isIdle) return
    await toggleMicrophone(false, null, true, true, 'viewer_release')
  }

  async function unblock(): Promise<void> {
    if (owners.size > 0 || !phoneModeRestore) return
    const restore = phoneModeRestore
    // Cleared before anything is awaited, so one memory opens the microphone at most once.
    phoneModeRestore = null
    const isInUse = state.microphoneEnabled || (isIosApp() && state.systemEnabled)
    if (isInUse || state.recordingState !== 'IDLE') return
    // A hidden page stops here: the value waits in the state until the page is shown and restores
    // it.
    state.pendingMicrophoneRestore = restore
    restores.cancel()
    if (!document.hidden) await restoreMicrophoneForForeground()
  }

  return {
    get isBlocked() {
      return owners.size > 0
    },
    releaseMicrophoneForBackground,
    restoreMicrophoneForForeground,
    restoreMicrophoneAfterConflict,
    async setIdleMicrophoneRecoveryBlocked(blocked, ownerKey = 'page', restore = true) {
      // Repeating the present state of an owner is no change, and neither is unblocking one that
      // never blocked.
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
      // Outside the phone mode nothing is kept, and a microphone remembered earlier wins over this
      // one.
      if (owners.has(PHONE_OWNER)) phoneModeRestore ??= deviceId ?? DEFAULT_MICROPHONE
    },
  }
}
