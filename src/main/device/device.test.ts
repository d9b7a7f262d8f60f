import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { RECORDING_STORAGE_CHANNEL } from '@shared/recordingStorage'
import { type HardwareProbe, powerShellPath, probeAccessDeviceUuid } from './hardwareId'
import { createDeviceIdentity } from './identity'
import { findWindowsHelper } from './nativeParts'
import { type CapabilityFacts, nativeCapabilities } from './systemInfo'

vi.mock('electron', () => ({ app: { isPackaged: false, getVersion: () => '3.0.0' } }))

const UUID = '4c4c4544-0042-3510-8052-b4c04f564432'
const INSTALLATION = 'ABCDEF01-0000-4000-8000-0123456789AB'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'rovuze-device-'))))
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

describe('the hardware probe', () => {
  it.each<[NodeJS.Platform, string, HardwareProbe]>([
    ['darwin', `x\n "IOPlatformUUID" = "${UUID.toUpperCase()}"\n`, { id: UUID, retryable: false }],
    ['darwin', 'no such property', { id: null, retryable: false }],
    ['win32', `\r\n${UUID.toUpperCase()}\r\n`, { id: UUID, retryable: false }],
    ['win32', 'FFFFFFFF-FFFF-FFFF-FFFF-FFFFFFFFFFFF', { id: null, retryable: false }],
    ['win32', '00000000-0000-0000-0000-000000000000', { id: null, retryable: false }],
    ['linux', UUID, { id: null, retryable: false }],
  ])('reads on %s %j', async (system, output, expected) => {
    expect(await probeAccessDeviceUuid(system, async () => output)).toEqual(expected)
  })

  it('may be tried again when its tool fails', async () => {
    const failing = probeAccessDeviceUuid('win32', () => Promise.reject(new Error('timed out')))
    expect(await failing).toEqual({ id: null, retryable: true })
  })

  it('runs the real PowerShell, also from a 32-bit shell', () => {
    const path = (folderName: string): string =>
      `D:\\Win\\${folderName}\\WindowsPowerShell\\v1.0\\powershell.exe`
    expect(powerShellPath({ SystemRoot: 'D:\\Win' }, 'x64')).toBe(path('System32'))
    expect(powerShellPath({ SystemRoot: 'D:\\Win', PROCESSOR_ARCHITEW6432: 'AMD64' }, 'ia32')).toBe(
      path('Sysnative'),
    )
  })
})

describe('the identity', () => {
  const identity = (probe: () => Promise<HardwareProbe>) => {
    const installationFile = join(folder, 'access-device-id')
    writeFileSync(installationFile, `${INSTALLATION}\n`)
    return createDeviceIdentity({ hardwareType: 'mac_platform', installationFile, probe })
  }
  const fallback = { type: 'desktop_installation', id: INSTALLATION }

  it('answers within a second, and knows the hardware once a slow probe has ended', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    const probe = vi.fn<() => Promise<HardwareProbe>>(
      () => new Promise((resolve) => setTimeout(resolve, 3000, { id: UUID, retryable: false })),
    )
    const { readAccessDeviceIdentity } = identity(probe)
    const first = readAccessDeviceIdentity()
    await vi.advanceTimersByTimeAsync(1000)
    expect(await first).toEqual(fallback)
    await vi.advanceTimersByTimeAsync(2000)
    expect(await readAccessDeviceIdentity()).toEqual({
      type: 'mac_platform',
      id: UUID,
      legacyId: INSTALLATION,
    })
    expect(probe).toHaveBeenCalledOnce()
  })

  it('asks again 15 s after a failure, and never after an answer without an id', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
    const probe = vi
      .fn<() => Promise<HardwareProbe>>()
      .mockResolvedValueOnce({ id: null, retryable: true })
      .mockResolvedValue({ id: null, retryable: false })
    const { readAccessDeviceIdentity } = identity(probe)
    const callsAfter = async (ms: number): Promise<number> => {
      vi.advanceTimersByTime(ms)
      expect(await readAccessDeviceIdentity()).toEqual(fallback)
      return probe.mock.calls.length
    }
    expect([
      await callsAfter(0),
      await callsAfter(14_999),
      await callsAfter(1),
      await callsAfter(60_000),
    ]).toEqual([1, 1, 2, 2])
  })
})

it('runs helpers of the working directory only in a development tree', () => {
  const name = 'rovuze-win-virtual-mic-helper.exe'
  const planted = join(folder, 'desktop-build', 'win-native-helpers')
  mkdirSync(planted, { recursive: true })
  writeFileSync(join(planted, name), '')
  const resources = join(folder, 'resources')
  expect(findWindowsHelper(name, { resources, developmentTree: null })).toBeNull()
  expect(findWindowsHelper(name, { resources, developmentTree: folder })).toEqual({
    kind: 'dev-built',
    path: join(planted, name),
  })
})

it('offers a feature only where its system, its channel and its helper are there', () => {
  const facts: CapabilityFacts = {
    system: 'win32',
    arch: 'x64',
    isStageSwitchable: false,
    isAnswered: () => true,
    hasRecordingHelper: () => true,
    hasWindowsHelper: () => true,
    hasMacModule: () => false,
    canShareText: () => false,
  }
  const records = (changes: Partial<CapabilityFacts>): boolean | undefined =>
    nativeCapabilities({ ...facts, ...changes }).desktop_recording_library
  expect([
    records({}),
    records({ arch: 'arm64' }),
    records({ system: 'darwin', arch: 'arm64' }),
    records({ system: 'linux' }),
    records({ hasRecordingHelper: () => false }),
    records({ isAnswered: (channel) => channel !== RECORDING_STORAGE_CHANNEL }),
  ]).toEqual([true, false, true, false, false, false])

  const windows = nativeCapabilities(facts)
  expect(windows).toMatchObject({ desktop_windows_pip: true, desktop_mac_pip: false })
  expect(Object.keys(nativeCapabilities({ ...facts, system: 'linux' }))).toEqual(Object.keys(windows))
})
