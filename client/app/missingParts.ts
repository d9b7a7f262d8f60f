/**
 * Parts of the client that only loading the page anew can bring. A new release takes the files of the one before
 * off the server, so a window that has been open since then lacks every part that it hadn't fetched by that time.
 * And some browsers remember a script that once failed to load, and never ask for it again.
 */
import { lostWithPage } from '@/core/meeting'
import { readTabText, writeTabMark } from '@/core/platform'
import { isAccountPage } from '@/core/routes'
import { hasOpenOverlay } from '@/kit'
import { getOpeningSettingsRoute } from '@/kit/settingsRoute'
import { comingPage, router } from './router'

/** The release that this tab was loaded anew for, and when: it may not help, and mustn't go on for ever. */
const RENEWED_FOR_KEY = 'rovuze_renewed_for_release'
const RENEWED_AGAIN_AFTER_MS = 60 * 60 * 1000

const entryOf = (page: Document): string | null =>
  page.querySelector('script[type="module"][src]')?.getAttribute('src') ?? null

/** The entry script of the one that the server has now; null while it can't be reached. */
async function findRelease(): Promise<string | null> {
  try {
    const answer = await fetch('/', { cache: 'no-store' })
    return answer.ok ? entryOf(new DOMParser().parseFromString(await answer.text(), 'text/html')) : null
  } catch (error) {
    console.warn('[main] The server could not be asked for its release:', error)
    return null
  }
}

/** Whether the script that a failure names is there, so that only this browser's memory can stand in its way. */
async function canBeFetched(failure: string): Promise<boolean> {
  const [file = '/'] = /https?:\S+/.exec(failure) ?? []
  return fetch(file).then(
    ({ ok }) => ok,
    () => false,
  )
}

/** True once for each release and hour. */
function mayRenewFor(release: string): boolean {
  const [former, renewedAt] = readTabText(RENEWED_FOR_KEY)?.split(' ') ?? []
  if (former === release && Date.now() - Number(renewedAt) < RENEWED_AGAIN_AFTER_MS) return false
  return writeTabMark(RENEWED_FOR_KEY, `${release} ${Date.now()}`)
}

const isTyping = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable="true"]') === true

/** What fails to load is tried again and again, so a busy window gets its turn later. */
export function renewForMissingParts(): void {
  let isAsking = false
  /** Failures to load what can be fetched by now. The next try should have helped. */
  const refuted = new Set<string>()

  /** The page that the person is on the way to. */
  function findWanted(): string | null {
    const fromSettings = getOpeningSettingsRoute()
    return fromSettings ? router.resolve(fromSettings).href : comingPage()
  }

  function isBusy(): boolean {
    if (lostWithPage() !== null || !isAccountPage(router.currentRoute.value.name)) return true
    return !findWanted() && (hasOpenOverlay.value || isTyping())
  }

  async function isRemembered(failure: string): Promise<boolean> {
    if (refuted.has(failure)) return true
    if (await canBeFetched(failure)) refuted.add(failure)
    return false
  }

  async function renew(failure: string): Promise<void> {
    if (isAsking || isBusy()) return
    isAsking = true
    const release = await findRelease()
    const helps = release !== null && (release !== entryOf(document) || (await isRemembered(failure)))
    isAsking = false
    if (!helps || isBusy() || !mayRenewFor(release)) return
    const wanted = findWanted()
    if (wanted) location.assign(wanted)
    else location.reload()
  }
  window.addEventListener('vite:preloadError', ({ payload }) => void renew(payload.message))
}
