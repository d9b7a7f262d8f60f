/**
 * Which pipeline carries the sound of a task: `stable_v1` captures on the audio thread and paces the uplink,
 * `legacy` sends each frame as it comes. Decided once a task, before capture starts.
 */
import { ref, type Ref } from 'vue'
import { answerOr } from '@shared/util/time'

export type PipelineName = 'legacy' | 'stable_v1'

/** The flags at hand serve too. */
const FLAGS_WITHIN_MS = 2000

const STABLE_MODELS: ReadonlySet<string> = new Set(['1.1', '1.1C'])

export function isEligibleForStableUplink(publicModelCode: string): boolean {
  return STABLE_MODELS.has(publicModelCode)
}

export interface PipelineChoiceOptions {
  /** The normalised code of the model that the task runs on. */
  activeModel(): string
  /** Refused while sound is being recorded. */
  setCaptureMode(mode: PipelineName): boolean
  refreshFeatureFlags(): Promise<unknown>
}

export interface PipelineChoice {
  readonly capturePipeline: Readonly<Ref<PipelineName>>
  /** A resume keeps what the start of the same task decided. */
  freezeCapturePipelineForTask(publicModelCode: string): Promise<PipelineName>
  /** The service fell back to a model that can't use the stable pipeline. */
  demoteWhenIneligible(): void
  isStableUplinkActive(): boolean
  reset(): void
}

export function createPipelineChoice(options: PipelineChoiceOptions): PipelineChoice {
  const capturePipeline = ref<PipelineName>('legacy')
  let isFrozen = false

  async function freezeCapturePipelineForTask(publicModelCode: string): Promise<PipelineName> {
    if (isFrozen) return capturePipeline.value
    const isEligible = isEligibleForStableUplink(publicModelCode)
    if (isEligible) await answerOr(FLAGS_WITHIN_MS, options.refreshFeatureFlags(), undefined)
    if (isFrozen) return capturePipeline.value
    const pipeline = isEligible ? 'stable_v1' : 'legacy'
    if (!options.setCaptureMode(pipeline))
      throw new Error(`capture already runs, can't switch to ${pipeline}`)
    capturePipeline.value = pipeline
    isFrozen = true
    return pipeline
  }

  function demoteWhenIneligible(): void {
    if (capturePipeline.value === 'legacy' || isEligibleForStableUplink(options.activeModel())) return
    capturePipeline.value = 'legacy'
    options.setCaptureMode('legacy')
  }

  return {
    capturePipeline,
    freezeCapturePipelineForTask,
    demoteWhenIneligible,
    isStableUplinkActive: () =>
      capturePipeline.value === 'stable_v1' && isEligibleForStableUplink(options.activeModel()),
    reset: () => {
      capturePipeline.value = 'legacy'
      isFrozen = false
    },
  }
}
