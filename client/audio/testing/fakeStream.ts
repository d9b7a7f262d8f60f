/** Streams for tests outside a browser: tracks that a test can mute, end and count. */
export class FakeTrack extends EventTarget {
  readyState: MediaStreamTrackState = 'live'
  muted = false
  enabled = true

  constructor(
    readonly label = 'Microphone',
    readonly kind: 'audio' | 'video' = 'audio',
    readonly deviceId = 'mic',
  ) {
    super()
  }

  /**
   * Fires no event, as in a browser: 'ended' is for endings the page didn't cause, which `happen`
   * plays.
   */
  stop(): void {
    this.readyState = 'ended'
  }

  getSettings(): MediaTrackSettings {
    return { deviceId: this.deviceId }
  }

  /** What the platform does, not the page. */
  happen(event: 'mute' | 'unmute' | 'ended'): void {
    // The fields change before the event goes out, so a listener that reads `readyState` or
    // `muted` sees the new value.
    if (event === 'ended') this.readyState = 'ended'
    else this.muted = event === 'mute'
    this.dispatchEvent(new Event(event))
  }
}

export class FakeStream {
  readonly id = 'stream'
  readonly tracks: FakeTrack[]

  constructor(tracks: FakeTrack[] = [new FakeTrack()]) {
    // Copies the list but not the tracks: two streams built from the same track end together.
    this.tracks = [...tracks]
  }

  get active(): boolean {
    return this.tracks.some(({ readyState }) => readyState === 'live')
  }
  getTracks = (): FakeTrack[] => this.tracks
  getAudioTracks = (): FakeTrack[] => this.tracks.filter(({ kind }) => kind === 'audio')
  getVideoTracks = (): FakeTrack[] => this.tracks.filter(({ kind }) => kind === 'video')
  /**
   * New tracks, live and unmuted whatever the originals are, so stopping one side leaves the other
   * running.
   */
  clone = (): MediaStream => fakeStream(this.tracks.map(({ label, kind }) => new FakeTrack(label, kind)))
}

export const fakeStream = (tracks?: FakeTrack[]): MediaStream =>
  new FakeStream(tracks) as unknown as MediaStream
