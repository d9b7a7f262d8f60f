import { connectPort } from '@/core/port'
import { speechPort } from '@/realtime/task'
import { createTtsSound } from './createTtsSound'

/** Gives the live task its players. */
export function connectPlayers(): typeof createTtsSound {
  connectPort(speechPort, { createTtsSound })
  return createTtsSound
}
