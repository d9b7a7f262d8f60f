/** A phone for tests and for the desk: the page believes to be inside a phone shell, and a test plays it. */
import { FakeBinaryChannel } from './binaryChannel'
import { FakeIosAppAudio } from './iosAppAudio'
import { FakeMobileAudio } from './mobileAudio'
import {
  FakeApp,
  FakeAudioDevice,
  FakeBrowser,
  FakeDevice,
  FakePermission,
  FakeRovaraDir,
} from './otherPlugins'
import { FakeRecordingStorage } from './recordingStorage'
export { FakePlugin, nativeError } from './fakePlugin'
export { FRAME_SAMPLES } from './mobileAudio'
export { FakeRecordingStorage, recordingRow } from './recordingStorage'

export type PhonePlatform = 'ios' | 'android'

/** What a phone shell puts into the page's global scope. */
interface PhoneGlobals {
  Capacitor?: object
  zazuzaVoz?: FakeBinaryChannel
}

export function createPhone(platform: PhonePlatform, capabilities: readonly string[] = []) {
  const channel = new FakeBinaryChannel()
  const plugins = {
    MobileAudio: new FakeMobileAudio(channel),
    AudioDevice: new FakeAudioDevice(),
    IosAppAudio: new FakeIosAppAudio(),
    Permission: new FakePermission(),
    RovaraDir: new FakeRovaraDir(),
    RecordingStorage: new FakeRecordingStorage(),
    App: new FakeApp(),
    Device: new FakeDevice(),
    Browser: new FakeBrowser(),
  }
  plugins.RovaraDir.capabilities = Object.fromEntries(capabilities.map((name) => [name, true]))
  const scope = globalThis as PhoneGlobals

  return {
    platform,
    channel,
    mobileAudio: plugins.MobileAudio,
    audioDevice: plugins.AudioDevice,
    iosAppAudio: plugins.IosAppAudio,
    permission: plugins.Permission,
    rovaraDir: plugins.RovaraDir,
    recordingStorage: plugins.RecordingStorage,
    app: plugins.App,
    device: plugins.Device,
    browser: plugins.Browser,
    /** From now on the page runs in this phone. */
    install(): void {
      scope.Capacitor = { isNativePlatform: () => true, getPlatform: () => platform, Plugins: plugins }
      scope.zazuzaVoz = channel
    },
    remove(): void {
      delete scope.Capacitor
      delete scope.zazuzaVoz
    },
  }
}

export type FakePhone = ReturnType<typeof createPhone>
