import {
  createEvidenceQueue,
  getArmsDiagnosticIdentity,
  quietly,
  splitText,
  trackArmsCustomEvent,
} from '@/core/diagnostics'
import type { DiagnosticFields } from '@/core/diagnostics'
import type { UplinkEvidence } from '../queue/evidence'
import type { UplinkDrop } from '../queue/queue'
import { reportWebsocketDiagnostic } from './websocketReports'

const PART_LENGTH = 1800
const MAX_LENGTH = 14400

export interface UplinkEvidenceFields {
  task: number | string | null
  connection: string
  owner: 'worker' | 'renderer'
}

function send(properties: DiagnosticFields): boolean {
  return trackArmsCustomEvent('audio_uplink_evidence', properties, {
    type: 'audio_diagnostic',
    group: 'audio_uplink',
  })
}

const waiting = createEvidenceQueue<DiagnosticFields>({
  identity: getArmsDiagnosticIdentity,
  isOnline: () => navigator.onLine,
  send,
})

/** Null for a record that monitoring would not store. */
function encode(evidence: UplinkEvidence, fields: UplinkEvidenceFields): DiagnosticFields | null {
  const text = JSON.stringify({
    ...evidence,
    ...fields,
    received: Date.now(),
    visibility: document.visibilityState,
    online: navigator.onLine,
  })
  if (text.length > MAX_LENGTH) return null
  const parts = splitText(text, PART_LENGTH)
  return {
    a_schema: 1,
    a_parts: parts.length,
    ...Object.fromEntries(parts.map((part, index) => [`a_${index}`, part])),
  }
}

function report(evidence: UplinkEvidence, fields: UplinkEvidenceFields): boolean {
  waiting.flush()
  const record = encode(evidence, fields)
  if (!record || !getArmsDiagnosticIdentity()) return false
  if (navigator.onLine && send(record)) return true
  // A stall often goes with a lost network, so its record waits for the network to return.
  if (evidence.kind !== 'health') waiting.add(record, true)
  return false
}

/** True when the record left at once. */
export function reportUplinkEvidence(evidence: UplinkEvidence, fields: UplinkEvidenceFields): boolean {
  return quietly(() => report(evidence, fields), false)
}

/** Sound was given up unsent because too much of it waited. Only the paced pipeline has a queue. */
export function reportUplinkDrop(drop: UplinkDrop, connection: DiagnosticFields): void {
  reportWebsocketDiagnostic('audio_uplink_drop', {
    audio_pipeline: 'stable_v1',
    dropped_from_seq: drop.droppedFromSeq,
    dropped_to_seq: drop.droppedToSeq,
    dropped_frames: drop.droppedFrames,
    dropped_audio_ms: Math.round(drop.droppedAudioMs),
    remaining_queue_ms: Math.round(drop.remainingQueueMs),
    ...connection,
  })
}
