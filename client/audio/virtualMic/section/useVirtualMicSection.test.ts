/*
 * Drives the whole virtual microphone section against a fake desktop shell and checks what a user
 * would notice: the stored choice, the status texts and the notices. Each test starts the section
 * for one platform, changes the shell's state or answers, and then switches or refreshes. The
 * order of the shell's calls is checked too, as an install must come before the relay. Stores,
 * notices and shell are made anew for each test, so none depends on another.
 */
import { createPinia, setActivePinia } from 'pinia'
import type { WindowsVirtualMicInstallResult } from '@shared/desktop/virtualMic'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { toast } from '@/kit/toast'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { connectPort } from '@/core/port'
import { useVersionStore } from '@/core/versions'
import { t } from '@/locales'
import { virtualMicSpeechPort } from '../ports'
import { type FakeShell, installFakeShell, READY_DRIVER } from '../testing/fakeShell'
import { useVirtualMicSection, type VirtualMicSection } from './useVirtualMicSection'

let shell: FakeShell
let scope: EffectScope
let section: VirtualMicSection
let notices: string[]
/**
 * Shared by all tests, so its calls are cleared before each one. Otherwise the check for a single
 * call would count earlier tests.
 */
const playAtOnce = vi.fn<() => void>()

/**
 * The shell must be in place before the section is created and first refreshed. The effect scope
 * stands in for a component, so that the section's effects can be stopped afterwards.
 */
async function begin(platform: 'darwin' | 'win32'): Promise<void> {
  shell = installFakeShell(platform)
  scope = effectScope()
  section = scope.run(() => useVirtualMicSection(useUserConfigStore(), t))!
  await section.refreshVirtualMicSection()
}
/**
 * Joins flag and mode into one value. A mode that is remembered while the microphone is disabled
 * reads as off.
 */
const stored = () => {
  const { virtualMicEnabled, virtualMicMode } = useUserConfigStore().config.audioSource
  return virtualMicEnabled ? virtualMicMode : 'off'
}

// Storage is emptied and a new Pinia made active before any test asks for a store, so no choice
// carries over.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  connectPort(virtualMicSpeechPort, { playAtOnce })
  playAtOnce.mockClear()
  notices = []
  for (const type of ['success', 'info', 'warning', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation((text) => {
      notices.push(`${type}: ${String(text)}`)
      return { close() {} }
    })
  }
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  shell.remove()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('on macOS counts as on before the client has made a sound, and then speaks without delay', async () => {
  // Faked before the section begins, so that the waits between connection attempts can be skipped
  // later.
  vi.useFakeTimers()
  await begin('darwin')
  const config = useUserConfigStore()
  // Any delay other than 0 would do: the test needs to see it drop.
  config.ensureSpeechShareTtsPlaybackConfig().playbackDelay = 5
  const failure = "Error invoking remote method 'X': Error: No active Core Audio process object found"
  // Two failures are needed: the switch itself uses up the first, which leaves one for the
  // connection that refresh then starts in the background.
  shell.failures.push(failure, failure)
  await section.handleMacSystemVirtualMicToggle(true)
  expect([stored(), section.showVirtualMicGuide.value]).toEqual(['macos-system', true])
  // Comparing the whole list also proves that no error was shown for the missing sound.
  expect(notices).toEqual([expect.stringContaining('Trigger one TTS playback first')])
  expect(config.ensureSpeechShareTtsPlaybackConfig().playbackDelay).toBe(0)
  expect(playAtOnce).toHaveBeenCalledOnce()

  // Lets the background connection try again after its failure. No further switch by the user is
  // needed.
  await vi.advanceTimersByTimeAsync(1200)
  expect(section.virtualMicStatusLabel.value).toBe('Official relay enabled')
})

// The first row passes the shell's own words through, without the wrapper of the bridge. The other
// two name a missing helper in different ways and must both lead to the same translated text.
it.each([
  ['The tap was refused', 'The tap was refused'],
  ['Packaged macOS helper binary not found: tap-helper', t('audioSource.systemAudioHelperMissing')],
  ['macVirtualMicHelper.swift not found', t('audioSource.systemAudioHelperMissing')],
])('on macOS keeps the choice as it was after "%s", and says why', async (failure, reason) => {
  await begin('darwin')
  shell.failures.push(`Error invoking remote method 'X': Error: ${failure}`)
  await section.handleMacSystemVirtualMicToggle(true)
  // No refusal here is the one about missing sound, so the choice stays off and exactly one error
  // is shown.
  expect([stored(), notices]).toEqual(['off', [`error: ${reason}`]])
})

it('on Windows installs its driver first, then names the microphone to choose', async () => {
  await begin('win32')
  expect(section.virtualMicStatusLabel.value).toBe('Driver not installed')
  await section.handleWindowsSystemVirtualMicToggle(true)
  // The read comes from the first refresh in begin. The single switch then causes both the install
  // and the start of the relay, in that order.
  expect(shell.calls).toEqual(['read', 'install', 'on'])
  expect([stored(), section.virtualMicInstallState.value]).toEqual(['windows-system', 'active'])
  expect(notices.at(-1)).toBe(
    'info: Select “Vavuze ZI Translation Mic” as the microphone in your meeting app.',
  )
  await section.handleWindowsSystemVirtualMicToggle(false)
  expect([stored(), shell.windows.relayRunning]).toEqual(['off', false])
})

// Each row overrides a failed result that needs no restart. The third shows that a failure at the
// elevation stage names its exit code, here 5, whereas the fourth ends in the general failure
// text.
it.each<[Partial<WindowsVirtualMicInstallResult>, string]>([
  [{ outcome: 'cancelled' }, 'warning: You declined the driver installation'],
  [{ outcome: 'reboot-required' }, 'warning: The driver is installed. Restart Windows'],
  [{ outcome: 'failed', failureStage: 'elevation', exitCode: 5 }, '(error code 5). Security software'],
  [{ outcome: 'failed', errorCode: 'timeout' }, 'error: Failed to install the virtual microphone driver'],
])('an install that ends with %o leaves the microphone off', async (result, notice) => {
  await begin('win32')
  // Only the row that needs a restart reports the driver as installed, and the device is not ready
  // in any of them.
  shell.api.installWindowsVirtualMicDriver = async () => ({
    outcome: 'failed',
    rebootRequired: false,
    ...result,
    status: { ...shell.windows, driverInstalled: result.outcome === 'reboot-required' },
  })
  await section.handleWindowsSystemVirtualMicToggle(true)
  expect([stored(), shell.calls.includes('on')]).toEqual(['off', false])
  expect(notices.at(-1)).toContain(notice)
  const isRestartDue = result.outcome === 'reboot-required'
  expect(section.virtualMicStatusLabel.value).toBe(isRestartDue ? 'Restart required' : 'Driver not installed')
  // An installed driver that waits for a restart must not be mistaken for one that Windows failed
  // to load, so there is no fallback reason.
  expect(section.windowsVirtualMicFallbackReason.value).toBeNull()
})

it('says why Windows did not load the driver, and offers no second install', async () => {
  await begin('win32')
  // Installed but not started is what makes this a load failure. The fake shell gives no problem
  // code, hence the "-" in the message.
  shell.windows.driverInstalled = true
  await section.refreshVirtualMicSection()
  expect(section.windowsVirtualMicFallbackMessage.value).toContain('(code -)')
  // The install handler itself must refuse and answer false, and the shell must never be asked.
  expect(await section.handleWindowsVirtualMicInstall()).toBe(false)
  expect(shell.calls).not.toContain('install')
})

it('keeps a choice that the service has suspended, and forgets one that this machine cannot have', async () => {
  await begin('win32')
  // With the driver ready from the start, the switch can go ahead without an install.
  Object.assign(shell.windows, READY_DRIVER)
  await section.refreshVirtualMicSection()
  await section.handleWindowsSystemVirtualMicToggle(true)
  // Turned off by the service, the Windows route disappears while the section stays visible and
  // the choice is kept, so it can apply again later.
  useClientFeatureFlagsStore().windowsVirtualMicAvailable = false
  await section.refreshVirtualMicSection()
  expect([stored(), section.isWindowsSystemVirtualMicSection.value]).toEqual(['windows-system', false])
  expect(section.showVirtualMicSection.value).toBe(true)

  // Changes the mode alone. The microphone is still enabled, so the stored choice now names a
  // system that this Windows shell does not have.
  useUserConfigStore().setVirtualMicMode('macos-system')
  // An empty list says nothing about the feature, and an unknown must not cost the user the
  // choice. The explicit false further down does switch it off.
  useVersionStore().nativeCapabilities = {}
  await section.refreshVirtualMicSection()
  expect(stored()).toBe('macos-system')
  useVersionStore().nativeCapabilities = { desktop_mac_virtual_mic: false }
  await section.refreshVirtualMicSection()
  expect(stored()).toBe('off')
})
