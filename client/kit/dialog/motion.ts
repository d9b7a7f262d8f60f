import type { InjectionKey, Ref } from 'vue'
import { sleep } from '@shared/util/time'
import {
  isAndroidUserAgent,
  isApp,
  isDesktop,
  isHarnessMode,
  isIosBrowser,
  isPhoneBrowser,
} from '@/core/platform'

const MOTION_BUDGET_MS = 320

/** An ancestor that publishes true keeps the dialogs inside it moving in harness mode. */
export const ONBOARDING_DIALOG_MOTION_KEY: InjectionKey<Readonly<Ref<boolean>>> =
  Symbol('onboarding-dialog-motion')

export function prefersReducedMotion(): boolean {
  return window.matchMedia?.('(prefers-reduced-motion: reduce)').matches ?? false
}

export function isMotionAllowed(reduced: boolean, keptInHarness: boolean): boolean {
  return !reduced && (!isHarnessMode() || keptInHarness)
}

/** To be awaited between closing one dialog and opening the next, so that two motions don't overlap. */
export function waitDialogMotion(): Promise<void> {
  if (prefersReducedMotion()) return Promise.resolve()
  return sleep(MOTION_BUDGET_MS)
}

export function resolveMobileDialogTransition(): 'mobile-center-fade' | undefined {
  if (isDesktop()) return undefined
  const isPhone = isApp() || isPhoneBrowser() || isIosBrowser() || isAndroidUserAgent()
  return isPhone ? 'mobile-center-fade' : undefined
}
