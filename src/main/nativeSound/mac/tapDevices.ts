/**
 * The input devices that the tap helper makes out of the sound of programs. They live in the system from a
 * start to a stop; the shell keeps nothing of them.
 */
import { app, type BrowserWindow } from 'electron'
import type { MacSystemAudioStartResult } from '@shared/desktop/nativeSound'
import { SYSTEM_AUDIO_NAME, TRANSLATION_MIC_NAME } from '@shared/desktop/soundDevices'
import type { MacVirtualMicStatus } from '@shared/desktop/virtualMic'
import { isMac } from '@shared/systemName'
import { APP_ID } from '../../stage/build'
import { runHelperCommand } from '../helpers/runHelperCommand'
import { isMacHelperAvailable, resolveMacHelper, TAP_HELPER } from './helperPrograms'
import { getMacVirtualMicSupport } from './support'

interface TapDevice {
  aggregateUid: string
  name: string
  tapUuid: string
}

const SYSTEM_AUDIO: TapDevice = {
  aggregateUid: `${APP_ID}.systemaudio.exclude-self.aggregate`,
  name: SYSTEM_AUDIO_NAME,
  tapUuid: '9D5F8C2A-8B6F-4B4B-9A76-2DE5FDE6D0D3',
}

const TRANSLATION_MIC: TapDevice = {
  aggregateUid: `${APP_ID}.virtualmic.aggregate`,
  name: TRANSLATION_MIC_NAME,
  tapUuid: '6C2C9D5E-7B18-4F9E-A45B-1D629B435E2C',
}

/** Where the helper is there, it has started when this returns. */
async function runMacTapHelper(command: string, device: TapDevice, rest: string[] = []): Promise<unknown> {
  const found = resolveMacHelper(TAP_HELPER)
  const program = typeof found === 'string' ? found : await found
  const name = command === 'start' ? ['--aggregate-name', device.name] : []
  const { stdout } = await runHelperCommand(program, [
    command,
    '--aggregate-uid',
    device.aggregateUid,
    ...name,
    '--tap-uuid',
    device.tapUuid,
    ...rest,
  ])
  return JSON.parse(stdout.trim() || '{}')
}

/** All processes of the application: each of them may play its sound. */
function collectDesktopPids(window: BrowserWindow | null): number[] {
  const pids = new Set([process.pid])
  const add = (list: () => number[]): void => {
    try {
      for (const pid of list()) if (pid > 0) pids.add(pid)
    } catch (error) {
      console.warn('[macVirtualMic] The processes of the application are not all known:', error)
    }
  }
  if (window) add(() => [window.webContents.getOSProcessId()])
  add(() => app.getAppMetrics().map(({ pid }) => pid))
  return [...pids]
}

const pidArguments = (window: BrowserWindow | null): string[] =>
  collectDesktopPids(window).flatMap((pid) => ['--pid', String(pid)])

// The sound of the system without the application's own

export async function startMacSystemAudioExcludingSelf(
  window: BrowserWindow | null,
): Promise<MacSystemAudioStartResult> {
  const { supported, minimumMacOsVersion } = getMacVirtualMicSupport()
  if (!supported) throw new Error(`macOS excluded system audio requires macOS ${minimumMacOsVersion}+`)
  const taps = ['--mute', 'unmuted', '--exclusive', 'true', ...pidArguments(window)]
  await runMacTapHelper('start', SYSTEM_AUDIO, taps)
  return { deviceName: SYSTEM_AUDIO.name }
}

export async function stopMacSystemAudioExcludingSelf(): Promise<void> {
  if (isMac) await runMacTapHelper('stop', SYSTEM_AUDIO)
}

// The application's own sound as a microphone for others

export async function buildMacVirtualMicStatus(): Promise<MacVirtualMicStatus> {
  const support = getMacVirtualMicSupport()
  if (!support.supported) return support
  try {
    if (!isMacHelperAvailable(TAP_HELPER)) return support
    const reply = await runMacTapHelper('status', TRANSLATION_MIC)
    const { aggregateExists, tapExists } = reply as { aggregateExists?: unknown; tapExists?: unknown }
    return { ...support, nativeHelperReady: aggregateExists === true && tapExists === true }
  } catch (error) {
    console.warn('[macVirtualMic] The state of the Translation Mic is unknown:', error)
    return support
  }
}

export async function stopMacTranslationMic(): Promise<void> {
  await runMacTapHelper('stop', TRANSLATION_MIC)
}

/** Switching on again takes in what has changed: the processes, and whether their sound stays audible. */
export async function setMacTranslationMicEnabled(
  enabled: boolean,
  window: BrowserWindow | null,
  keepLocalPlayback: boolean,
): Promise<MacVirtualMicStatus> {
  if (isMac && enabled) {
    const taps = ['--mute', keepLocalPlayback ? 'unmuted' : 'muted', ...pidArguments(window)]
    await runMacTapHelper('start', TRANSLATION_MIC, taps)
  } else if (isMac) await stopMacTranslationMic()
  return buildMacVirtualMicStatus()
}
