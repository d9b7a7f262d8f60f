import type { AxiosRequestConfig, InternalAxiosRequestConfig } from 'axios'
import type { GenericSchema, SafeParseResult } from 'valibot'
import type { AuthCredentials } from '../credentials/record'
import type { CallProgress } from './callProgress'

/** The JSON body of every answer of the service. */
export interface ApiEnvelope<T = unknown> {
  success: boolean
  /** Tells failures apart. */
  code: number
  /** For the user to read; may be empty. */
  msg: string
  data: T
}

export interface LoadingSettings {
  lock?: boolean
  text?: string
  background?: string
}

/** What a call may ask for beside the usual options of an HTTP request. */
export interface CallOptions {
  /** Show a failure as an error toast; on by default. */
  showError?: boolean
  /** Cover the window while the call runs; off by default. */
  showLoading?: boolean
  loadingInstance?: LoadingSettings
  /** `independent`: the call brings its own authorisation and never touches the stored one. */
  authMode?: 'independent'
  /** The credential to call with; by default the stored one when the call is prepared. */
  credentialSnapshot?: AuthCredentials
  /** The workspace to act in: an organisation account id, null for the personal one, absent for the current. */
  accountContextSnapshot?: string | number | null
  /** Id of the commit section that the caller runs inside. */
  authCommitContext?: string
  omitDeviceIdentity?: boolean
  /** A side request: no toast, no refreshed token, no effect on the sign-in or the workspace. */
  auxiliaryRequest?: boolean
  /** A side request that takes a refreshed token all the same: during a meeting of hours, nothing else may ask. */
  renewsSignIn?: boolean
  onboardingLight?: boolean
  /** Set on the one repetition of a call whose token had been replaced. */
  authRetried?: boolean
}

export interface RequestOptions<Answer = unknown> extends AxiosRequestConfig<unknown>, CallOptions {
  /** Checks and types the answer's data; data that fails it fails the call. */
  schema?: GenericSchema<unknown, Answer>
}

/** A call on its way, as the hooks of the client see it. */
export interface PreparedCall extends InternalAxiosRequestConfig<unknown>, CallOptions {
  progress?: CallProgress
  /** When the call was prepared, on the page's own clock. */
  askedAt?: number
  /** The schema as a function: axios would copy an object, deeply, for every call. */
  parseAnswer?: (data: unknown) => SafeParseResult<GenericSchema>
}
