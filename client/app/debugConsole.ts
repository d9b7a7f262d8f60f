/** A console drawn on the page, for devices that have none. Only a build that asks for it contains it. */
declare global {
  interface ImportMetaEnv {
    readonly VITE_DEBUG_CONSOLE?: string
  }
}

/** Null where the build has no debug console. */
export function initVConsole(): Promise<unknown> | null {
  if (import.meta.env.VITE_DEBUG_CONSOLE !== 'true') return null
  return import('vconsole')
    .then(({ default: VConsole }) => new VConsole())
    .catch((error: unknown) => console.warn('[main] The debug console did not start:', error))
}
