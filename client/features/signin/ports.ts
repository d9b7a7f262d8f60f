import { definePort } from '@/core/port'

export interface SignInPort {
  /** A call must not be cut off by a change of region; says so and answers true while one runs. */
  blockIfCallBusy(): boolean
}

export const signInPort = definePort<SignInPort>({ blockIfCallBusy: () => false })
