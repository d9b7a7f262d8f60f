import { computed, type ComputedRef } from 'vue'
import { toast } from '@/kit/toast'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { t } from '@/locales'
import { callModePort, presentationPort } from '../ports'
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
  const findMode = (): AppMode => {
    if (callModePort.isOn()) return 'phone'
    return presentationPort.isOn() ? 'presentation' : 'translation'
  }

  function isLocked(): boolean {
    const reason = callModePort.isBusy()
      ? 'callLink.modeLockedTip'
      : presentationPort.canEdit()
        ? null
        : 'speechShare.modeSwitchLockedTip'
    if (reason) toast.warning(t(reason))
    return reason !== null
  }

  function enterCallMode(): boolean {
    const wasOn = callModePort.isOn()
    if (presentationPort.isOn()) presentationPort.setOn(false)
    if (presentationPort.isOn()) return false
    callModePort.setOn(true)
    if (!callModePort.isOn()) return false
    callModePort.markSeen()
    if (!wasOn) callModePort.openTutorialOnce()
    return true
  }

  function leaveCallModeFor(mode: AppMode): boolean {
    const previous = findMode()
    const presents = mode === 'presentation'
    if (callModePort.isOn()) callModePort.setOn(false)
    if (presentationPort.isOn() !== presents) presentationPort.setOn(presents)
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
