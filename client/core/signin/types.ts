/** What sign-in with Google or Apple needs, and what it yields for the service. */

export interface SocialLoginConfig {
  google: {
    webClientId: string
    iOSClientId?: string
    serverClientId?: string
    redirectUrl?: string
  }
  apple?: {
    clientId: string
    redirectUrl?: string
    broadcastChannel?: string
    scopes?: string[]
  }
}

export interface GoogleLoginResult {
  idToken: string
  accessToken?: string
  serverAuthCode?: string
  name?: string
  email?: string
  imageUrl?: string
}

export interface AppleLoginResult {
  identityToken: string
  authorizationCode?: string
  user?: unknown
}

export type SocialProvider = 'google' | 'apple'

/** The configuration as the sign-in plugin takes it: only what is set. */
export type PluginConfig = Partial<Record<SocialProvider, Record<string, unknown>>>

/** The phone shell's sign-in plugin; the plain browser has the same for Google. */
export interface SocialLoginPlugin {
  initialize(config: PluginConfig): Promise<unknown>
  login(request: {
    provider: SocialProvider
    options: Record<string, never>
  }): Promise<{ result?: Record<string, unknown> | null }>
  logout(request: { provider: SocialProvider }): Promise<unknown>
}
