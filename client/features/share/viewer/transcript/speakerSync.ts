/** Asks the service, a batch at a time, whom the viewer's sentences belong to by now. */
import { SPEAKER_SYNC_MAX_REFS } from '@shared/service/shareSocket'
import type { SentenceRef } from '@/realtime/speakers'

const ANSWER_WITHIN_MS = 5000
const NEXT_BATCH_AFTER_MS = 120
const FIRST_RETRY_AFTER_MS = 500
const MAX_RETRIES = 3

interface SpeakerSyncBatch {
  readonly sentenceRefs: SentenceRef[]
  readonly retryCount: number
}

/** Answers whether the request has left. */
export type SendSpeakerSync = (request: { requestId: string; sentenceRefs: SentenceRef[] }) => boolean

export const nextSpeakerSyncRetry = (batch: SpeakerSyncBatch): SpeakerSyncBatch | null =>
  batch.retryCount < MAX_RETRIES ? { ...batch, retryCount: batch.retryCount + 1 } : null

export function createSpeakerSync(send: SendSpeakerSync) {
  let queue: SpeakerSyncBatch[] = []
  let awaitedId = ''
  let requests = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function sendNextAfter(delayMs: number): void {
    clearTimeout(timer)
    awaitedId = ''
    timer = setTimeout(sendNextSpeakerSyncBatch, delayMs)
  }

  function giveUpOn(batch: SpeakerSyncBatch): void {
    const retry = nextSpeakerSyncRetry(batch)
    if (retry) queue.unshift(retry)
    sendNextAfter(retry ? FIRST_RETRY_AFTER_MS * 2 ** batch.retryCount : NEXT_BATCH_AFTER_MS)
  }

  function sendNextSpeakerSyncBatch(): void {
    const [batch] = queue
    const requestId = `viewer-spk-${Date.now()}-${++requests}`
    if (!batch || !send({ requestId, sentenceRefs: batch.sentenceRefs })) return
    queue.shift()
    awaitedId = requestId
    timer = setTimeout(() => giveUpOn(batch), ANSWER_WITHIN_MS)
  }

  function stop(): void {
    clearTimeout(timer)
    awaitedId = ''
    queue = []
  }

  return {
    stop,
    /** Asks in the order given, in place of whatever was still to be asked. */
    start(refs: readonly SentenceRef[]): void {
      stop()
      for (let at = 0; at < refs.length; at += SPEAKER_SYNC_MAX_REFS) {
        queue.push({ sentenceRefs: refs.slice(at, at + SPEAKER_SYNC_MAX_REFS), retryCount: 0 })
      }
      sendNextSpeakerSyncBatch()
    },
    /** False for the answer to a request that was given up. */
    accept(requestId: string | undefined): boolean {
      if (!awaitedId || requestId !== awaitedId) return false
      sendNextAfter(NEXT_BATCH_AFTER_MS)
      return true
    },
  }
}
