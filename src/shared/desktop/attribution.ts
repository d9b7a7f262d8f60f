/** Install attribution and sign-in with Apple: what crosses the desktop bridge. */

export interface AppsFlyerInitOptions {
  devKey: string
  appId: string
  region: string
}

export interface AppsFlyerEvent {
  eventName: string
  eventValues: Record<string, unknown>
}

export interface AppsFlyerResult {
  success: boolean
  error?: string
}

export interface AppleSignInRecord {
  identityToken: string
  [field: string]: unknown
}

export type AppleSignInResult =
  | { success: true; data: AppleSignInRecord }
  | { success: false; error: string; cancelled: boolean; domain?: unknown; code?: unknown }
