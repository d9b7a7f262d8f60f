/** Marks of what was already reported. A browser that denies its storage reports some things twice. */
import { readLocalText, writeLocalMark } from '../platform/localText'
import type { AnalyticsEventName } from './events'

export interface Marker {
  isSet(): boolean
  set(): void
}

export const localMarker = (key: string): Marker => ({
  isSet: () => readLocalText(key) === '1',
  set: () => void writeLocalMark(key, '1'),
})

export const userEventMarker = (event: AnalyticsEventName, userId: string | number): Marker =>
  localMarker(`analytics_event_user:${event}:${userId}`)

export const taskEventMarker = (event: AnalyticsEventName, taskId: string | number): Marker =>
  localMarker(`analytics_event_task:${event}:${taskId}`)

export const hasUserEventMarker = (event: AnalyticsEventName, userId: string | number): boolean =>
  userEventMarker(event, userId).isSet()
