import type { AuthCredentials } from '@/core/credentials'

export type VerifyCodeType = 'phone' | 'email'
export type LoginMethod = VerifyCodeType | 'wechat' | 'google' | 'apple'

/** What a gift that came with a sign-in looks like; the sign-in dialog words it. */
export interface LoginGift {
  giftStatus?: string
  grantedSeconds?: number
  validEndTime?: number | string | null
}

export interface InviteGiftResult extends LoginGift {
  failureReason?: string
}

export interface LoginResult {
  token?: string
  /** WeChat only: no token yet, a phone number or e-mail address must be bound first. */
  needBindPhone?: boolean
  newUser?: boolean
  firstLoginGift?: LoginGift
  inviteGift?: InviteGiftResult
}

/** A sign-in call answers the access token itself, or a record that may hold one. */
export type LoginAnswer = string | LoginResult

export interface UserInfo {
  id: number | string
  nickname?: string | null
  phone?: string | null
  email?: string | null
  avatar?: string | null
  role?: string | string[] | null
  createTime?: number | string | null
  /** Where the user heard of us; blank until the survey was answered. */
  source?: string | null
  /** The phone number or e-mail address, by the method of the last sign-in. */
  username?: string | null
  /** Always empty: tokens live in the credential record only. */
  token?: string
}

/** A sign-in that the service holds back because the account is at its device limit. */
export interface LoginManagement {
  managementToken: string
  managementExpiresAt: number
  activeCount?: number
  maxDevices?: number
  region: string
  method: LoginMethod
  attempt: number
}

/** A ticket of the Android browser sign-in that still has to be exchanged for a token. */
export interface AppleExchange {
  ticket: string
  state: string
  attempt: number
  expiresAt: number
}

export interface KolInviteValidation {
  valid: boolean
  rewardAvailable?: boolean
  giftSeconds?: number
}

export type LogoutReason = 'user_manual' | 'region_switch' | 'delete_account'

export type ContextType = 'personal' | 'enterprise'
export type EnterpriseAccountId = string | number

export interface AccountContext {
  contextType: ContextType
  enterpriseAccountId?: EnterpriseAccountId | null
  enterpriseId?: string | number | null
  enterprisePublicId?: string | null
  enterpriseName?: string | null
  logoUrl?: string | null
  role?: number | null
  current?: boolean
}

export interface AccountContextsResponse {
  currentContextType: ContextType
  currentEnterpriseAccountId: EnterpriseAccountId | null
  contexts: AccountContext[]
  hasEnterpriseAccount: boolean
}

export interface EnterpriseInvitation {
  id: string | number
  enterpriseId: string | number
  enterpriseName: string
  expired?: boolean
}

/** Who asks for the device list: the signed-in user, or a sign-in held by the device limit. */
export type DeviceSessionAuth = { credential: AuthCredentials } | { managementToken: string }

export interface DeviceSession {
  sessionId: string
  deviceName?: string | null
  osName?: string | null
  osVersion?: string | null
  clientName?: string | null
  clientVersion?: string | null
  location?: { region?: string | null; country?: string | null } | null
  lastActiveAt: number | null
  isCurrent: boolean
  canRevoke: boolean
  /** `LEGACY` marks a session whose credentials several devices share. */
  source?: string | null
}

export interface DeviceSessionPage {
  sessions: DeviceSession[]
  currentSessionId?: string
  nextCursor?: string | null
  activeCount: number
  maxDevices: number
  maxDevicesLimit?: number
}
