/** Everything that installs itself at start-up, from the ground up. A new area adds one line. */
import { installAudio } from '@/audio/install'
import { accountPort, useAuthStore, whenSignedOut } from '@/core/account'
import { deferSetup } from '@/core/deferredSetup'
import { followSignOuts } from '@/core/ending'
import { installCore } from '@/core/install'
import { announceMeeting } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { installAssistant } from '@/features/assistant/install'
import { installCall } from '@/features/call/install'
import { installHome } from '@/features/home/install'
import { installOnboarding } from '@/features/onboarding/install'
import { installOrders } from '@/features/orders/install'
import { installOrganisation } from '@/features/organisation/install'
import { installRecords } from '@/features/records/install'
import { installSettings } from '@/features/settings/install'
import { installShare } from '@/features/share/install'
import { installSignIn } from '@/features/signin/install'
import { installSpeech } from '@/features/speech/install'
import { fetchAhead } from '@/kit/fetchAhead'
import { installKit } from '@/kit/install'
import { toast } from '@/kit/toast'
import { loadLocale, SUPPORTED_LOCALES, t } from '@/locales'
import { installRealtime } from '@/realtime/install'
import { returnAfterSignIn } from './links/returnAfterSignIn'
import { addRoutes, router } from './router'

async function tellOfSignOut(): Promise<void> {
  // Stays silent if `whenSignedOut` resolves to something falsy.
  if (await whenSignedOut()) toast.info(t('auth.signedOutElsewhere'))
}

/**
 * Connects the account port and the routes at once and hands the rest to `deferSetup`. The modules
 * for drafts and the keyboard are imported inside their jobs, so start-up doesn't wait for their
 * code.
 */
function installApp(): void {
  connectPort(accountPort, {
    // Read from the router at each call, so the caller gets the route of that moment. A route
    // without a name gives null.
    currentRoute: () => ({
      name: router.currentRoute.value.name?.toString() ?? null,
      path: router.currentRoute.value.path,
    }),
    // `replace` leaves no history entry for the page being left, so Back doesn't return to it. The
    // region is looked up at the time of the call.
    replaceWithHome: () => router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } }),
  })
  addRoutes()
  returnAfterSignIn(router)
  deferSetup('the mark of a meeting', async () => announceMeeting())
  deferSetup('the end of a meeting with a sign-out', async () => followSignOuts(tellOfSignOut))
  deferSetup('a sign-out without a line', async () => useAuthStore().finishSignOut())
  deferSetup('old drafts', async () => (await import('@/core/drafts')).removeOldDrafts())
  deferSetup('the keyboard', async () => (await import('./keyboard')).installKeyboard(router))
  // A later change of language then needs no line. Parts of the first screen's pages come before.
  deferSetup('other languages', async () => {
    // The loop awaits nothing, so this job can end before the languages have arrived.
    for (const locale of SUPPORTED_LOCALES) fetchAhead(() => loadLocale(locale))
  })
}

/**
 * Runs from top to bottom, so an installer can build on what those above it have done
 * synchronously. Keep the core and the kit ahead of the features.
 */
const INSTALLERS = [
  installCore,
  installKit,
  installAudio,
  installRealtime,
  installHome,
  installAssistant,
  installCall,
  installOnboarding,
  installOrders,
  installOrganisation,
  installRecords,
  installSettings,
  installShare,
  installSignIn,
  installSpeech,
  // Last: it takes up the pages that the others have added.
  installApp,
]

/** Runs once, after the stores are registered and before the first navigation. */
export function installAll(): void {
  // Nothing is caught or awaited here: an installer that throws keeps the later ones from running,
  // and one that needs to wait has to use `deferSetup`. A second call would run each installer
  // again.
  for (const install of INSTALLERS) install()
}
