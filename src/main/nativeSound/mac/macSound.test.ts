import { beforeEach, expect, it, vi } from 'vitest'
import type { MacVirtualMicStatus } from '@shared/desktop/virtualMic'
import { SHELL_CALL } from '@shared/shellCalls'
import { serveMacSound } from '../../services/macSound'
import { serveAlone } from '../testing/fakeShell'
import { getMacVirtualMicSupport, macOsVersionFromDarwin } from './support'

const { system, runs, reply } = vi.hoisted(() => ({
  system: { systemName: 'darwin', isMac: true, isWindows: false },
  runs: [] as string[][],
  reply: { error: null as Error | null, stdout: '', stderr: '' },
}))
vi.mock('@shared/systemName', () => system)
vi.mock('./helperPrograms', async (original) => ({
  ...(await original<typeof import('./helperPrograms')>()),
  resolveMacHelper: () => '/helper',
  isMacHelperAvailable: () => true,
}))
vi.mock('node:child_process', () => ({
  execFile(_program: string, args: string[], _options: object, done: (...results: unknown[]) => void) {
    runs.push(args)
    queueMicrotask(() => done(reply.error, reply.stdout, reply.stderr))
    return { stdin: null }
  },
}))
vi.mock('electron', () => ({
  app: { isPackaged: false, getAppMetrics: () => [{ pid: process.pid }, { pid: 31 }, { pid: 32 }] },
  systemPreferences: { getMediaAccessStatus: () => 'granted' },
  shell: { openPath: async () => 'no such application' },
}))

const window = { webContents: { getOSProcessId: () => 32 } } as never
const pids = [process.pid, 32, 31].flatMap((pid) => ['--pid', String(pid)])
const SYSTEM_AUDIO = 'example.rovuze.desktop.systemaudio.exclude-self.aggregate'
const MICROPHONE = 'example.rovuze.desktop.virtualmic.aggregate'
const SYSTEM_TAP = ['--tap-uuid', '9D5F8C2A-8B6F-4B4B-9A76-2DE5FDE6D0D3']
const MICROPHONE_TAP = ['--tap-uuid', '6C2C9D5E-7B18-4F9E-A45B-1D629B435E2C']

beforeEach(() => {
  runs.length = 0
  Object.assign(system, { systemName: 'darwin', isMac: true })
  Object.assign(reply, { error: null, stdout: '', stderr: '' })
})

it.each([
  ['23.1.0', '14.1.0', 'system-too-old'],
  ['23.2.0', '14.2.0', 'ok'],
  ['24', '15.0.0', 'ok'],
  ['19.6.0', null, 'system-too-old'],
  ['generic', null, 'system-too-old'],
])('knows macOS by its kernel %s', (release, version, supportReason) => {
  expect(macOsVersionFromDarwin(release)).toBe(version)
  expect(getMacVirtualMicSupport(release)).toMatchObject({ currentMacOsVersion: version, supportReason })
})

it('makes an input of all sound but the own, and a microphone of the own', async () => {
  const { call } = serveAlone(serveMacSound, window)
  expect(await call(SHELL_CALL.START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF)).toEqual({
    deviceName: 'Vavuze ZI System Audio',
  })
  reply.stdout = '{"aggregateExists":true,"tapExists":true}\n'
  const on = await call<MacVirtualMicStatus>(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED, true)
  reply.stdout = '{"aggregateExists":true}'
  const off = await call<MacVirtualMicStatus>(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED, false, true)
  expect([on.nativeHelperReady, off.nativeHelperReady]).toEqual([true, false])

  const microphone = ['--aggregate-uid', MICROPHONE]
  const status = ['status', ...microphone, ...MICROPHONE_TAP]
  const systemAudio = ['--aggregate-uid', SYSTEM_AUDIO, '--aggregate-name', 'Vavuze ZI System Audio']
  const named = [...microphone, '--aggregate-name', 'Vavuze ZI Translation Mic']
  expect(runs).toEqual([
    ['start', ...systemAudio, ...SYSTEM_TAP, '--mute', 'unmuted', '--exclusive', 'true', ...pids],
    ['start', ...named, ...MICROPHONE_TAP, '--mute', 'muted', ...pids],
    status,
    ['stop', ...microphone, ...MICROPHONE_TAP],
    status,
  ])
})

it('passes on what the helper says when it fails, except in a question for the state', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { call } = serveAlone(serveMacSound, window)
  const phrase = 'No active Core Audio process object found'
  Object.assign(reply, { error: new Error('Command failed'), stdout: 'half', stderr: `${phrase}\n` })
  await expect(call(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED, true, true)).rejects.toThrow(phrase)
  expect(await call(SHELL_CALL.GET_MAC_VIRTUAL_MIC_STATUS)).toMatchObject({
    supported: true,
    nativeHelperReady: false,
  })
  expect(warn).toHaveBeenCalledOnce()
  await expect(call(SHELL_CALL.OPEN_MAC_AUDIO_MIDI_SETUP)).rejects.toThrow('no such application')
})

it('has started every stop when the handler of the quitting returns', () => {
  const { quitStops } = serveAlone(serveMacSound)
  for (const { stop } of quitStops) void stop()
  expect(runs.map(([command, , uid]) => [command, uid])).toEqual([
    ['stop', MICROPHONE],
    ['stop', SYSTEM_AUDIO],
  ])
})

it('runs nothing on another system', async () => {
  Object.assign(system, { systemName: 'win32', isMac: false })
  const { call, quitStops } = serveAlone(serveMacSound)
  const status = { supportReason: 'not-mac', platform: 'win32', microphoneAccess: 'unknown' }
  expect(await call(SHELL_CALL.GET_MAC_VIRTUAL_MIC_STATUS)).toMatchObject(status)
  expect(await call(SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED, true)).toMatchObject(status)
  expect(await call(SHELL_CALL.REQUEST_MAC_MICROPHONE_ACCESS)).toMatchObject(status)
  expect(await call(SHELL_CALL.OPEN_MAC_AUDIO_MIDI_SETUP)).toBe(false)
  expect(await call(SHELL_CALL.STOP_MAC_SYSTEM_AUDIO_EXCLUDING_SELF)).toBe(true)
  await expect(call(SHELL_CALL.START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF)).rejects.toThrow('macOS 14.2+')
  await expect(call(SHELL_CALL.START_MAC_VOICE_MIC_CAPTURE)).rejects.toThrow('only available on macOS')
  expect([runs, quitStops]).toEqual([[], []])
})
