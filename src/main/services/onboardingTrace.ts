/** The trace of the onboarding trial is switched off: it can't be begun, and keeps nothing. */
import { SHELL_CALL } from '@shared/shellCalls'
import type { Shell } from '../shell'

export function serveOnboardingTrace({ channels }: Shell): void {
  channels.answer(SHELL_CALL.ONBOARDING_TRACE_BEGIN, () => {
    throw new Error('Diagnostic unavailable')
  })
  channels.hear(SHELL_CALL.ONBOARDING_TRACE_EVENT, () => undefined)
  channels.answer(SHELL_CALL.ONBOARDING_TRACE_FINISH, () => undefined)
}
