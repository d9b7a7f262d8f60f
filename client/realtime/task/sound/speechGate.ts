import type { SpeechGate } from '../../uplink/gate'
import { isReplacing, type Recovery } from '../reconnect/recovery'
import type { TaskStatus } from '../types'

/** What becomes of what is said now. Capture, queues, worker, recording and notices all go by it. */
export function chooseSpeechGate(status: TaskStatus, recovery: Recovery): SpeechGate {
  if (status === 'running') return 'open'
  if (status === 'starting') return 'expecting'
  if (status !== 'paused' && status !== 'resuming') return 'shut'
  if (isReplacing(recovery)) return recovery.keepsSpeech ? 'holding' : 'expecting'
  return status === 'resuming' ? 'expecting' : 'shut'
}
