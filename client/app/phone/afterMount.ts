/** What a phone shell loads once the first page stands: its widgets, and the links that open the app. */
import type { Router } from 'vue-router'
import { initDeepLinks } from '../links/deepLinks'
import { createWidgetDeepLinkHandler } from '../links/widgetLinks'
import { startTranslationActivitySync } from '../widgets/activitySync'
import { startWidgetSnapshotSync } from '../widgets/snapshotSync'

export async function startPhoneServices(router: Router): Promise<void> {
  const openWidgetLink = createWidgetDeepLinkHandler(router)
  startWidgetSnapshotSync()
  startTranslationActivitySync()
  await initDeepLinks(router, openWidgetLink)
}
