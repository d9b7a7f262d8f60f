import type { MessageKey } from '@/locales'
import type { CallLinkRuntime } from '../../runtime/runtime'

/** Tells the guest: as a success when flagged, else as a warning. */
export type Notify = (key: MessageKey, isSuccess?: boolean) => void

/** As much of a call as the choice of a voice needs. */
export type VoiceRuntime = Pick<
  CallLinkRuntime,
  'send' | 'started' | 'connectionState' | 'accountCloneState' | 'guestCloneState' | 'guestVoiceResult'
>
