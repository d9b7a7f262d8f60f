/*
 * Registers the guides as one global dialog for the home page; the stores are looked up inside
 * isWanted, so registering needs none of them yet.
 */
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { usePhoneModeGuideStore } from '@/features/call'
import { useWelcomeGuide } from './guides/welcomeGuide'

export function installOnboarding(): void {
  addGlobalDialog({
    name: 'guides',
    pages: [RouteName.HOME],
    isWanted: () =>
      useWelcomeGuide().showWelcomeGuide.value ||
      useUiStore().showSpeechShareFeatureGuide ||
      usePhoneModeGuideStore().tutorialVisible,
    load: () => import('./guides/HomeGuides.vue'),
  })
}
