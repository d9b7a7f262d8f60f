/*
 * Gathers the shell's state, the window's activity and the task-control capability into refs for
 * the floating page. Pushed changes are subscribed to before the first state is requested, so a
 * change in between is not missed. Without a desktop API the defaults stay and only the page's own
 * focus events count.
 */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef } from 'vue'
import { desktopApi, NATIVE_FEATURE } from '@/core/platform'
import { DEFAULT_PIP_STATE } from '@shared/desktop/floatingWindow'

const TASK_CONTROL: Record<string, string> = {
  darwin: NATIVE_FEATURE.DESKTOP_MAC_PIP_TASK_CONTROL,
  win32: NATIVE_FEATURE.DESKTOP_WINDOWS_PIP_TASK_CONTROL,
}

/** What the shell tells the floating window. */
export function useShellState() {
  const api = desktopApi()
  // The default object doubles as the mark for "nothing received yet": the loaded state is taken
  // only while this very object is still in place.
  const state = shallowRef(DEFAULT_PIP_STATE)
  /** The window has the focus, or the pointer. */
  const isActive = ref(document.hasFocus())
  const hasTaskControl = ref(false)

  useEventListener(window, 'focus', () => (isActive.value = true))
  useEventListener(window, 'blur', () => (isActive.value = false))

  const subscriptions = [
    api?.onMacPipStateChanged?.((pushed) => (state.value = pushed)),
    api?.onMacPipInteractionChanged?.(({ active }) => (isActive.value = active)),
  ]
  onScopeDispose(() => subscriptions.forEach((unsubscribe) => unsubscribe?.()))

  api?.getMacPipState?.().then(
    (loaded) => {
      // A state that was pushed meanwhile is the newer one.
      if (state.value === DEFAULT_PIP_STATE) state.value = loaded
    },
    (error: unknown) => console.error('[macPip] Failed to load initial state:', error),
  )

  // The capability matters only if the shell can pass the request on.
  if (api?.requestMacPipTogglePlayPause) {
    api.getSystemInfo?.().then(
      ({ platform, nativeCapabilities }) => {
        // Only a strict true counts, so a capability that is not reported leaves the control off.
        hasTaskControl.value = nativeCapabilities[TASK_CONTROL[platform] ?? ''] === true
      },
      (error: unknown) => console.error('[macPip] Failed to resolve PiP task-control capability:', error),
    )
  }

  return { state, isActive, hasTaskControl }
}
