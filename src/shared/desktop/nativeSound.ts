/** Sound captured by the shell's helpers: what crosses the desktop bridge. */

export interface NativePcmChunk {
  sampleRate: number
  channels: number
  frames: number
  sequence: number
  /** Signed 16-bit little-endian samples. */
  pcmBase64: string
  /** Id of the capture, where the shell gives one. */
  capture?: string | number
}

export interface NativeCaptureStoppedEvent {
  reason: 'stopped' | 'exit' | 'error'
  message?: string
  code?: number | null
  signal?: string | null
}

export interface MacVoiceMicStartResult {
  started: true
  sampleRate: number
  channels: number
  voiceProcessingEnabled: boolean
}

export interface WindowsLoopbackStartResult {
  started: true
  sampleRate: number
  channels: number
  targetProcessId: number
  mode: string
}

export interface MacSystemAudioStartResult {
  /** Name of the input device that carries the system's sound. */
  deviceName: string
}
