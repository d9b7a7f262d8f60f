/*
 * Hands `deferSetup` a function that imports the wiring when called.
 */
import { deferSetup } from '@/core/deferredSetup'

export function installAssistant(): void {
  deferSetup('the AI assistant', async () => (await import('./connect')).connectAssistant())
}
