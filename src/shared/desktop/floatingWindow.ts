/** Floating subtitle window: what crosses the desktop bridge. */

export type PipTextDisplayMode = 'original-only' | 'translation-only' | 'mixed'

export type PipTaskStatus = 'idle' | 'starting' | 'running' | 'pausing' | 'paused' | 'resuming' | 'stopping'

/** The place of the first character, and the one after the last. */
export type TextRange = readonly [start: number, end: number]

/** One paragraph; fields without a value are empty. */
export interface PipEntry {
  timestampText: string
  sourceText: string
  /** With several target languages a line for each. */
  targetText: string
  speakerId: string
  speakerName: string
  speakerColor: string
  /** What may still change in each text, in its order. Older shells leave it out. */
  sourceInterim?: readonly TextRange[]
  targetInterim?: readonly TextRange[]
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

export const PIP_MIN_SIZE = { width: 360, height: 140 } as const

/** What the window shows before it has been told anything. */
export const DEFAULT_PIP_STATE: MacPipState = {
  mode: 'host',
  translationActive: false,
  taskStatus: 'idle',
  textDisplayMode: 'mixed',
  fontSize: 16,
  widgetOpacity: 80,
  entries: [],
}

/** Percent. Below it, white text would be lost on a bright desktop. */
export const clampPipOpacity = (percent: number): number => Math.min(100, Math.max(40, Math.round(percent)))
