/** Who is signed in, as this window sees it, and what goes when somebody else is. */
import { computed, ref, shallowRef } from 'vue'
import { type AuthCredentials, readCredentials, sameAccount } from '../credentials/record'
import { tokenIdentity } from '../credentials/token'
import { useUserConfigStore } from '../deviceSettings/userConfigStore'
import { useAccountContextStore } from './contextStore'
import { useEnterpriseInvitationStore } from './invitationStore'
import { currentToken } from '../credentials/currentToken'
import type { LoginMethod, UserInfo } from './types'

const LOGIN_METHODS: readonly LoginMethod[] = ['phone', 'email', 'wechat', 'google', 'apple']

export const asLoginMethod = (value: unknown): LoginMethod | undefined =>
  LOGIN_METHODS.find((method) => method === value)

/** Whether a user record is that of the signed-in account. */
export const isUserOf = ({ token, userId }: AuthCredentials, user: Pick<UserInfo, 'id'>): boolean =>
  token !== null && userId !== null && String(user.id) === userId

export function createSession() {
  const credentials = shallowRef(readCredentials())
  const token = computed(() => currentToken(credentials.value))
  const isAuthenticated = computed(() => Boolean(token.value))

  const loginType = ref<LoginMethod>('phone')
  const user = ref<UserInfo | null>(null)
  const lastLoginMethod = ref<LoginMethod | null>(null)
  const lastLoginWasNewUser = ref(false)
  /** The account whose creation still waits for the question where its user heard of us. */
  const pendingRegistrationSourceOwner = ref<string | null>(null)

  const identityKey = (): string | null => {
    const { region, userId } = credentials.value
    return isAuthenticated.value && userId ? `${region}:${userId}` : null
  }
  /** Whose work the screen may have. It waits for them while their session has expired. */
  function ownerKey(): string | null {
    const { region, expiredUserId } = credentials.value
    return identityKey() ?? (expiredUserId ? `${region}:${expiredUserId}` : null)
  }
  const shouldAskRegistrationSource = computed(
    () =>
      pendingRegistrationSourceOwner.value !== null &&
      pendingRegistrationSourceOwner.value === identityKey() &&
      !user.value?.source?.trim(),
  )

  function forgetAccount(): void {
    user.value = null
    pendingRegistrationSourceOwner.value = null
    lastLoginWasNewUser.value = false
    useUserConfigStore().clearVoiceCloneState()
    useAccountContextStore().reset()
    useEnterpriseInvitationStore().reset()
  }

  /** Adopts a credential record. A token that was only refreshed changes nothing else. */
  function syncCredentials(next: AuthCredentials = readCredentials()): void {
    const previous = credentials.value
    credentials.value = next
    if (!next.token || !sameAccount(next, previous)) forgetAccount()
    const method = next.token && asLoginMethod(tokenIdentity(next.token).loginType)
    if (method) loginType.value = method
  }

  function getLoginTypeFromToken(): string | null {
    if (!token.value) return null
    const { userId, loginType: claim } = tokenIdentity(token.value)
    if (userId === null && claim === undefined) console.warn('[auth] the token could not be read')
    return claim ?? null
  }

  return {
    credentials,
    token,
    isAuthenticated,
    loginType,
    user,
    lastLoginMethod,
    lastLoginWasNewUser,
    pendingRegistrationSourceOwner,
    shouldAskRegistrationSource,
    identityKey,
    ownerKey,
    syncCredentials,
    getLoginTypeFromToken,
  }
}

export type Session = ReturnType<typeof createSession>
