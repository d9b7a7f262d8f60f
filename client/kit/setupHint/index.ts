/** The hint that points at the control of a set-up step. */
export { default as SetupDestinationHint } from './SetupDestinationHint.vue'
