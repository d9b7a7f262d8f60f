import { FakePlugin } from './fakePlugin'

interface AudioDeviceEvents {
  audioDeviceChanged: { changeType: string; device?: { name?: string; type?: string } }
  bluetoothAudioStateChanged: { state: number; previousState: number }
}

/** Lists devices, and on Android switches the phone's input while the page captures. */
export class FakeAudioDevice extends FakePlugin<AudioDeviceEvents> {
  routes = [{ id: 'android-input:phone', kind: 'phone' }]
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
      this.route = options.id
    })
  isInputRouteReady = (options: { id: string }) =>
    this.answer('isInputRouteReady', options, () => ({ ready: this.isReady && this.route === options.id }))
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

  getPermissionStatus = (options: { permission: string }) =>
    this.answer('getPermissionStatus', options, () => ({ status: this.status }))
}

/** The application's own plugin. */
export class FakeRovaraDir extends FakePlugin<{ networkStatusChanged: { connected: boolean } }> {
  capabilities: Record<string, boolean> = {}
  channel = 'official'
  country = 'DE'

  getNativeCapabilities = () => this.answer('getNativeCapabilities', undefined, () => this.capabilities)
  getPlatform = () => this.answer('getPlatform', undefined, () => ({ platform: this.channel }))
  getLocale = () => this.answer('getLocale', undefined, () => ({ locale: this.country }))
  startNetworkMonitoring = () => this.answer('startNetworkMonitoring', undefined, () => undefined)
  stopNetworkMonitoring = () => this.answer('stopNetworkMonitoring', undefined, () => undefined)
}

/** The application's life in the system. */
export class FakeApp extends FakePlugin<{ appStateChange: { isActive: boolean } }> {
  isActive = true

  setActive(isActive: boolean): void {
    this.isActive = isActive
    this.emit('appStateChange', { isActive })
  }

  getState = () => this.answer('getState', undefined, () => ({ isActive: this.isActive }))
  getInfo = () => this.answer('getInfo', undefined, () => ({ version: '3.0.0', build: '300000' }))
}
