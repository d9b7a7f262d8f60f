/** What the HTTP client asks of modules that themselves call the service through it. */
import { definePort } from '../port'
import type { LoadingOverlay } from './callProgress'
import type { LoadingSettings, RequestOptions } from './types'

interface ErrorToastOptions {
  onboardingLight: boolean
  /** The words say only that a call failed. They are left out where its caller has words of its own. */
  isGeneral?: boolean
  /** For a call that got no answer: when it was made. */
  unansweredSince?: number | undefined
}

export interface ToastPort {
  error(message: string, options: ErrorToastOptions): void
}

export const toastPort = definePort<ToastPort>({ error: () => undefined })

export interface ExpiredLoginPort {
  /** A task would end with the sign-in, and then says itself that the login expired. */
  isToldByTask(): boolean
}

export const expiredLoginPort = definePort<ExpiredLoginPort>({ isToldByTask: () => false })

export interface LoadingPort {
  open(settings: Required<LoadingSettings> & { onboardingLight: boolean }): LoadingOverlay
}

export const loadingPort = definePort<LoadingPort>({ open: () => ({ close: () => undefined }) })

export interface AccountContextPort {
  /** The organisation account of the current workspace; null in the personal one. */
  currentEnterpriseAccountId(): string | number | null
  handleEnterpriseAccountNotFound(message: string): void
  handleNoPermission(message: string): void
}

export const accountContextPort = definePort<AccountContextPort>({
  currentEnterpriseAccountId: () => null,
  handleEnterpriseAccountNotFound: () => undefined,
  handleNoPermission: () => undefined,
})

export interface OnboardingPort {
  isOnboardingLightActive(): boolean
  /** The credential of this installation's experiment, sent with sign-in calls. */
  experimentCredential(): Promise<string | null | undefined>
  recordExperiment(event: 'signup_started'): void
}

export const onboardingPort = definePort<OnboardingPort>({
  isOnboardingLightActive: () => false,
  experimentCredential: () => Promise.resolve(null),
  recordExperiment: () => undefined,
})

export interface RequestDiagnosticsPort {
  startRequestDiagnostic(request: RequestOptions): void
  finishRequestDiagnostic(
    request: RequestOptions | undefined,
    outcome: 'success' | 'failure',
    error?: unknown,
    httpStatus?: number,
  ): void
  copyRealtimeDiagnosticCause(from: unknown, to: unknown): void
  reportRequestNetworkError(error: unknown, request?: RequestOptions): void
}

export const requestDiagnosticsPort = definePort<RequestDiagnosticsPort>({
  startRequestDiagnostic: () => undefined,
  finishRequestDiagnostic: () => undefined,
  copyRealtimeDiagnosticCause: () => undefined,
  reportRequestNetworkError: () => undefined,
})
