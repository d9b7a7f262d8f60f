import { definePort } from '@/core/port'

/** What the phone's own audio knows about a task that failed to start. */
export interface PhoneFailurePort {
  /** The user closed the system's broadcast picker. */
  isBroadcastCancelled: (error: unknown) => boolean
  describeAndroidStartFailure: (error: unknown) => { android_start_failure: string } | undefined
}

export const phoneFailurePort = definePort<PhoneFailurePort>({
  isBroadcastCancelled: () => false,
  describeAndroidStartFailure: () => undefined,
})
