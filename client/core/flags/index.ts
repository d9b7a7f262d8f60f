/** What the service switches per account or per installation. */
export { type ClientFeatureFlags, clientFeatureFlagsApi, useClientFeatureFlagsStore } from './clientFlags'
export {
  acceptExperiment,
  bindExperiment,
  experimentCredential,
  experimentProperties,
  flushExperiment,
  recordExperiment,
  setExperimentReplay,
} from './experiment'
export { EXPERIMENT_EVENTS, type ExperimentEvent } from './experimentRecord'
export { type WindowsVirtualMicPort, windowsVirtualMicPort } from './ports'
