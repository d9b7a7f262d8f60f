/** What the service switches per account or per installation. */
export { useClientFeatureFlagsStore } from './clientFlags'
export {
  acceptExperiment,
  bindExperiment,
  experimentCredential,
  experimentProperties,
  flushExperiment,
  recordExperiment,
  setExperimentReplay,
} from './experiment'
export { windowsVirtualMicPort } from './ports'
