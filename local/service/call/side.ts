import type { CallEventAction, CallEventInput } from '../../../src/shared/service/callSocket'
import type { Connection, Message } from '../live/connection'
import type { Recogniser } from '../live/recogniser'
import type { VoiceRequest } from '../speech/voices'

const ORDERLY = 1000

/** One of the two people in a call. */
export class CallSide {
  connection: Connection | null = null
  recogniser: Recogniser | null = null
  /** In which the other side hears this one; null for captions only. */
  voice: VoiceRequest | null = {}
  isCloned = false
  /** Sentences that an instant clone still has to hear; null while none is being made. */
  sentencesToClone: number | null = null
  /** Every frame that was heard, and every message, pings left out. */
  readonly frames: Buffer[] = []
  readonly messages: Message[] = []
  /** Clips that were spoken to this side. */
  clips = 0

  constructor(
    readonly name: 'host' | 'guest',
    readonly lang: string,
  ) {}

  tell<Action extends CallEventAction>(action: Action, data: CallEventInput<Action>): void {
    this.connection?.postUnchecked({ action, data })
  }

  /** Like `tell`, for results, which a test may have come late, twice or never. */
  report<Action extends CallEventAction>(action: Action, data: CallEventInput<Action>): void {
    this.connection?.report({ action, data })
  }

  /** Somebody else speaks here from now on. */
  forgetVoice(): void {
    Object.assign(this, { voice: {}, isCloned: false, sentencesToClone: null })
  }

  dismiss(state: 'ended' | 'declined', reason: string): void {
    this.tell('call_state', { state, reason })
    this.connection?.close(ORDERLY)
    this.connection = null
  }
}
