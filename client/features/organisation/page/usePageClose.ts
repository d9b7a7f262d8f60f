/*
 * Decides whether the page can be closed now, and offers that to both native bars and to the
 * page's own button. Each way ends in the same `leave`, but the native ones work only while the
 * page is in front with no overlay open.
 */
import { computed, type Ref } from 'vue'
import { hasOpenOverlay, useDuoControls } from '@/kit'
import { useDuoSettingsActions, useSettingsRouteReturn } from '@/kit/settingsRoute'
import { t } from '@/locales'

/** The way back to the settings: by the page's own button, or by one of the two native bars of iOS. */
export function usePageClose(root: Readonly<Ref<HTMLElement | null>>, isInFront: () => boolean) {
  const { leave, navigating } = useSettingsRouteReturn(root)
  const canClose = computed(() => isInFront() && !hasOpenOverlay.value)

  function onNativeAction(action: string): void {
    // Checked again, so that an action arriving after an overlay has opened does nothing.
    if (action === 'close' && canClose.value) void leave()
  }

  const { suppressWebClose } = useDuoSettingsActions(
    () => ({
      visible: canClose.value,
      back: false,
      backTitle: '',
      scan: false,
      scanTitle: '',
      closeTitle: t('common.close'),
    }),
    onNativeAction,
  )
  // The list stays empty while `suppressWebClose` is set, so that close isn't offered twice.
  const hasDuoControls = useDuoControls(
    () => (canClose.value && !suppressWebClose.value ? [{ id: 'close', title: t('common.close') }] : []),
    onNativeAction,
  )

  return {
    navigating,
    hasDuoControls,
    showsCloseButton: computed(() => !suppressWebClose.value && !hasDuoControls.value),
    close: (): void => void leave(),
  }
}
