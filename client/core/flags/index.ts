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
export { experimentEvents, type ExperimentEvent } from './experimentRecord'
export { type WindowsVirtualMicPort, windowsVirtualMicPort } from './ports'
