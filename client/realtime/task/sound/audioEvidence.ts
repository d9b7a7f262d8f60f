/**
 * Who measures the sound of the task: this page, or the worker when it owns the socket. Exactly one
 * of the two does, and both are told when it is over.
 */
import type { Ref } from 'vue'
import type { WebsocketClient } from '../../line'
import type { AudioDiagnosticsReporter } from '../../observation/audioDiagnostics'
import type { AudioObservation } from '../../observation/audioObservation'
import type { TaskId } from '../types'
import { isEligibleForStableUplink, type PipelineName } from './pipelineChoice'

/**
 * Starts and ends two kinds of measurement, observation and diagnostics, after each confirmed
 * start or resume. For both, the transport in use at that moment decides the side: the page's own
 * measurement is ended before the worker's begins. Observation needs the stable pipeline and an
 * eligible model, while diagnostics need only the model.
 */
export type EvidenceSocket = Pick<
  WebsocketClient,
  | 'beginWorkerAudioDiagnostics'
  | 'beginWorkerAudioObservation'
  | 'endWorkerAudioDiagnostics'
  | 'endWorkerAudioObservation'
  | 'isWorkerTransportEnabled'
>

export interface AudioEvidenceOptions {
  socket: EvidenceSocket
  observation: AudioObservation
  diagnostics: AudioDiagnosticsReporter
  currentTaskId: Readonly<Ref<TaskId | null>>
  capturePipeline: Readonly<Ref<PipelineName>>
  activeModel(): string
  languagePairs(): readonly string[]
  captureMode(): string
  /** Phones keep no evidence of single frames. */
  keepsUplinkEvidence: boolean
  beginQueueEvidence(taskId: TaskId): void
  report(name: string, properties: Record<string, unknown>): void
}

export interface AudioEvidence {
  /** After the service has confirmed a start or a resume. */
  begin(activation: 'start' | 'resume', supportedVersion: number | undefined): void
  end(reason: string): void
  endPageObservation(reason: string): void
  endPageDiagnostics(): void
}

export function createAudioEvidence(options: AudioEvidenceOptions): AudioEvidence {
  const { socket, observation, diagnostics, capturePipeline } = options

  function beginObservation(): void {
    const taskId = options.currentTaskId.value
    const model = options.activeModel()
    // Ends instead of just returning, because a measurement from before may still run, for
    // instance when a resume comes back on another model.
    if (taskId === null || capturePipeline.value !== 'stable_v1' || !isEligibleForStableUplink(model)) {
      observation.end('pipeline_not_observed')
      return
    }
    // Stands before the check for a running observation, so a resume renews the queue evidence
    // even when the observation itself simply continues.
    if (options.keepsUplinkEvidence) options.beginQueueEvidence(taskId)
    if (observation.isEnabled()) return
    const context = {
      taskId,
      pipeline: capturePipeline.value,
      model,
      languagePairs: options.languagePairs().join('|'),
    }
    if (socket.isWorkerTransportEnabled()) {
      observation.end('worker_owned')
      socket.beginWorkerAudioObservation({ ...context, uplinkEvidence: options.keepsUplinkEvidence })
    } else {
      observation.begin(context)
    }
  }

  function beginDiagnostics(supportedVersion: number | undefined): void {
    // An eligible model on the legacy pipeline is diagnosed too, which is why the session carries
    // the pipeline's name.
    if (!isEligibleForStableUplink(options.activeModel())) return diagnostics.end()
    const session = { supportedVersion, pipeline: capturePipeline.value, captureMode: options.captureMode() }
    if (socket.isWorkerTransportEnabled()) {
      diagnostics.end()
      socket.beginWorkerAudioDiagnostics(session)
    } else {
      diagnostics.begin(session)
    }
  }

  function begin(activation: 'start' | 'resume', supportedVersion: number | undefined): void {
    const model = options.activeModel()
    // Reported on resumes as well as starts, with the pipeline in use, so eligible tasks that run
    // on legacy show up too.
    if (isEligibleForStableUplink(model)) {
      options.report('soniox_audio_pipeline_selected', {
        activation,
        audio_pipeline: capturePipeline.value,
        capture_mode: options.captureMode(),
        model_code: model,
      })
    }
    beginObservation()
    beginDiagnostics(supportedVersion)
  }

  return {
    begin,
    // The worker is told without asking whether it owns the socket now, so a change of transport
    // since the start leaves no worker measurement running. The page's diagnostics are ended
    // separately, through endPageDiagnostics.
    end(reason) {
      observation.end(reason)
      socket.endWorkerAudioObservation(reason)
      socket.endWorkerAudioDiagnostics()
    },
    endPageObservation: (reason) => observation.end(reason),
    endPageDiagnostics: () => diagnostics.end(),
  }
}
