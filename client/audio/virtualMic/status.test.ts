/*
 * Checks the pure functions that turn a Windows status or an error text into a short verdict,
 * without a shell, a store or a component. Status cases start from a supported system with a
 * driver package at hand and change only the fields that matter. Fallback cases run from a table,
 * readiness and error names in tests of their own. The expected strings are exact, so renaming a
 * reason or a code has to be done here too.
 */
import type { WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import { expect, it } from 'vitest'
import { classifyWindowsVirtualMicInstallError, classifyWindowsVirtualMicRelayError } from './errorCodes'
import {
  classifyWindowsVirtualMicFallback,
  createDefaultWindowsVirtualMicStatus,
  isWindowsVirtualMicReady,
} from './status'
import { READY_DRIVER } from './testing/fakeShell'

/**
 * Changes come last and override the baseline, which by itself gives no fallback reason:
 * supported, package available, driver not installed.
 */
const statusOf = (changes: Partial<WindowsVirtualMicStatus>): WindowsVirtualMicStatus => ({
  ...createDefaultWindowsVirtualMicStatus(),
  supported: true,
  supportReason: 'ok',
  driverPackageAvailable: true,
  ...changes,
})

// Columns are the name, the changed fields, the expected reason and, optionally, rebootPending.
// Rows that omit the last pass undefined, which the classifier's default turns into false.
it.each<[string, Partial<WindowsVirtualMicStatus>, string | null, boolean?]>([
  ['no Windows', { supported: false, supportReason: 'not-windows' }, null],
  ['an old Windows', { supported: false, supportReason: 'system-too-old' }, 'unsupported-system'],
  ['a driver to install', {}, null],
  ['no driver at hand', { driverPackageAvailable: false }, 'driver-package-missing'],
  ['a driver that Windows does not load', { driverInstalled: true }, 'driver-load-failed'],
  ['the same before the restart', { driverInstalled: true }, null, true],
  ['a driver that is not ready yet', { driverInstalled: true, interfacePresent: true }, null],
  ['a working driver of an older client', { ...READY_DRIVER, driverPackageAvailable: false }, null],
])('%s leaves this way: %3$s', (_what, changes, reason, rebootPending) => {
  expect(classifyWindowsVirtualMicFallback(statusOf(changes), { rebootPending })).toBe(reason)
})

it('a driver is ready when it speaks the same protocol, which is never the number 0', () => {
  const isReady = (changes: Partial<WindowsVirtualMicStatus>): boolean =>
    isWindowsVirtualMicReady(statusOf({ ...READY_DRIVER, ...changes }))
  expect(isReady({})).toBe(true)
  // A missing expected version counts as 1, which READY_DRIVER's relay version matches. The cast
  // gets past a type that demands a number.
  expect(isReady({ expectedProtocolVersion: undefined as never })).toBe(true)
  expect(isReady({ relayProtocolVersion: 2 })).toBe(false)
  // The two numbers are equal here, so only the check for a version above 0 can refuse.
  expect(isReady({ relayProtocolVersion: 0, expectedProtocolVersion: 0 })).toBe(false)
})

it('failures get short names, with the number that Windows gave', () => {
  const install = ['UpdateDriverForPlugAndPlayDevices failed, Win32 error 5', 'connect ETIMEDOUT', ' ']
  expect(install.map(classifyWindowsVirtualMicInstallError)).toEqual([
    'update_driver_failed_5',
    'timeout',
    'unknown',
  ])
  // The Win32 error 31 is kept in the name, but the exit code 3 is dropped.
  const relay = ['IOCTL_ROVUZE_VMIC_WRITE: win32 error 31', 'relay exited with code 3', 'odd']
  expect(relay.map(classifyWindowsVirtualMicRelayError)).toEqual([
    'relay_write_failed_31',
    'relay_exited',
    'unknown',
  ])
})
