/** What the service has learned about the user from earlier tasks. It belongs to the person, not to a workspace. */
import { request, type RequestOptions } from '@/core/http'

export interface PersonalizationView {
  /** New tasks are learned from. */
  readonly enabled?: boolean
  /** What was learned helps to translate. */
  readonly includeInContext?: boolean
  readonly capabilities?: { readonly pauseKeepsHistory?: boolean }
  /** Grows with everything learned. */
  readonly learningEventVersion?: number
  /** How long the notice about something new stays. */
  readonly displaySeconds?: number
  /** What was learned comes in one of three shapes: Markdown, sections with an overview, or lines. */
  readonly summaryMarkdown?: string
  readonly sections?: readonly PersonalizationSection[]
  readonly overview?: { readonly items?: readonly string[] }
  readonly text?: string
}

export interface PersonalizationSection {
  readonly key?: string
  readonly items?: readonly { readonly id: string; readonly content?: string }[]
}

const PERSONALIZATION = '/user/personalization'

/** It stays in the background: no failure of it is shown or touches the sign-in. */
const QUIETLY: RequestOptions = {
  auxiliaryRequest: true,
  accountContextSnapshot: null,
  showError: false,
  showLoading: false,
  timeout: 10_000,
}

export const personalizationApi = {
  get: () => request.get<PersonalizationView>(PERSONALIZATION, QUIETLY),
  patch: (changes: Pick<PersonalizationView, 'enabled' | 'includeInContext'>) =>
    request.patch<PersonalizationView>(PERSONALIZATION, changes, QUIETLY),
  disableAndDelete: () =>
    request.post<PersonalizationView>(`${PERSONALIZATION}/disable-and-clear`, {}, QUIETLY),
  clear: () => request.post<PersonalizationView>(`${PERSONALIZATION}/clear`, {}, QUIETLY),
}
