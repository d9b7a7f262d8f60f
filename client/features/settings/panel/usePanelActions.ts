/*
 * Turns requests to go back, close or scan into steps of the settings panel, and decides which of
 * the header's buttons are drawn. Keys, edge swipes and the native bar share the same `back`,
 * which leads from a subpage to the list and otherwise closes the panel. An overlay above the
 * panel holds these requests off, while a direct call of `close` goes through regardless. Once a
 * native bar is active, the header draws none of the three buttons.
 */
import { useEventListener } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import { isComposing } from '@/kit'
import {
  cancelRouteTransitions,
  cancelSettingsRouteOpen,
  settingsRouteOpening,
  useDuoSettingsActions,
  useEdgeSwipeBack,
} from '@/kit/settingsRoute'
import { t } from '@/locales'
import { hasOverlayAbove } from './overlayAbove'
import { useScanEntry } from './useScanEntry'
import type { SettingsPageNavigation } from './useSettingsPageNavigation'

interface ActionOptions {
  isOpen: Ref<boolean>
  wide: Readonly<Ref<boolean>>
  mobile: Readonly<Ref<boolean>>
  panel: Readonly<Ref<HTMLElement | null>>
  navigation: SettingsPageNavigation
}

/** Back, close and scan, by whichever way they are asked for: button, key, swipe or the phone's own bar. */
export function usePanelActions({ isOpen, wide, mobile, panel, navigation }: ActionOptions) {
  const { section, sliding } = navigation
  const { showScanQrEntry, handleScanQrClick } = useScanEntry()
  // False for each section of the wide layout, so `back` closes the panel there instead of looking
  // for a list page.
  const isSubpage = computed(() => !wide.value && section.value !== 'overview')
  const takesInput = computed(() => isOpen.value && !settingsRouteOpening.value)

  function close(): void {
    cancelSettingsRouteOpen()
    cancelRouteTransitions()
    isOpen.value = false
  }

  function back(): void {
    if (hasOverlayAbove(panel.value)) return
    if (isSubpage.value) void navigation.navigate(null, true)
    else close()
  }

  function onEscape(event: KeyboardEvent): void {
    // Keys that belong to an unfinished text composition, or that another handler has already
    // dealt with, are left alone.
    if (event.key !== 'Escape' || isComposing(event) || event.defaultPrevented) return
    if (!isOpen.value || hasOverlayAbove(panel.value)) return
    event.preventDefault()
    event.stopPropagation()
    // A held key is still swallowed but acts once; its repeats would otherwise run from the
    // subpage to the list and then close the panel.
    if (!event.repeat) back()
  }
  // A button that becomes disabled or goes away drops the focus onto the body.
  useEventListener(document.body, 'keydown', (event) => event.target === document.body && onEscape(event))

  useEdgeSwipeBack(
    panel,
    () => mobile.value && takesInput.value && !sliding.value && !hasOverlayAbove(panel.value),
    back,
  )

  const actions = { back, close, scan: handleScanQrClick }
  const { active: hasNativeBar } = useDuoSettingsActions(
    () => ({
      visible: takesInput.value,
      scan: (section.value === 'overview' || section.value === 'account') && showScanQrEntry.value,
      back: isSubpage.value,
      backTitle: t('common.back'),
      scanTitle: t('scanQr.title'),
      closeTitle: t('common.close'),
    }),
    (action) => hasOverlayAbove(panel.value) || actions[action](),
  )

  /** The buttons that the page header draws itself. */
  const buttons = computed(() => ({
    back: !hasNativeBar.value && isSubpage.value,
    scan: !hasNativeBar.value && section.value === 'overview' && showScanQrEntry.value,
    close: !hasNativeBar.value && !isSubpage.value,
  }))

  return { ...actions, onEscape, buttons }
}
