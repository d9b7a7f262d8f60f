export { coreTransWorkerTransport } from './transport'
