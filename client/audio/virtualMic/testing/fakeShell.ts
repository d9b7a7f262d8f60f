/** A desktop shell whose virtual microphones a test can break, install and take out of use. */
import type { MacVirtualMicStatus, WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import type { DesktopApi } from '@shared/desktopApi'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { NATIVE_FEATURE, versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { useVersionStore } from '@/core/versions'
import { createDefaultWindowsVirtualMicStatus, defaultMacVirtualMicStatus } from '../status'

/**
 * Just the fields that isWindowsVirtualMicReady looks at, with both protocol versions at 1. It
 * leaves relayRunning out, so a freshly installed driver has no running relay yet.
 */
export const READY_DRIVER: Partial<WindowsVirtualMicStatus> = {
  driverInstalled: true,
  interfacePresent: true,
  relayReady: true,
  relayProtocolVersion: 1,
  expectedProtocolVersion: 1,
}

export interface FakeShell {
  /**
   * Readonly guards the reference, not the fields: a test changes mac or windows in place and the
   * next read returns the change.
   */
  readonly mac: MacVirtualMicStatus
  readonly windows: WindowsVirtualMicStatus
  /** What was asked of the shell, in order. */
  readonly calls: string[]
  /** Failures of the next calls that switch a microphone. */
  readonly failures: string[]
  readonly api: DesktopApi
  remove(): void
}

/** Needs an active Pinia. */
export function installFakeShell(platform: 'darwin' | 'win32'): FakeShell {
  const mac = { ...defaultMacVirtualMicStatus, supported: true, supportReason: 'ok' as const }
  // Starts where an installation is possible but hasn't happened: package at hand, no driver.
  const windows: WindowsVirtualMicStatus = {
    ...createDefaultWindowsVirtualMicStatus(),
    supported: true,
    supportReason: 'ok',
    driverPackageAvailable: true,
  }
  const calls: string[] = []
  const failures: string[] = []
  // Each switching call takes one entry off the queue. With an empty queue, or an empty string as
  // the entry, the call goes through.
  const fail = (): void => {
    const failure = failures.shift()
    if (failure) throw new Error(failure)
  }
  const api: DesktopApi = {
    platform,
    openMacAudioMidiSetup: async () => true,
    // Answers with a copy, so a status read earlier doesn't change when the test edits the shell.
    getMacVirtualMicStatus: async () => (calls.push('read'), { ...mac }),
    async setMacVirtualMicEnabled(enabled) {
      calls.push(enabled ? 'on' : 'off')
      fail()
      mac.nativeHelperReady = enabled
      return { ...mac }
    },
    getWindowsVirtualMicStatus: async () => (calls.push('read'), { ...windows }),
    async setWindowsVirtualMicEnabled(enabled) {
      calls.push(enabled ? 'on' : 'off')
      // Comes after the call is recorded and before the state changes. With failures ['x'],
      // switching on logs 'on', throws 'x' and leaves relayRunning false; the next try succeeds.
      fail()
      windows.relayRunning = enabled
      return { ...windows }
    },
    async installWindowsVirtualMicDriver() {
      calls.push('install')
      // Changes the shell itself, so later reads show the driver too. The failures queue isn't
      // consulted here.
      Object.assign(windows, READY_DRIVER)
      return { outcome: 'installed', status: { ...windows }, rebootRequired: false }
    },
  }
  window.desktopAPI = api

  // Taken before the port is reconnected: the fake builds on its answer, and remove puts it back.
  const { running } = versionPort
  const nativeCapabilities = {
    [NATIVE_FEATURE.DESKTOP_MAC_VIRTUAL_MIC]: true,
    [NATIVE_FEATURE.DESKTOP_WINDOWS_VIRTUAL_MIC]: true,
  }
  // The store and the port get the same capabilities, so code that asks either one sees both
  // microphones.
  useVersionStore().nativeCapabilities = nativeCapabilities
  connectPort(versionPort, {
    running: () => ({
      ...running(),
      platform: platform === 'win32' ? 'windows' : 'mac',
      nativeCapabilities,
    }),
  })
  // Without this switch supportsWindowsSystemVirtualMic answers false, however complete the shell
  // is.
  useClientFeatureFlagsStore().windowsVirtualMicAvailable = true
  return {
    mac,
    windows,
    calls,
    failures,
    api,
    // Undoes the window property and the port. Values set in the stores stay until their Pinia is
    // replaced.
    remove() {
      delete window.desktopAPI
      connectPort(versionPort, { running })
    },
  }
}
