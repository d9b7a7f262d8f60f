/** What the service has learned about the user from earlier tasks. It belongs to the person, not to a workspace. */
import type { BodyOf } from '@shared/service/contract'
import * as calls from '@shared/service/personalization'
import { callService, type RequestOptions } from '@/core/http'

export type { PersonalizationSection, PersonalizationView } from '@shared/service/personalization'

/** It stays in the background: no failure of it is shown or touches the sign-in. */
const QUIETLY: RequestOptions = {
  auxiliaryRequest: true,
  accountContextSnapshot: null,
  showError: false,
  showLoading: false,
  timeout: 10_000,
}

export const personalizationApi = {
  get: () => callService(calls.getPersonalization, {}, QUIETLY),
  patch: (changes: BodyOf<typeof calls.changePersonalization>) =>
    callService(calls.changePersonalization, { body: changes }, QUIETLY),
  disableAndDelete: () => callService(calls.disableAndClearPersonalization, { body: {} }, QUIETLY),
  clear: () => callService(calls.clearPersonalization, { body: {} }, QUIETLY),
}
