/*
 * Hands connectSpeech to the deferred setup instead of calling it here.
 */
import { deferSetup } from '@/core/deferredSetup'
import { connectSpeech } from './load'

export function installSpeech(): void {
  deferSetup('speech', connectSpeech)
}
