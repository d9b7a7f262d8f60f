/*
 * Checks how the settings store undoes a failed save, with the service calls replaced by spies and
 * a real auth store driving the sign-ins. The first half fails a save for one user; the second
 * lets the user change while a save is still open.
 */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAuthStore } from './authStore'
import { userSettingsApi, useUserSettingsStore } from './userSettings'
import { tokenOf } from '../http/testing/fakeService'

async function signInAs(id: number): Promise<void> {
  const token = tokenOf({ id, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: String(id), region: 'global' })
  // The store watches the identity key, and Vue runs that watcher on the next tick; it resets the
  // settings and schedules the load.
  await nextTick()
}

it('takes back a value that was not saved, but not in the next user’s settings', async () => {
  const pinia = createPinia()
  setActivePinia(pinia)
  onTestFinished(() => {
    disposePinia(pinia)
    vi.restoreAllMocks()
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // User 1 loads false. Later loads answer {}, which the store reads as true, so the two users can
  // be told apart.
  vi.spyOn(userSettingsApi, 'getUserSettings')
    .mockResolvedValueOnce({ aiRecordTitlesEnabled: false })
    .mockResolvedValue({})
  const save = vi.spyOn(userSettingsApi, 'saveUserSettings').mockRejectedValue(new Error('offline'))
  const settings = useUserSettingsStore()
  await signInAs(1)
  await vi.waitFor(() => expect(settings.aiRecordTitlesEnabled).toBe(false))

  expect(await settings.setAiRecordTitles(true)).toBe(false)
  expect(settings.aiRecordTitlesEnabled).toBe(false)

  let fail: (error: Error) => void
  // This save stays open until fail is called, which leaves time for user 2 to sign in.
  save.mockReturnValue(new Promise((_resolve, reject) => (fail = reject)))
  const saving = settings.setAiRecordTitles(true)
  await signInAs(2)
  await vi.waitFor(() => expect(settings.settingsLoaded).toBe(true))
  fail!(new Error('offline'))
  await saving
  // Putting back the former value of user 1 would show false here.
  expect(settings).toMatchObject({ aiRecordTitlesEnabled: true, settingsSaving: false })
})
