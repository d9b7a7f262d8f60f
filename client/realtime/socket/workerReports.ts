/*
 * Sorts the worker's events by type and sends each to the screen's health state, the realtime
 * observation or a diagnostic report. Health and evidence count only when they carry the
 * transport's present connection id; the other kinds pass without that check. Event types without
 * a case are ignored.
 */
import { realtimeObservation } from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import { uplinkHealth } from '../uplink'
import { coreTransWorkerTransport } from '../worker'
import type { WorkerEvent } from '../worker'
import { reportWebsocketDiagnostic } from './diagnostics/reports'
import { reportUplinkEvidence } from './diagnostics/uplinkEvidence'

interface Connection {
  clientConnectionId: string | null
  properties: () => DiagnosticFields
}

/** How long a report took from the worker to this thread; null when its time makes no sense. */
function deliveryDelay(reportedAt: unknown, receivedAt: number): number | null {
  const isTime = typeof reportedAt === 'number' && Number.isFinite(reportedAt)
  // Reported at 1000 and received at 1040 gives 40. A report time of 1050 would lie in the future
  // and gives null, as do zero and non-numbers.
  return isTime && reportedAt > 0 && reportedAt <= receivedAt ? receivedAt - reportedAt : null
}

/** Passes on what the worker says about its sound: to the warning on screen and to monitoring. */
export function reportWorkerEvent(news: WorkerEvent, connection: Connection): void {
  // An event without a connectionId is never current.
  const isCurrent = 'connectionId' in news && news.connectionId === coreTransWorkerTransport.getConnectionId()
  switch (news.type) {
    case 'realtime-progress':
      realtimeObservation.externalProgress(news.snapshot)
      return
    case 'uplink-health':
      if (isCurrent) uplinkHealth.value = news.state
      return
    case 'uplink-evidence': {
      if (!isCurrent) return
      const { task, evidence } = news
      reportUplinkEvidence(evidence, {
        task,
        connection: connection.clientConnectionId ?? '',
        owner: 'worker',
      })
      return
    }
    case 'soniox-audio-observation': {
      // Read once, so that the time and the delay in the report agree.
      const receivedAt = Date.now()
      // Later spreads win: the worker's properties replace the connection's on equal names, and
      // the fields measured here replace both.
      reportWebsocketDiagnostic('soniox_audio_observation', {
        ...connection.properties(),
        ...news.properties,
        renderer_observation_received_at_ms: receivedAt,
        renderer_delivery_delay_ms: deliveryDelay(news.properties.observation_reported_at_ms, receivedAt),
        renderer_visibility_at_receive: document.visibilityState,
      })
      return
    }
    case 'audio-uplink-drop':
      reportWebsocketDiagnostic('audio_uplink_drop', {
        audio_pipeline: 'stable_v1',
        dropped_from_seq: news.data.droppedFromSeq,
        dropped_to_seq: news.data.droppedToSeq,
        dropped_frames: news.data.droppedFrames,
        dropped_audio_ms: news.data.droppedAudioMs,
        remaining_queue_ms: news.data.remainingQueueMs,
        ...connection.properties(),
      })
  }
}
