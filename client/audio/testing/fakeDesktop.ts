/** A desktop shell whose helpers deliver what the test pushes. */
import type { NativeCaptureStoppedEvent, NativePcmChunk } from '@shared/desktop/nativeSound'
import type { DesktopApi } from '@shared/desktopApi'
import { connectPort } from '@/core/port'
import { NATIVE_FEATURE, versionPort } from '@/core/platform'

/**
 * Plays whichever helper the platform has: Windows system sound and the macOS voice microphone
 * share this one object, its start and stop, and its listeners.
 */
export interface FakeHelper {
  /**
   * Set by a successful start, cleared by a stop or `die`. `push` doesn't look at it, so a chunk
   * reaches the listeners before a start as well.
   */
  running: boolean
  /** The next starts fail. */
  broken: boolean
  /** A constant sound of this many samples. */
  push(value: number, samples?: number): void
  die(message?: string): void
}

export interface FakeDesktop {
  readonly api: DesktopApi
  readonly helper: FakeHelper
  remove(): void
}

export function installFakeDesktop(platform: 'darwin' | 'win32', members: DesktopApi = {}): FakeDesktop {
  const onPcm = new Set<(chunk: NativePcmChunk) => void>()
  const onStopped = new Set<(event: NativeCaptureStoppedEvent) => void>()
  // Counts on through stops and starts: the first chunk is 1, and a restart doesn't begin anew.
  let sequence = 0

  const subscribeTo =
    <T>(listeners: Set<T>) =>
    (listener: T) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    }
  const helper: FakeHelper = {
    running: false,
    broken: false,
    push(value, samples = 1024) {
      // Two bytes per sample, so the usual 1024 samples make 2048 bytes. A value beyond 16 bits
      // wraps: 40000 arrives as -25536.
      const bytes = new Uint8Array(new Int16Array(samples).fill(value).buffer)
      const pcmBase64 = btoa(String.fromCharCode(...bytes))
      const chunk = { pcmBase64, sampleRate: 16_000, channels: 1, frames: samples, capture: 'one' }
      sequence += 1
      for (const listener of onPcm) listener({ ...chunk, sequence })
    },
    die(message = 'helper ended') {
      // Cleared before the listeners hear of it, so one that starts the helper again at once
      // leaves it running.
      helper.running = false
      for (const listener of onStopped) listener({ reason: 'exit', message, code: 1 })
    },
  }
  async function start(): Promise<{ started: true; sampleRate: number; channels: number }> {
    // A refused start leaves `running` as it was, and starts go on failing until the test clears
    // `broken`.
    if (helper.broken) throw new Error('helper is broken')
    helper.running = true
    return { started: true, sampleRate: 16_000, channels: 1 }
  }
  async function stop(): Promise<true> {
    helper.running = false
    return true
  }

  const windows: DesktopApi = {
    startWindowsSystemAudioCaptureExcludingSelf: async () => ({
      ...(await start()),
      targetProcessId: 7,
      mode: 'exclude',
    }),
    stopWindowsSystemAudioCaptureExcludingSelf: stop,
    onWindowsSystemAudioPcm: subscribeTo(onPcm),
    onWindowsSystemAudioStopped: subscribeTo(onStopped),
  }
  const mac: DesktopApi = {
    startMacVoiceMicCapture: async () => ({ ...(await start()), voiceProcessingEnabled: true }),
    stopMacVoiceMicCapture: stop,
    onMacVoiceMicPcm: subscribeTo(onPcm),
    onMacVoiceMicStopped: subscribeTo(onStopped),
  }
  // The test's own members come last and replace the helper's functions of the same name;
  // `getSystemInfo` is added later and can't be replaced this way.
  const api = { platform, ...(platform === 'win32' ? windows : mac), ...members }
  window.desktopAPI = {
    ...api,
    getSystemInfo: async () => ({
      platform,
      arch: 'x64',
      version: '1',
      appVersion: '1.0.0',
      appVersionCode: 1,
      nativeCapabilities: {},
    }),
  }
  // Taken before the port is connected anew, because the fake answer builds on it and `remove`
  // puts it back.
  const running = versionPort.running
  connectPort(versionPort, {
    running: () => ({
      ...running(),
      platform: platform === 'win32' ? 'windows' : 'mac',
      nativeCapabilities: {
        [NATIVE_FEATURE.DESKTOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF]: true,
        [NATIVE_FEATURE.DESKTOP_MAC_VOICE_MIC]: true,
      },
    }),
  })
  return {
    api: window.desktopAPI,
    helper,
    remove() {
      delete window.desktopAPI
      connectPort(versionPort, { running })
    },
  }
}
