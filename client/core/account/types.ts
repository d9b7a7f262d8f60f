import type { UserProfile } from '@shared/service/account'
import type { VerifyCodeType } from '@shared/service/signIn'
import type { AuthCredentials } from '../credentials/record'

export type {
  AccountContext,
  AccountContextsResponse,
  ContextType,
  EnterpriseInvitation,
  KolInviteValidation,
} from '@shared/service/account'
export type { DeviceSession, DeviceSessionPage } from '@shared/service/devices'
export type {
  InviteGiftResult,
  LoginAnswer,
  LoginGift,
  LoginResult,
  VerifyCodeType,
} from '@shared/service/signIn'

export type LoginMethod = VerifyCodeType | 'wechat' | 'google' | 'apple'

export interface UserInfo extends UserProfile {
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

export type LogoutReason = 'user_manual' | 'region_switch' | 'delete_account'

export type EnterpriseAccountId = string | number

/** Who asks for the device list: the signed-in user, or a sign-in held by the device limit. */
export type DeviceSessionAuth = { credential: AuthCredentials } | { managementToken: string }
