/*
 * Decides what this window is for and starts just that: the floating subtitles, the delivery of
 * Google's answer, or the whole app. The style sheets are imported first, and the array fallbacks
 * are installed before any of the three begins. Starting runs on asynchronously, so the mark set
 * at the end says that this script ran, not that the app is mounted.
 */
import 'element-plus/es/components/base/style/css'
import 'element-plus/theme-chalk/dark/css-vars.css'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import '@/kit/styles/forcedColors.css'
import { initHarnessMode, isDesktop } from '@/core/platform'
import { finishGoogleWebLogin } from '@/core/signin'
import { retryLoading } from '@/core/retryLoading'
import { notifyLiveUpdateReady } from '@/core/versions'
import { initConsoleLog } from '@/core/log'
import { withAllTexts } from '@/locales'
import { PIP_QUERY_KEY, PIP_QUERY_VALUE } from '@shared/macPipShared'
import { installArrayFallbacks } from '@shared/util/arrayFallbacks'
import { renderBootFailure } from './bootFailure'
import { bootstrapApp, isMounted } from './bootstrap'
import { initVConsole } from './debugConsole'
import { markBootPhase } from './watchdog'

/**
 * Mode and logging are set up before `bootstrapApp`, so its messages already find them in place.
 */
function start(): void {
  document.documentElement.classList.toggle('is-desktop', isDesktop())
  initHarnessMode()
  if (!initVConsole()) initConsoleLog()
  void notifyLiveUpdateReady()

  bootstrapApp().catch((error: unknown) => {
    console.error('[main] App initialization failed:', error)
    // Once the app is mounted, a late failure is only logged; the failure screen would replace a
    // page that is in use.
    if (isMounted()) return
    markBootPhase('boot_failed')
    renderBootFailure('failed')
  })
}

async function startFloatingWindow(): Promise<void> {
  const page = await retryLoading('the subtitles', () => withAllTexts(() => import('./floatingPage')))
  page.mountFloatingPage()
}

installArrayFallbacks()
// Asked first, so a floating window neither looks for a Google answer nor boots the app.
if (new URLSearchParams(location.search).get(PIP_QUERY_KEY) === PIP_QUERY_VALUE) void startFloatingWindow()
// The window that comes back from Google's sign-in only delivers its answer.
else if (!finishGoogleWebLogin()) start()
// Without this mark, `startCheck.js` shows the failure screen.
document.documentElement.toggleAttribute('data-started', true)
