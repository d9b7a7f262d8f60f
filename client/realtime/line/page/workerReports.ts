/*
 * Sorts the worker's events that are not about its socket and sends each to the warning state, the
 * monitoring reports or the sound-loss listener. Health and evidence count only for the
 * transport's current connection, since a message from an earlier one may still arrive.
 */
import { realtimeObservation } from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import { uplinkHealth } from './uplinkHealth'
import { coreTransWorkerTransport } from './workerTransport'
import type { WorkerEvent } from '../worker/workerMessages'
import { reportWebsocketDiagnostic } from '../diagnostics/websocketReports'
import { reportUplinkDrop, reportUplinkEvidence } from '../diagnostics/uplinkReports'

interface Connection {
  clientConnectionId: string | null
  properties: () => DiagnosticFields
  onSoundLost: ((audioMs: number) => void) | null
}

/** How long a report took from the worker to this thread; null when its time makes no sense. */
function deliveryDelay(reportedAt: unknown, receivedAt: number): number | null {
  // Reported at 1000 and received at 1040 gives 40. Reported at 1050 it would lie in the future
  // and give null, as do zero, NaN and text.
  const isTime = typeof reportedAt === 'number' && Number.isFinite(reportedAt)
  return isTime && reportedAt > 0 && reportedAt <= receivedAt ? receivedAt - reportedAt : null
}

/** Passes on what the worker says about its sound: to the warning on screen and to monitoring. */
export function reportWorkerEvent(event: WorkerEvent, connection: Connection): void {
  // False as well for events that carry no connectionId, so only the cases that need a connection
  // may ask it.
  const isCurrent =
    'connectionId' in event && event.connectionId === coreTransWorkerTransport.getConnectionId()
  switch (event.type) {
    case 'realtime-progress':
      realtimeObservation.externalProgress(event.snapshot)
      return
    case 'uplink-health':
      if (isCurrent) uplinkHealth.value = event.state
      return
    case 'uplink-evidence': {
      if (!isCurrent) return
      const { task, evidence } = event
      reportUplinkEvidence(evidence, {
        task,
        connection: connection.clientConnectionId ?? '',
        owner: 'worker',
      })
      return
    }
    case 'soniox-audio-observation': {
      // Read once, so that the time received and the delay in the report agree.
      const receivedAt = Date.now()
      reportWebsocketDiagnostic('soniox_audio_observation', {
        ...connection.properties(),
        ...event.properties,
        renderer_observation_received_at_ms: receivedAt,
        renderer_delivery_delay_ms: deliveryDelay(event.properties.observation_reported_at_ms, receivedAt),
        renderer_visibility_at_receive: document.visibilityState,
      })
      return
    }
    // Goes to the listener alone, while an uplink drop below is also reported to monitoring.
    case 'audio-discarded':
      connection.onSoundLost?.(event.audioMs)
      return
    case 'audio-uplink-drop':
      connection.onSoundLost?.(event.data.droppedAudioMs)
      reportUplinkDrop(event.data, connection.properties())
  }
}
