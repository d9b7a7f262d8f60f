/*
 * Plays both windows of the Google sign-in within one page. The plugin waits on its broadcast
 * channel while `finishGoogleWebLogin` reads an answer from the page's own hash and posts it on a
 * second channel object, which the first one hears. `openWindow` has to run before a fitting
 * answer can be made, as it yields the state and nonce that such an answer repeats.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { finishGoogleWebLogin } from './googleReturn'
import { createGoogleWebPlugin } from './googleWeb'

afterEach(() => {
  vi.restoreAllMocks()
  history.replaceState(null, '', location.pathname)
})

const idToken = (claims: object): string => `h.${btoa(JSON.stringify(claims)).replaceAll('=', '')}.s`

/** Stands for the window that Google's page opens in; answers the query that it was opened with. */
async function openWindow() {
  // A plain object, so that a test can close the window by setting its flag.
  const opened = { closed: false }
  const open = vi.spyOn(window, 'open').mockReturnValue(opened as Window)
  const plugin = createGoogleWebPlugin()
  await plugin.initialize({ google: { webClientId: 'web-id' } })
  const outcome = plugin.login({ provider: 'google', options: {} }).catch((error: Error) => error.message)
  const query = new URL(String(open.mock.calls[0]![0])).searchParams
  return { opened, outcome, state: query.get('state')!, nonce: query.get('nonce')!, query }
}

/** What the client does when that window comes back to it; a tab of the user's own does not close. */
function comeBack(answer: Record<string, string>, closes = true): void {
  vi.spyOn(window, 'close').mockReturnValue(undefined)
  vi.spyOn(window, 'closed', 'get').mockReturnValue(closes)
  history.replaceState(null, '', `#${new URLSearchParams(answer)}`)
  expect(finishGoogleWebLogin()).toBe(closes)
  expect(location.hash).toBe('')
}

test('the answer of the other window reaches the sign-in that asked for it', async () => {
  const { outcome, state, nonce, query } = await openWindow()
  expect(query.get('client_id')).toBe('web-id')
  // The nonce fits but the state doesn't, so this answer is passed over and the login goes on
  // waiting.
  comeBack({ state: 'google.v1.somebody-else', id_token: idToken({ nonce }) })
  comeBack({ state, id_token: idToken({ nonce, email: 'a@b.example' }) })
  expect(await outcome).toMatchObject({ result: { email: 'a@b.example' } })
})

test('a proof made for another sign-in is refused', async () => {
  const { outcome, state } = await openWindow()
  comeBack({ state, id_token: idToken({ nonce: 'replayed' }) })
  expect(await outcome).toBe('google_login_nonce_mismatch')
})

test('a refusal and a closed window are told as the user’s own decision', async () => {
  const refused = await openWindow()
  comeBack({ state: refused.state, error: 'access_denied' })
  expect(await refused.outcome).toBe('user_cancelled')

  vi.restoreAllMocks()
  // Put in place before the window opens, so that the polling runs on the fake clock.
  vi.useFakeTimers()
  const closed = await openWindow()
  closed.opened.closed = true
  // The check at 500 ms finds the window closed, and the last wait of 1000 ms ends at 1500.
  await vi.advanceTimersByTimeAsync(1500)
  vi.useRealTimers()
  expect(await closed.outcome).toBe('popup_closed_by_user')
})

test('any other start of the client goes on', () => {
  history.replaceState(null, '', '#state=other')
  expect(finishGoogleWebLogin()).toBe(false)
  comeBack({ state: 'google.v1.of-yesterday' }, false)
})
