import { createRequire } from 'node:module'

/** Loads a module of native code into this process. */
export const loadNativeModule = (path: string): unknown => createRequire(import.meta.url)(path)
