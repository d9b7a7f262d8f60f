/*
 * Builds the helpers that the rest of the capture code shares, handing the one state object to
 * those that need it. It also owns the abort signal that marks one lifetime of the store, which
 * can be ended and started afresh while the helpers stay the same.
 */
import { createLatest } from '@shared/util/latest'
import { createMicrophoneAcquisitionCoordinator } from './devices/acquisitionCoordinator'
import { createDiagnosticSnapshot } from './devices/diagnosticSnapshot'
import { createMicrophoneChoice } from './devices/microphoneChoice'
import { createWebAudioResumeEvidence } from './evidence/recorder'
import { readAudioEvidenceState } from './evidence/stateWords'
import { phoneAudioPort } from './phone/port'
import { askSystemAudioAvailability } from './session/systemAudioAvailability'
import { createMicrophoneWishes } from './sources/microphoneWishes'
import { createSwitchQueue } from './sources/switchQueue'
import type { CaptureState } from './state'

export type Foundation = ReturnType<typeof createFoundation>

/** Who wants what, whose turn it is, and what is noted of it. Knows of no device. */
export function createFoundation(state: CaptureState) {
  // Asked once, at creation; later callers of whenSystemAudioIsKnown wait on this same promise.
  const systemAudioIsKnown = askSystemAudioAvailability(state)
  let life = new AbortController()
  // The evidence recorder gets a function instead of a value, so the state is read when the
  // recorder calls it and not at creation.
  return {
    buildAudioDiagnosticSnapshot: createDiagnosticSnapshot(state),
    evidence: createWebAudioResumeEvidence(() => readAudioEvidenceState(state)),
    startFailures: phoneAudioPort.createAndroidStartFailureRecorder(),
    queue: createSwitchQueue(),
    coordinator: createMicrophoneAcquisitionCoordinator(),
    sourceChanges: createLatest(),
    microphoneChoice: createMicrophoneChoice(state),
    microphoneWishes: createMicrophoneWishes(state),
    whenSystemAudioIsKnown: (): Promise<void> => systemAudioIsKnown,
    /** Aborts when the store gives up everything. */
    lifetime: (): AbortSignal => life.signal,
    beginNewLifetime(): void {
      // An aborted controller cannot be reused, hence the new one. Signals handed out earlier stay
      // aborted, so new work has to call lifetime() again.
      life.abort()
      life = new AbortController()
    },
  }
}
