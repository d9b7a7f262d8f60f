/*
 * Stands in for the smaller phone plugins: input routes, permissions, the application's own
 * plugin, its life cycle, device facts and the browser. Calls from the page pass through the
 * shared `answer`, which logs them and applies holds and refusals before the reply reads or
 * changes a field. Tests set those fields to choose an answer and read them to see what the page
 * has synced. Events go the other way, through `emit` or the small methods that play the user or
 * the system, and reach the listeners registered at that moment.
 */
import { FakePlugin } from './fakePlugin'

interface AudioDeviceEvents {
  audioDeviceChanged: { changeType: string; device?: { name?: string; type?: string } }
  bluetoothAudioStateChanged: { state: number; previousState: number }
}

/** Lists devices, and on Android switches the phone's input while the page captures. */
export class FakeAudioDevice extends FakePlugin<AudioDeviceEvents> {
  routes = [{ id: 'android-input:phone', kind: 'phone' }]
  /**
   * Turning this off changes the flag in the answer; `routes` is still listed, so the page has to
   * look at the flag.
   */
  supportsRoutes = true
  isReady = true
  /** The route that is applied; null is the phone's own choice. */
  route: string | null = null
  facts: Record<string, unknown> = {}

  getInputRoutes = () =>
    this.answer('getInputRoutes', undefined, () => ({
      supported: this.supportsRoutes,
      routes: this.routes,
    }))
  applyInputRoute = (options: { id: string | null; waitForCaptureStop: boolean }) =>
    this.answer('applyInputRoute', options, () => {
      // Set in the reply, so while the call is held, or after a refusal, the former route still
      // counts as applied.
      this.route = options.id
    })
  /**
   * Ready needs both the switch and a matching route. After `android-input:phone` was applied,
   * asking about another id gives false even with isReady on.
   */
  isInputRouteReady = (options: { id: string }) =>
    this.answer('isInputRouteReady', options, () => ({ ready: this.isReady && this.route === options.id }))
  /**
   * Both diagnostics calls answer with the same `facts` object, so a test fills it once for the
   * two.
   */
  getSessionDiagnostics = () => this.answer('getSessionDiagnostics', undefined, () => this.facts)
  getInputDiagnostics = () => this.answer('getInputDiagnostics', undefined, () => this.facts)
  startListening = () => this.answer('startListening', undefined, () => undefined)
  getAudioDevices = () => this.answer('getAudioDevices', undefined, () => ({ devices: [] }))
  getCurrentInputDevice = () => this.answer('getCurrentInputDevice', undefined, () => ({ device: null }))
  getBluetoothInputName = (options: object) =>
    this.answer('getBluetoothInputName', options, () => ({ name: '' }))
}

export class FakePermission extends FakePlugin<object> {
  status = 'granted'

  /**
   * The same status is given whichever permission is asked for; callsOf shows which one it was.
   */
  getPermissionStatus = (options: { permission: string }) =>
    this.answer('getPermissionStatus', options, () => ({ status: this.status }))
}

interface RovaraDirEvents {
  viewerTtsPlaybackStateChanged: { playbackId: string; state: string }
  networkStatusChanged: { connected: boolean }
  translationActivityControl: object
  pictureInPictureStateChanged: { phase: string; appActive: boolean }
}

/** The application's own plugin. */
export class FakeRovaraDir extends FakePlugin<RovaraDirEvents> {
  capabilities: Record<string, boolean> = {}
  channel = 'official'
  country = 'DE'
  /** What the QR scanner sees, one text each time that it is opened. */
  scans: string[] = []
  /** What the widgets and the Live Activity show. */
  widgetLanguage: string | null = null
  widgetSnapshot: object | null = null
  activity: { taskID: string; sessionID: string; phase: string } | null = null

  /** The user presses a button of the Live Activity. */
  pressActivityButton(action: 'pause' | 'resume'): void {
    // Without an activity both ids are undefined and the event is sent all the same. With one,
    // they come from what the page synced last.
    const { taskID, sessionID } = this.activity ?? {}
    // Each press has a new request id and expires ten seconds later by the real clock, or by a
    // test's fake one.
    const request = { requestID: crypto.randomUUID(), expiresAt: Date.now() + 10_000 }
    this.emit('translationActivityControl', { ...request, taskID, sessionID, action })
  }

  getNativeCapabilities = () => this.answer('getNativeCapabilities', undefined, () => this.capabilities)
  /**
   * Answers with the `channel` field, such as `official`, and not with ios or android, which the
   * installed global reports.
   */
  getPlatform = () => this.answer('getPlatform', undefined, () => ({ platform: this.channel }))
  /**
   * What is returned under `locale` is the country code, `DE` by default.
   */
  getLocale = () => this.answer('getLocale', undefined, () => ({ locale: this.country }))
  startNetworkMonitoring = () => this.answer('startNetworkMonitoring', undefined, () => undefined)
  stopNetworkMonitoring = () => this.answer('stopNetworkMonitoring', undefined, () => undefined)
  /**
   * `void` drops the value of the assignment, so the page receives undefined; the same holds for
   * the next two calls.
   */
  syncWidgetLanguage = (options: { language: string }) =>
    this.answer('syncWidgetLanguage', options, () => void (this.widgetLanguage = options.language))
  syncWidgetSnapshot = (options: { snapshot: object | null }) =>
    this.answer('syncWidgetSnapshot', options, () => void (this.widgetSnapshot = options.snapshot))
  syncTranslationActivity = (options: { activity: FakeRovaraDir['activity'] }) =>
    this.answer('syncTranslationActivity', options, () => void (this.activity = options.activity))
  syncPictureInPictureState = (state: object) =>
    this.answer('syncPictureInPictureState', state, () => ({ supported: true }))
  enterPictureInPicture = () => this.answer('enterPictureInPicture', undefined, () => ({ entered: true }))
  /**
   * Takes the oldest text off the queue: with scans `a` and `b`, a third call gives an empty text.
   * A refused call takes none, because the queue is touched in the reply.
   */
  scanQrCode = (options: { prompt: string }) =>
    this.answer('scanQrCode', options, () => ({ text: this.scans.shift() ?? '' }))
  prepareViewerTtsAudioSession = () =>
    this.answer('prepareViewerTtsAudioSession', undefined, () => ({ prepared: true }))
  playViewerTtsAudio = (clip: object) => this.answer('playViewerTtsAudio', clip, () => ({ started: true }))
  setViewerTtsPlaybackVolume = (options: { volume: number }) =>
    this.answer('setViewerTtsPlaybackVolume', options, () => undefined)
  stopViewerTtsAudio = () => this.answer('stopViewerTtsAudio', undefined, () => undefined)
  releaseViewerTtsAudioSession = () => this.answer('releaseViewerTtsAudioSession', undefined, () => undefined)
  completeTranslationActivityControl = (options: { accepted: boolean }) =>
    this.answer('completeTranslationActivityControl', options, () => undefined)
}

/** The application's life in the system. */
export class FakeApp extends FakePlugin<{
  appStateChange: { isActive: boolean }
  appUrlOpen: { url: string }
}> {
  isActive = true
  /** The address that started the app, if one did. */
  launchUrl: string | null = null

  /** The system hands an address to the running app. */
  openUrl(url: string): void {
    this.emit('appUrlOpen', { url })
  }

  setActive(isActive: boolean): void {
    // Changed before the event goes out, so a listener that calls getState in response gets the
    // new value.
    this.isActive = isActive
    this.emit('appStateChange', { isActive })
  }

  getState = () => this.answer('getState', undefined, () => ({ isActive: this.isActive }))
  getInfo = () => this.answer('getInfo', undefined, () => ({ version: '3.0.0', build: '300000' }))
  /**
   * The address is not used up by reading: each call returns it until the test clears it. Without
   * one the answer is undefined, not an object with an empty url.
   */
  getLaunchUrl = () =>
    this.answer('getLaunchUrl', undefined, () => (this.launchUrl ? { url: this.launchUrl } : undefined))
}

export class FakeDevice extends FakePlugin<object> {
  info = { model: 'iPhone17,1', osVersion: '18.2', isVirtual: false }

  getInfo = () => this.answer('getInfo', undefined, () => this.info)
  getId = () => this.answer('getId', undefined, () => ({ identifier: 'fake-phone' }))
}

/** The system's browser. */
export class FakeBrowser extends FakePlugin<object> {
  /**
   * Nothing opens; a test finds the address through callsOf('open').
   */
  open = (options: { url: string }) => this.answer('open', options, () => undefined)
}
