import { definePort } from '@/core/port'

export interface ExperimentPort {
  /** Counts a milestone for the onboarding experiment, which itself reports through this folder. */
  recordExperiment(event: 'translation_started' | 'translation_ended' | 'translation_failed'): void
}

export const experimentPort = definePort<ExperimentPort>({ recordExperiment: () => undefined })
