/*
 * Takes one client through sign-outs, an expired session and switches of the mode, and checks
 * after each step which microphone is open. All steps share the same stores, so their order
 * matters.
 */
import { expect, it } from 'vitest'
import { useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import { createCallFixture, pass, signInAs } from '../testing/callFixture'
import { usePhoneModeStore } from './phoneMode'

const expire = (): void =>
  useAuthStore().syncCredentials({
    version: 1,
    token: null,
    userId: null,
    region: 'global',
    expiredUserId: '8',
  })

it('gives the microphone of the meetings back to whoever signs in after a sign-out in call mode', async () => {
  const { devices } = createCallFixture()
  void useAudioStreamStore().toggleMicrophone(true, 'headset')
  await pass(100)
  const phoneMode = usePhoneModeStore()
  // Each step is paired with the microphones open after it. A sign-out leaves call mode for good,
  // so user 8 gets the headset back; after `expire` the same sign-in returns to call mode, and it
  // stays closed.
  const steps: [() => unknown, string[]][] = [
    [() => (phoneMode.enabled = true), []],
    [() => signInAs(null), []],
    [() => signInAs(8), ['headset']],
    [() => (phoneMode.enabled = true), []],
    // The same person comes back to call mode.
    [expire, []],
    [() => signInAs(8), []],
    [() => (phoneMode.enabled = false), ['headset']],
  ]
  const open: string[][] = []
  for (const [step] of steps) {
    step()
    await pass(100)
    open.push(devices.openTracks().map(({ deviceId }) => deviceId))
  }
  expect(open).toEqual(steps.map(([, expected]) => expected))
})
