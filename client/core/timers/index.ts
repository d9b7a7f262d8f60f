export { createSteadyTimers, steadyTimers } from './steadyTimers'
