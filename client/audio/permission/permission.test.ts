/*
 * Checks how the app asks for the microphone on phones and on macOS. Fake Capacitor and desktopAPI
 * objects on window play the two shells, and a shared status variable supplies the phone's answer.
 * The store's notice is watched while actions run inside it, and the macOS query is tried with no
 * shell, with a refusal and with a failing call.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryMacMicrophoneAccess } from './macAccess'
import { usePermissionStore } from './store'

let status: string

/**
 * The status is read when the plugin is asked, so a test may change it after this call.
 */
function pretendPhone(platform: 'android' | 'ios'): void {
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => platform,
    Plugins: { Permission: { getPermissionStatus: async () => ({ status }) } },
  }
}

beforeEach(() => {
  status = 'prompt'
  setActivePinia(createPinia())
})
// Both globals outlive a test, and one left behind would change the platform seen by the next.
afterEach(() => {
  delete window.Capacitor
  delete window.desktopAPI
})

it('explains the question of Android until the last of those who raise it is done', async () => {
  pretendPhone('android')
  const permission = usePermissionStore()
  const answers: (() => void)[] = []
  // Each action stays open until the test calls its entry in answers.
  const ask = () => permission.withMicrophoneNotice(() => new Promise<void>((done) => answers.push(done)))
  const [first, second] = [ask(), ask().then(() => Promise.reject(new Error('later')))]
  // The actions start only after the status query and the wait for painting, so they have to be
  // waited for.
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  expect(permission).toMatchObject({ visible: true, title: 'Microphone Permission Usage' })

  answers[0]!()
  await first
  // One of two actions is done, so the store's count falls from 2 to 1 and the notice stays. The
  // second ends in a rejection and must still bring it to 0.
  expect(permission.visible).toBe(true)
  answers[1]!()
  await expect(second).rejects.toThrow('later')
  expect(permission.visible).toBe(false)
})

it('explains nothing where the permission is there, or the system is another', async () => {
  const permission = usePermissionStore()
  const seen: boolean[] = []
  // Records the notice's visibility at the moment the action runs, not afterwards, when it would
  // be hidden in any case.
  const action = async () => seen.push(permission.visible)
  pretendPhone('ios')
  await permission.withMicrophoneNotice(action)
  pretendPhone('android')
  status = 'granted'
  await permission.withMicrophoneNotice(action)
  expect(seen).toEqual([false, false])
})

it('asks macOS where the shell can, and takes a failure for a refusal', async () => {
  expect(await queryMacMicrophoneAccess()).toEqual({ granted: true, access: 'unsupported' })
  const answer = async () => ({ microphoneAccess: 'denied' }) as never
  window.desktopAPI = { getMacVirtualMicStatus: answer }
  expect(await queryMacMicrophoneAccess()).toEqual({ granted: false, access: 'denied' })
  // The status query is still in place, so this failure also shows that the asking call is
  // preferred when both exist.
  window.desktopAPI.requestMacMicrophoneAccess = () => Promise.reject(new Error('gone'))
  expect(await queryMacMicrophoneAccess()).toEqual({
    granted: false,
    access: 'unknown',
    errorMessage: 'gone',
  })
})
