import { steadyTimers } from '@/core/timers'
import type { PageMessage, WorkerEvent } from '../worker/workerMessages'

const DRAIN_TIMEOUT_MS = 2000

export interface RecordingCopyHandlers {
  onFrame: (samples: Int16Array) => void
  /** The worker has stopped the copy by itself. */
  onError: (error: Error) => void
}

interface Line {
  post: (message: PageMessage) => void
  subscribe: (listener: (event: WorkerEvent) => void) => () => void
}

/**
 * One copy of the microphone's frames from the worker to the page. The worker allows only so many
 * frames without an answer, so each is acknowledged as soon as it has been taken.
 */
export function copyRecording(line: Line, id: number, { onFrame, onError }: RecordingCopyHandlers) {
  let isStarted = false
  let onEnded: () => void = () => undefined

  const unsubscribe = line.subscribe((event) => {
    if (!('id' in event) || event.id !== id) return
    if (event.type === 'recording-frame') {
      try {
        onFrame(new Int16Array(event.pcm))
      } finally {
        line.post({ type: 'recording-ack', id })
      }
    } else if (event.type === 'recording-overflow') {
      onError(new Error('Recording worker queue full'))
    } else if (event.type === 'recording-ended') {
      onEnded()
    }
  })

  function start(): void {
    isStarted = true
    line.post({ type: 'recording-start', id })
  }

  /** Resolves when the worker has sent its last frame. */
  async function stop(): Promise<void> {
    try {
      if (!isStarted) return
      await new Promise<void>((resolve, reject) => {
        const callOff = steadyTimers.after(DRAIN_TIMEOUT_MS, () => {
          reject(new Error('Recording worker drain timeout'))
        })
        onEnded = () => {
          callOff()
          resolve()
        }
        line.post({ type: 'recording-stop', id })
      })
    } finally {
      unsubscribe()
    }
  }

  return { start, stop }
}
