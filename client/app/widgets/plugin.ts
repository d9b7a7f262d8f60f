/** What the iOS shell takes for its widgets and its Live Activity. Older shells lack single operations. */
import { PHONE_PLUGIN, type PhoneListenerHandle, phonePlugin } from '@/core/platform'

/** On the window, once the widgets speak the interface's language. */
export const WIDGET_LANGUAGE_SYNCED_EVENT = 'rovuze:widget-language-synced'

export interface WidgetSnapshot {
  usedSeconds?: number
  remainingSeconds?: number
  totalSeconds?: number
  sourceLanguage?: string
  targetLanguage?: string
  translationDirection?: 'oneWay' | 'twoWay'
  translationMode: string
  records: { id: string; title: string; endedAt?: number }[]
}

export interface TranslationActivityState {
  taskID: string
  phase: 'translating' | 'pausing' | 'paused' | 'resuming'
  elapsedSeconds: number
  /** When `elapsedSeconds` was read, in ms since the epoch; the shell counts on from there. */
  anchorDate: number
  sessionID: string
  controlsAvailable: boolean
}

/** A press on one of the Live Activity's buttons. */
export interface TranslationActivityControl {
  requestID: string
  sessionID: string
  taskID: string
  action: 'pause' | 'resume'
  expiresAt: number
}

/** Null ends the activity; with `clear` the shell also forgets it. */
export interface ActivityUpdate {
  activity: TranslationActivityState | null
  clear?: true
}

export interface WidgetPlugin {
  syncWidgetLanguage(options: { language: string }): Promise<unknown>
  syncWidgetSnapshot?(options: { snapshot: WidgetSnapshot | null }): Promise<unknown>
  syncTranslationActivity?(update: ActivityUpdate): Promise<unknown>
  completeTranslationActivityControl?(answer: { requestID?: string; accepted: boolean }): Promise<unknown>
  addListener(
    event: 'translationActivityControl',
    listener: (request?: TranslationActivityControl | null) => void,
  ): Promise<PhoneListenerHandle>
}

export const widgetPlugin = (): WidgetPlugin | null => phonePlugin<WidgetPlugin>(PHONE_PLUGIN.rovaraDir)

/** The widgets keep what they last received, and the next change sends again. */
export const noteFailure = (error: unknown): void => console.debug('[Widgets] Not updated:', error)
