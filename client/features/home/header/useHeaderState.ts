import { computed, ref } from 'vue'
import { useWindowSize } from '@/kit'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getDesktopOS, isDesktop, isDesktopBrowser, isIosUserAgent } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { usePhoneModeGuideStore, usePhoneModeStore } from '@/features/call'
import { useTransRecordStore } from '@/realtime/task'
import { type CreditStatistics, useUserTimeCreditStore } from '@/realtime/usage'
import { useModeSelection } from '../modes/useModeSelection'

const TITLE_BAR_HEIGHT = 36

/** Windows too low for a ruler get one row without the logo. */
export type HeaderLayout = 'low' | 'medium' | 'wide'

/** Left of this month's time, in percent. An organisation without any left has used all of it. */
export function getRingPercent(
  { availableTime = 0, currentMonthTotalTime = 0 }: Partial<CreditStatistics>,
  isOrganisation: boolean,
): number {
  if (isOrganisation && availableTime === 0) return 100
  return currentMonthTotalTime === 0 ? 0 : Math.round((availableTime / currentMonthTotalTime) * 100)
}

const isDesktopClass = (): boolean =>
  isDesktop() || (isDesktopBrowser() && !isIosUserAgent(navigator) && !/android/i.test(navigator.userAgent))

/** What the header shows where, derived from the stores. Nothing in here changes by the second. */
export function useHeaderState() {
  const task = useTransRecordStore()
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const usage = useUserTimeCreditStore()
  const version = useVersionStore()
  const phoneMode = usePhoneModeStore()
  const guide = usePhoneModeGuideStore()
  const { activeMode } = useModeSelection()
  const { isMediumWidth, isMobileWidth, isCompactHeight } = useWindowSize()
  const hasDesktopClass = isDesktopClass()
  const isModeMenuOpen = ref(false)

  const layout = computed<HeaderLayout>(() => {
    if (isCompactHeight.value) return 'low'
    return isMediumWidth.value ? 'medium' : 'wide'
  })
  const isBusy = computed(() => (phoneMode.enabled ? phoneMode.isBusy : task.taskStatus !== 'idle'))

  /** Signed out or busy: the time. Otherwise the choice of a mode, where it has the room. */
  const centre = computed<'clock' | 'modes' | null>(() => {
    if (!auth.isAuthenticated || isBusy.value) return 'clock'
    const hasRoom = layout.value === 'low' ? !isMobileWidth.value : layout.value === 'wide'
    return hasDesktopClass && hasRoom ? 'modes' : null
  })
  /** How else a mode can be chosen, beside the profile. */
  const modeButton = computed<'dots' | 'menu' | null>(() => {
    if (!isBusy.value) return centre.value === null ? 'dots' : null
    return layout.value === 'low' && hasDesktopClass && !isMobileWidth.value ? 'menu' : null
  })

  return {
    layout,
    isBusy,
    centre,
    modeButton,
    activeMode,
    isModeMenuOpen,
    hasDesktopClass,
    showsGuideDot: computed(() => guide.showGuide && !isModeMenuOpen.value),
    /** The desktop window draws its title bar over the page, from the first picture on. */
    titleBarInset: computed(() => {
      const platform = version.platform ?? (isDesktop() ? getDesktopOS() : null)
      return platform === 'mac' || platform === 'windows' ? TITLE_BAR_HEIGHT : 0
    }),
    ringPercent: computed(() =>
      usage.isInitialized ? getRingPercent(usage.creditStatistics, account.isEnterpriseContext) : null,
    ),
    /** In seconds. Whoever has none in an organisation works at its expense, and has no limit to read here. */
    remainingTime: computed(() => {
      const { availableTime = 0 } = usage.creditStatistics
      const isLimited = availableTime > 0 || !account.isEnterpriseContext
      return usage.isInitialized && isLimited ? availableTime : undefined
    }),
  }
}
