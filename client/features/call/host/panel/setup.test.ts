/*
 * Tests what the host meets before a call: the choice of languages, the preview of the microphone
 * and the guide to call mode. The tests work on the state of a call fixture, change preferences,
 * permission, mute or account, and check what is stored, shown or left open as a microphone track.
 */
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { usePhoneModeGuideStore } from '../../mode/guide'
import { usePhoneModeStore } from '../../mode/phoneMode'
import { createCallFixture, pass, signInAs } from '../../testing/callFixture'
import { useCallChoices } from './useCallChoices'
import { useSetupMicrophonePreview } from './useSetupMicrophonePreview'

it('swaps the languages for a pick of the other side, and forgets choices that no longer fit', () => {
  const { preferences } = createCallFixture().host
  Object.assign(preferences, { voiceKey: 'gone', modelCode: '1.0' })
  // The host's 'en' is picked for the guest, so the host gets the guest's 'zh' in return. The
  // voice and the model set above don't fit the new pair and are emptied.
  useCallChoices(preferences).pickLanguage('guestLang', 'en')
  expect(preferences).toMatchObject({ hostLang: 'zh', guestLang: 'en', voiceKey: '', modelCode: '' })
})

it('previews a microphone only where that raises no question, and only while it is of use', async () => {
  const { host, scope, devices } = createCallFixture()
  const permission = vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state: 'prompt' } as never)
  const isCloning = ref(false)
  usePhoneModeStore().enabled = true
  scope.run(() => useSetupMicrophonePreview(host, isCloning))
  // Each step builds on the state that the one before has left. The preview stays closed while the
  // permission is 'prompt', opens once it is granted, and closes while isCloning is set, while the
  // host is muted and after signing out.
  const steps = [
    () => {},
    () => {
      // The mocked answer is a plain object that can't announce a change, so another microphone is
      // picked along with the grant.
      permission.mockResolvedValue({ state: 'granted' } as never)
      host.setupMicrophoneId = 'headset'
    },
    () => (isCloning.value = true),
    () => (isCloning.value = false),
    () => host.runtime.setMicMuted(true),
    () => host.runtime.setMicMuted(false),
    () => signInAs(null),
  ]
  const open: number[] = []
  // The commas fix the order: run the step, give the preview 100 ms to settle, then count the open
  // tracks.
  for (const step of steps) open.push((step(), await pass(100), devices.openTracks().length))
  expect(open).toEqual([0, 1, 0, 1, 0, 1, 0])
  // Signing out has also switched off the mode that was enabled at the start.
  expect(localStorage.getItem('rovuze_phone_mode_enabled')).toBe('false')
})

it('opens no microphone after a call in which the host was muted', async () => {
  const { host, scope, devices } = createCallFixture()
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state: 'granted' } as never)
  // With the preferred microphone off, the host has not asked for one. Leaving the call lifts the
  // mute, and that change must not be taken for such a wish.
  useUserConfigStore().setPreferredMicrophoneEnabled(false)
  usePhoneModeStore().enabled = true
  scope.run(() => useSetupMicrophonePreview(host, ref(false)))
  void host.createCall()
  await pass(200)
  host.runtime.setMicMuted(true)
  void host.cancelCall()
  await pass(200)
  expect([host.stage, host.runtime.micMuted, devices.openTracks()]).toEqual(['setup', false, []])
})

it('introduces call mode once to each account, and follows another window', () => {
  createCallFixture()
  const guide = usePhoneModeGuideStore()
  guide.markSeen()
  guide.openTutorialOnce()
  expect([guide.showGuide, guide.tutorialVisible]).toEqual([false, true])
  signInAs(8)
  expect([guide.showGuide, guide.tutorialVisible]).toEqual([true, false])
  // Browsers send storage events only to the other windows, so the test dispatches one itself. The
  // key carries the account's id, here 8, which is the one signed in.
  dispatchEvent(new StorageEvent('storage', { key: 'rovuze_phone_mode_seen:8|global', newValue: '1' }))
  expect(guide.showGuide).toBe(false)
  signInAs(7)
  // This account has had its tutorial already, so asking again opens nothing, even after another
  // account was signed in between.
  guide.openTutorialOnce()
  expect([guide.showGuide, guide.tutorialVisible]).toEqual([false, false])
})
