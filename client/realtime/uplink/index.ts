export { captionLatencyProbe } from './captionLatency'
export { createUplinkHealth } from './health'
export { uplinkHealth } from './uplinkHealth'
