/*
 * Reads the active mode from two switches, phone mode and the task's presentation mode, and
 * changes it by setting them. A choice has to pass the sign-in and then the lock before it enters
 * phone mode or leaves it for another mode. The presentation switch is read back after it is set,
 * because the task may not grant the change, and the answer follows from what is found.
 */
import { computed, type ComputedRef } from 'vue'
import { toast } from '@/kit/toast'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { usePhoneModeGuideStore, usePhoneModeStore } from '@/features/call'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort } from '../ports'
import type { AppMode } from './appModes'

export interface ModeSelection {
  activeMode: ComputedRef<AppMode>
  /** Answers whether the mode is the active one afterwards; a refusal tells the user why. */
  selectMode(mode: AppMode): boolean
}

/** The mode is not stored anywhere: it follows from the two areas that have a switch of their own. */
export function useModeSelection(): ModeSelection {
  const auth = useAuthStore()
  const ui = useUiStore()
  const task = useTransRecordStore()
  const phoneMode = usePhoneModeStore()
  const guide = usePhoneModeGuideStore()
  const findMode = (): AppMode => {
    // Phone mode wins if both switches are on.
    if (phoneMode.enabled) return 'phone'
    return task.speechShareModeEnabled ? 'presentation' : 'translation'
  }

  // Also asked when the active mode is chosen again, so during a call even `phone` gets a warning
  // and false.
  function isLocked(): boolean {
    const reason = phoneMode.isBusy
      ? 'callLink.modeLockedTip'
      : presentationPort.canEdit()
        ? null
        : 'speechShare.modeSwitchLockedTip'
    if (reason) toast.warning(t(reason))
    return reason !== null
  }

  function enterCallMode(): boolean {
    // Noted before the switch is set, so the tutorial opens only on entering.
    const wasOn = phoneMode.enabled
    if (task.speechShareModeEnabled) task.setSpeechShareModeEnabled(false)
    // The presentation could not be ended, so phone mode stays as it was.
    if (task.speechShareModeEnabled) return false
    phoneMode.enabled = true
    guide.markSeen()
    if (!wasOn) guide.openTutorialOnce()
    return true
  }

  function leaveCallModeFor(mode: AppMode): boolean {
    // Has to be read before the switches change, or entering a presentation would look like
    // choosing it again.
    const previous = findMode()
    const presents = mode === 'presentation'
    // Not undone if the presentation is refused: the mode is then translation, and the answer is
    // false.
    phoneMode.enabled = guide.tutorialVisible = false
    if (task.speechShareModeEnabled !== presents) task.setSpeechShareModeEnabled(presents)
    if (findMode() !== mode) return false
    if (presents && previous !== mode) ui.openSpeechShareFeatureGuideAutomatically()
    return true
  }

  function selectMode(mode: AppMode): boolean {
    if (!auth.isAuthenticated) {
      ui.showLoginModal = true
      return false
    }
    if (isLocked()) return false
    return mode === 'phone' ? enterCallMode() : leaveCallModeFor(mode)
  }

  return { activeMode: computed(findMode), selectMode }
}
