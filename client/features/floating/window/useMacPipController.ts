/** Runs in the main window: opens and closes the floating one, and keeps it supplied. */
import { computed, type ComputedRef, onScopeDispose, type Ref, ref, shallowRef, toValue, watch } from 'vue'
import { desktopApi } from '@/core/platform'
import type { MacPipState } from '@shared/desktop/floatingWindow'
import { type MacPipOptions, useMacPipState } from './useMacPipState'

export interface MacPipController {
  canOpenMacPip: ComputedRef<boolean>
  pipOpen: Readonly<Ref<boolean>>
  /** An opening or a closing is under way. */
  pipPending: Readonly<Ref<boolean>>
  macPipState: ComputedRef<MacPipState>
  openMacPip(): Promise<boolean>
  closeMacPip(): Promise<boolean>
  toggleMacPip(): Promise<boolean>
}

/** The title bar's controller, for other places that offer the window. */
export const activeMacPipController = shallowRef<MacPipController | null>(null)

/** The window also closes by itself, and outlives a reload of this page. */
function useOpenFlag(isSupported: MacPipOptions['isSupported']): Ref<boolean> {
  const pipOpen = ref(false)
  watch(
    () => toValue(isSupported),
    async (supported, _before, onCleanup) => {
      // Without support there is no API, so the flag falls to false below.
      const api = supported ? desktopApi() : null
      // Set when a visibility event arrives or support changes during the query. The event is
      // newer than the answer, which would otherwise overwrite it.
      let isAnswerStale = false
      const unsubscribe = api?.onMacPipVisibilityChanged?.(({ open }) => {
        isAnswerStale = true
        pipOpen.value = open
      })
      onCleanup(() => {
        isAnswerStale = true
        unsubscribe?.()
      })
      try {
        const isOpen = (await api?.getMacPipWindowOpen?.()) ?? false
        if (!isAnswerStale) pipOpen.value = isOpen
      } catch (error) {
        console.error('[macPip] Failed to query PiP window state:', error)
      }
    },
    { immediate: true },
  )
  return pipOpen
}

/**
 * Couples three parts: the state from the task or viewer, the open flag, and the requests that
 * change it. Openings and closings exclude each other through `pipPending`, and a watcher sends
 * the state while the window is open.
 */
export function useMacPipController(options: MacPipOptions): MacPipController {
  const { isActive, macPipState } = useMacPipState(options)
  const pipOpen = useOpenFlag(options.isSupported)
  const pipPending = ref(false)
  const canOpenMacPip = computed(() => toValue(options.isSupported) && isActive.value && !pipPending.value)

  /** Gives whether the request went through. */
  async function request(what: 'open' | 'close', ask: () => Promise<boolean>): Promise<boolean> {
    pipPending.value = true
    try {
      // A rejected request skips this assignment, so the flag keeps its last known value.
      pipOpen.value = await ask()
      return true
    } catch (error) {
      console.error(`[macPip] Failed to ${what} PiP window:`, error)
      return false
    } finally {
      pipPending.value = false
    }
  }

  async function openMacPip(): Promise<boolean> {
    const open = desktopApi()?.openMacPipWindow
    if (!open || !canOpenMacPip.value) return false
    // The request may go through and still be answered with false, so both are needed to report an
    // open window.
    const isOpen = (await request('open', () => open(macPipState.value))) && pipOpen.value
    // The task has gone on while the window was opening, or has ended.
    if (isOpen) void pushState()
    return isOpen
  }

  async function closeMacPip(): Promise<boolean> {
    const close = desktopApi()?.closeMacPipWindow
    if (!close || pipPending.value) return false
    // Once the close resolves, the flag becomes false whatever the shell answered. The caller gets
    // true for a request that went through, not the flag.
    return request('close', () => close().then(() => false))
  }

  async function pushState(): Promise<void> {
    const sync = desktopApi()?.syncMacPipState
    if (!sync || !pipOpen.value || !toValue(options.isSupported)) return
    try {
      // An ended task closes the window instead of being shown. While an opening is pending the
      // close is refused, which is why `openMacPip` pushes again afterwards.
      await (isActive.value ? sync(macPipState.value) : closeMacPip())
    } catch (error) {
      console.error('[macPip] Failed to sync PiP state:', error)
    }
  }

  // While closed the source is a plain false and doesn't read the state, so text changes neither
  // build it nor fire the watcher.
  watch(() => pipOpen.value && macPipState.value, pushState)

  const controller: MacPipController = {
    canOpenMacPip,
    pipOpen,
    pipPending,
    macPipState,
    openMacPip,
    closeMacPip,
    toggleMacPip: () => (pipOpen.value ? closeMacPip() : openMacPip()),
  }
  activeMacPipController.value = controller
  onScopeDispose(() => {
    // A newer controller may have taken the place already and must keep it.
    if (activeMacPipController.value === controller) activeMacPipController.value = null
  })
  return controller
}
