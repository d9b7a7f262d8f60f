export { steadyTimers } from './steadyTimers'
