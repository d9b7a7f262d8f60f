/*
 * Follows the page's visibility and writes it to the state before acting on it. Hiding either
 * starts the monitor of the audio context, if a task runs, or closes the idle microphone. Showing
 * undoes both and then sees to a conflict and a stalled context. The work on the microphone is
 * left to the idle microphone, which remembers what to open.
 */
import { isBrowser, isIosApp } from '@/core/platform'
import { isStalled, type AudioGraph } from '../graph/audioGraph'
import { runningTaskPort } from '../ports'
import { applyIosInternalAudio } from '../sources/phoneSource'
import type { CaptureState } from '../state'
import type { IdleMicrophone } from './idleMicrophone'

export interface PageVisibilityNeeds {
  graph: Pick<
    AudioGraph,
    'attemptAudioContextRecovery' | 'startBackgroundContextMonitor' | 'stopBackgroundContextMonitor'
  >
  idle: Pick<
    IdleMicrophone,
    'releaseMicrophoneForBackground' | 'restoreMicrophoneForForeground' | 'restoreMicrophoneAfterConflict'
  >
}

/** Phones suspend what a hidden page holds: a task keeps its sound alive, an idle page lets go of it. */
export function createPageVisibility(state: CaptureState, { graph, idle }: PageVisibilityNeeds) {
  async function leave(): Promise<void> {
    console.info('[AudioStream] page hidden')
    if (isBrowser()) return
    // A retained reconnection keeps its microphone too, although no task is running.
    if (runningTaskPort.isTaskRunning()) graph.startBackgroundContextMonitor()
    else if (!state.androidReconnectRetained) await idle.releaseMicrophoneForBackground()
  }

  async function comeBack(): Promise<void> {
    console.info('[AudioStream] page visible')
    if (isIosApp() && state.systemEnabled) applyIosInternalAudio(state)
    await idle.restoreMicrophoneForForeground()
    graph.stopBackgroundContextMonitor()
    await idle.restoreMicrophoneAfterConflict()
    // Looked at last, as reopening the microphone may already have set the context going.
    if (isStalled(state.audioContext)) await graph.attemptAudioContextRecovery()
  }

  return function watchPageVisibility(): void {
    document.addEventListener('visibilitychange', () => {
      state.isAppInBackground = document.hidden
      // Nothing waits for the step before, so a quick hide and show can overlap; the idle
      // microphone's holds allow for that.
      const step = document.hidden ? leave() : comeBack()
      step.catch((error: unknown) => console.error('[AudioStream] page change was not followed:', error))
    })
  }
}
