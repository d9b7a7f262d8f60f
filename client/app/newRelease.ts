/**
 * A new release takes the files of the one before off the server. A window that has been open since then lacks
 * every part that it hadn't fetched by that time, and only loading the page anew brings them.
 */
import type { Router } from 'vue-router'
import { meetingPort } from '@/core/meeting'
import { readTabText, writeTabMark } from '@/core/platform'
import { isAccountPage } from '@/core/routes'
import { hasOpenOverlay } from '@/kit'
import { getOpeningSettingsRoute } from '@/kit/settingsRoute'

/** The release that this tab was loaded anew for, so that an old copy of the page can't do it for ever. */
const RENEWED_FOR_KEY = 'rovuze_renewed_for_release'

const entryOf = (page: Document): string | null =>
  page.querySelector('script[type="module"][src]')?.getAttribute('src') ?? null

/** Its entry script; null while the server has the one that runs here, or can't be reached. */
async function findNewRelease(): Promise<string | null> {
  try {
    const answer = await fetch('/', { cache: 'no-store' })
    const entry = answer.ok && entryOf(new DOMParser().parseFromString(await answer.text(), 'text/html'))
    return entry && entry !== entryOf(document) ? entry : null
  } catch (error) {
    console.warn('[main] The server could not be asked for its release:', error)
    return null
  }
}

const isTyping = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable="true"]') === true

/** What fails to load is tried again and again, so a busy window gets its turn later. */
export function watchForNewRelease(router: Router): void {
  let pending: string | null = null
  let isAsking = false
  router.beforeEach((to) => {
    pending = to.fullPath
  })
  router.afterEach(() => (pending = null))
  router.onError(() => (pending = null))

  /** The page that the person is on the way to. */
  function findWanted(): string | null {
    const fromSettings = getOpeningSettingsRoute()
    return fromSettings ? router.resolve(fromSettings).href : pending
  }

  function isBusy(): boolean {
    if (meetingPort.isInMeeting() || !isAccountPage(router.currentRoute.value.name)) return true
    return !findWanted() && (hasOpenOverlay.value || isTyping())
  }

  async function renew(): Promise<void> {
    if (isAsking || isBusy()) return
    isAsking = true
    const release = await findNewRelease()
    isAsking = false
    if (!release || isBusy() || readTabText(RENEWED_FOR_KEY) === release) return
    if (!writeTabMark(RENEWED_FOR_KEY, release)) return
    const wanted = findWanted()
    if (wanted) location.assign(wanted)
    else location.reload()
  }
  window.addEventListener('vite:preloadError', () => void renew())
}
