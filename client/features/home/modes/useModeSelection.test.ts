/*
 * Tests the choice of a mode with new stores for each test. The call, the presentation switch and
 * the permission to edit are steered through one shared object, which the mocked setter writes and
 * the mocked getters read. The tests cover guests, locked states and the changes from one mode to
 * another.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/kit/toast'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { tokenOf } from '@/core/http/testing/fakeService'
import { connectPort } from '@/core/port'
import { usePhoneModeGuideStore, usePhoneModeStore } from '@/features/call'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort } from '../ports'
import { createStores } from '../testing/screen'
import { useModeSelection } from './useModeSelection'

/**
 * A null token signs out, and `token && '7'` then makes the user id null as well.
 */
const signIn = (token: string | null): void =>
  useAuthStore().syncCredentials({ version: 1, token, userId: token && '7', region: 'global' })

let stores: ReturnType<typeof createStores>
let warn: ReturnType<typeof vi.spyOn>
/**
 * The mocks read this on each call, so a test can change an answer after `useModeSelection` has
 * run.
 */
const areas = { presentation: false, busy: false, editable: true, mayPresent: true }
const openTutorialOnce = vi.fn<() => void>()

beforeEach(() => {
  stores = createStores()
  signIn(tokenOf({ id: 7, region: 'global' }))
  warn = vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
  openTutorialOnce.mockReset()
  Object.assign(areas, { presentation: false, busy: false, editable: true, mayPresent: true })
  vi.spyOn(usePhoneModeStore(), 'isBusy', 'get').mockImplementation(() => areas.busy)
  vi.spyOn(usePhoneModeGuideStore(), 'openTutorialOnce').mockImplementation(openTutorialOnce)
  vi.spyOn(useTransRecordStore(), 'speechShareModeEnabled', 'get').mockImplementation(
    () => areas.presentation,
  )
  vi.spyOn(useTransRecordStore(), 'setSpeechShareModeEnabled').mockImplementation((on) => {
    // Switching off works in any case, but switching on only with `mayPresent`. Otherwise the
    // switch stays off without an error, as when the mode is not granted.
    areas.presentation = on && areas.mayPresent
  })
  connectPort(presentationPort, { canEdit: () => areas.editable })
})
afterEach(async () => {
  // Waits for dynamic imports that a test has set off, so that they don't finish after the stores
  // are gone.
  await vi.dynamicImportSettled()
  stores.dispose()
  vi.restoreAllMocks()
})

it('leads guests to the sign-in and changes nothing', () => {
  signIn(null)
  expect(useModeSelection().selectMode('phone')).toBe(false)
  expect(useUiStore().showLoginModal).toBe(true)
  expect(usePhoneModeStore().enabled).toBe(false)
})

it('refuses while a call or a task runs, and names the call first', () => {
  const { selectMode } = useModeSelection()
  areas.editable = false
  expect(selectMode('phone')).toBe(false)
  // Now both reasons hold, as editing is still refused. The second warning names the call because
  // that is checked first.
  areas.busy = true
  expect(selectMode('translation')).toBe(false)
  expect(warn.mock.calls.map(([text]: unknown[]) => text)).toEqual([
    'The task is in progress. End it before switching modes.',
    "A call is in progress. You can't switch modes right now.",
  ])
})

it('leaves one mode for the other, explains each on entering, and tells when a mode was not granted', () => {
  const { selectMode } = useModeSelection()
  const explain = vi.spyOn(useUiStore(), 'openSpeechShareFeatureGuideAutomatically')
  expect(selectMode('presentation')).toBe(true)
  // Choosing the active mode again succeeds, but must not open its guide a second time.
  expect(selectMode('presentation')).toBe(true)
  expect(explain).toHaveBeenCalledOnce()
  expect(selectMode('phone')).toBe(true)
  expect([usePhoneModeStore().enabled, areas.presentation]).toEqual([true, false])
  expect(selectMode('phone')).toBe(true)
  expect(openTutorialOnce).toHaveBeenCalledOnce()
  areas.mayPresent = false
  expect(selectMode('presentation')).toBe(false)
  // Phone mode is left before the presentation is asked for, so a refusal ends in translation and
  // not back in phone mode.
  expect(usePhoneModeStore().enabled).toBe(false)
})
