/*
 * Sends the theme and the state of the phone onboarding to the phone plugin and the desktop shell,
 * each only where the platform supports it. A watcher reads all the values together, and any
 * difference in them pushes the whole state again, the first time at once. The exported status bar
 * mode is an input that other code may set. The sync runs until the returned function is called.
 */
import { effectScope, ref, watch } from 'vue'
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import { useAppearance, type AppearanceMode } from './dialog/appearance'

/** What the phone onboarding shows behind the status bar. */
export const onboardingStatusBarMode = ref<'hidden' | 'intro' | 'content'>('hidden')

/**
 * The method is optional, so a plugin without it is passed over without an error.
 */
interface AppearancePlugin {
  setAppearance?(options: {
    mode: AppearanceMode
    onboardingVisible: boolean
    extendIntroBackground: boolean
  }): Promise<void>
}

/** Tells the native layers around the page which theme is on. Returns what stops it. */
export function useNativeAppearanceSync(): () => void {
  const { mode } = useAppearance()
  // Runs inside the watcher's getter, which is how the refs read here become its sources. With
  // support for both features, `intro` sets both flags, `content` only `onboardingVisible`, and
  // `hidden` neither.
  const read = () => ({
    mode: mode.value,
    onPhone: isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_APPEARANCE),
    onDesktop: isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_APPEARANCE),
    onboardingVisible:
      isNativeFeatureSupported(NATIVE_FEATURE.IOS_ONBOARDING_STATUS_BAR) &&
      onboardingStatusBarMode.value !== 'hidden',
    extendIntroBackground:
      isNativeFeatureSupported(NATIVE_FEATURE.IOS_ONBOARDING_INTRO_BACKGROUND) &&
      onboardingStatusBarMode.value === 'intro',
  })

  async function push(state: ReturnType<typeof read>): Promise<void> {
    const { mode: value, onboardingVisible, extendIntroBackground } = state
    if (state.onPhone) {
      const plugin = phonePlugin<AppearancePlugin>('RovaraDir')
      await plugin?.setAppearance?.({ mode: value, onboardingVisible, extendIntroBackground })
    }
    if (state.onDesktop) await desktopApi()?.setAppearance?.({ mode: value })
  }

  // A detached scope isn't stopped together with the component or scope that called this, so only
  // the returned function ends the watcher.
  const scope = effectScope(true)
  // The state is compared as text because `read` makes a new object on each call, which would
  // differ by identity even with equal values.
  scope.run(() =>
    watch(
      () => JSON.stringify(read()),
      () => {
        // Only looks depend on it, and the next change tries again.
        push(read()).catch((error: unknown) => console.debug('[Appearance]', error))
      },
      { immediate: true },
    ),
  )
  return () => scope.stop()
}
