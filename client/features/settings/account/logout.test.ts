/*
 * Drives useLogout with real Pinia stores, replacing the sign-out itself, the toasts and
 * console.warn. The helper logOut asks, confirms twice, tries to cancel in between and returns
 * which of three dialogs are open, so the tests compare one array for each outcome. Toast texts
 * gather in a shared list that is emptied before each test. The last test checks the masking of
 * identifiers on its own.
 */
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/kit/toast'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { usePhoneModeStore } from '@/features/call'
import { maskAccountIdentifier } from './maskAccountIdentifier'
import { useLogout } from './useLogout'

const FAILED = 'Unable to complete this request. Please try again.'

let stores: Pinia
const close = vi.fn()
const said: string[] = []

beforeEach(() => {
  stores = createPinia()
  setActivePinia(stores)
  // Emptied in place, because the toast spies push into this same array.
  said.length = 0
  close.mockReset()
  for (const type of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation(((text: string) => said.push(`${type}: ${text}`)) as never)
  }
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The panel starts open, so that a false afterwards can only come from the sign-out.
  useUiStore().showUserProfileModal = true
})
afterEach(() => {
  vi.restoreAllMocks()
  disposePinia(stores)
})

/** What is open afterwards: the question, the panel, the sign-in dialog. */
async function logOut(answer: () => Promise<void>): Promise<boolean[]> {
  const ui = useUiStore()
  // Spying again on a spied method gives the same spy with its earlier calls. A test that runs
  // this helper twice therefore restores the method in between, or the check for a single call
  // would find two.
  const signOut = vi.spyOn(useAuthStore(), 'logout').mockImplementation(answer)
  const logout = useLogout(close)
  logout.askLogout()
  const first = logout.confirmLogout()
  // The first confirmation is still waiting here, so neither this cancel nor the second
  // confirmation may have an effect.
  logout.cancelLogout()
  await Promise.all([first, logout.confirmLogout()])
  expect(signOut.mock.calls).toEqual([['user_manual']])
  expect(logout.isLoggingOut.value).toBe(false)
  return [logout.isConfirming.value, ui.showUserProfileModal, ui.showLoginModal]
}

it('closes the panel once the user is signed out, and says when the service has not confirmed it', async () => {
  expect(await logOut(async () => {})).toEqual([false, false, false])
  expect(said).toEqual(['success: Logout'])

  useUiStore().showUserProfileModal = true
  // Sets the flag during the sign-out, as finish reads it only afterwards.
  const unconfirmed = async (): Promise<void> => void (useAuthStore().logoutRevocationUnconfirmed = true)
  vi.mocked(useAuthStore().logout).mockRestore()
  expect(await logOut(unconfirmed)).toEqual([false, false, true])
  expect(said[1]).toMatch(/^warning: You are signed out locally/)
  expect(close).toHaveBeenCalledTimes(2)
})

it('keeps the question open when the sign-out fails or leaves a token behind', async () => {
  expect(await logOut(() => Promise.reject(new Error('locked')))).toEqual([true, true, false])
  vi.mocked(useAuthStore().logout).mockRestore()
  // The sign-out resolves, but the token getter still returns a value, which has to count as a
  // failure just like the rejection above.
  const stillSignedIn = async (): Promise<void> => {
    vi.spyOn(useAuthStore(), 'token', 'get').mockReturnValue('token')
  }
  expect(await logOut(stillSignedIn)).toEqual([true, true, false])
  expect(said).toEqual([`error: ${FAILED}`, `error: ${FAILED}`])
  expect(close).not.toHaveBeenCalled()
})

it('does not even ask while a call is busy', () => {
  vi.spyOn(usePhoneModeStore(), 'blockIfCallBusy').mockReturnValue(true)
  const { askLogout, isConfirming } = useLogout(close)
  askLogout()
  expect(isConfirming.value).toBe(false)
})

it('masks what others could read over the shoulder', () => {
  // A local part shorter than three characters stays whole before the stars. Eleven digits keep
  // the first three and last four, while seven characters are still returned unchanged.
  const masked = ['al@example.com', 'sophie@example.com', '13812345678', '1234567', ''].map(
    maskAccountIdentifier,
  )
  expect(masked).toEqual(['al******@example.com', 'sop******@example.com', '138****5678', '1234567', ''])
})
