/** Floating subtitle window: what crosses the desktop bridge. */

export type PipTextDisplayMode = 'original-only' | 'translation-only' | 'mixed'

export type PipTaskStatus = 'idle' | 'starting' | 'running' | 'pausing' | 'paused' | 'resuming' | 'stopping'

export interface PipEntry {
  timestampText: string
  sourceText: string
  targetText: string
  speakerId: string
  speakerName: string
  speakerColor: string
}

export interface MacPipState {
  mode: 'host' | 'viewer'
  translationActive: boolean
  taskStatus: PipTaskStatus
  textDisplayMode: PipTextDisplayMode
  fontSize: number
  widgetOpacity: number
  entries: PipEntry[]
}

export interface PipBounds {
  x: number
  y: number
  width: number
  height: number
}

export type PipControlAction = 'toggle-play-pause'
