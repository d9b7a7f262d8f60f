import { FakePlugin } from './fakePlugin'

export interface IosAppAudioEvents {
  broadcastStateChanged: { broadcasting: boolean; eventQueueDroppedCount?: number }
  realtimeMessage: { messageJson: string }
}

interface RealtimeSession {
  recording?: object
  websocketUrl: string
  initialAction: 'start' | 'resume'
  payload: object
}

/** An iPhone's broadcast extension and the user who starts and ends it. */
export class FakeIosAppAudio extends FakePlugin<IosAppAudioEvents> {
  status = {
    broadcasting: false,
    heartbeatFresh: false,
    appGroupAvailable: true,
    supportsDeferredCaptureHandoff: false,
    eventQueueDroppedCount: 0,
  }
  session: RealtimeSession | null = null
  /** The extension has taken the microphone's place before the start was cancelled. */
  handedOff = false
  /** Plays the service behind the extension: what it answers to a session's start and to controls. */
  service: (action: string, payload?: object) => void = () => {}

  /** The user confirms the system's picker. */
  startBroadcast(): void {
    this.status = { ...this.status, broadcasting: true, heartbeatFresh: true }
    this.emit('broadcastStateChanged', { broadcasting: true })
  }

  /** The user, or the app, ends it. */
  endBroadcast(): void {
    this.status = { ...this.status, broadcasting: false, heartbeatFresh: false }
    this.session = null
    this.emit('broadcastStateChanged', { broadcasting: false })
  }

  say(message: object): void {
    this.emit('realtimeMessage', { messageJson: JSON.stringify(message) })
  }

  getStatus = () => this.answer('getStatus', undefined, () => ({ ...this.status }))
  presentBroadcastPicker = (options?: { keepCaptureUntilStarted: boolean }) =>
    this.answer('presentBroadcastPicker', options, () => undefined)
  cancelBroadcastStart = () =>
    this.answer('cancelBroadcastStart', undefined, () => ({ handedOff: this.handedOff }))

  configureRealtimeSession(options: RealtimeSession) {
    return this.answer('configureRealtimeSession', options, () => {
      this.session = options
      this.say({ action: 'ios_app_audio_session_configured' })
      this.service(options.initialAction, options.payload)
    })
  }

  clearRealtimeSession() {
    return this.answer('clearRealtimeSession', undefined, () => {
      this.session = null
    })
  }

  sendControl(control: { action: string; payload?: object }) {
    return this.answer('sendControl', control, () => {
      if (control.action === 'finish_broadcast') this.endBroadcast()
      else this.service(control.action, control.payload)
    })
  }
}
