import { defineStore } from 'pinia'
import { computed, onScopeDispose } from 'vue'
import { invalidateCredentials, subscribeCredentials } from '../credentials/commit'
import { type AuthCredentials, readCredentials } from '../credentials/record'
import { useAccountContextStore } from './contextStore'
import { createLogin } from './login'
import { createLoginMethods } from './loginMethods'
import { createProfile } from './profile'
import { restoreSession } from './restoreSession'
import { createRevocation } from './revocation'
import { createSession } from './session'
import { createSignOut } from './signOut'
import { UserApi } from './userApi'

/** The one owner of the signed-in identity in this window. */
export const useAuthStore = defineStore(
  'auth',
  () => {
    const session = createSession()
    const revocation = createRevocation()
    const login = createLogin(session, revocation)
    const profile = createProfile(session)

    /** Screens load an account when somebody signs in; nobody does when one account replaces another. */
    function loadReplacement(): void {
      Promise.all([profile.getUserInfo(), useAccountContextStore().fetchAccountContexts()]).catch(
        (error: unknown) => console.warn('[auth] the new account could not be loaded', error),
      )
    }

    function follow(credentials: AuthCredentials): void {
      const previous = session.identityKey()
      session.syncCredentials(credentials)
      const current = session.identityKey()
      if (previous && current && previous !== current) loadReplacement()
    }
    onScopeDispose(subscribeCredentials(follow))

    return {
      token: session.token,
      isAuthenticated: session.isAuthenticated,
      /** Names the signed-in account, and stays the same while its token is refreshed. */
      identityKey: computed(session.identityKey),
      /** The same, but lasts beyond a session that expires, until somebody signs in or out. */
      ownerKey: computed(session.ownerKey),
      /** Of the signed-in account. It comes with the credential, so it is there before and without `user`. */
      userId: computed(() => (session.isAuthenticated.value ? session.credentials.value.userId : null)),
      loginType: session.loginType,
      user: session.user,
      lastLoginMethod: session.lastLoginMethod,
      lastLoginWasNewUser: session.lastLoginWasNewUser,
      pendingRegistrationSourceOwner: session.pendingRegistrationSourceOwner,
      shouldAskRegistrationSource: session.shouldAskRegistrationSource,
      syncCredentials: session.syncCredentials,
      getLoginTypeFromToken: session.getLoginTypeFromToken,
      completeRegistrationSourceSurvey: (): void => {
        session.pendingRegistrationSourceOwner.value = null
      },

      loginManagement: login.loginManagement,
      finalLoginBusy: login.finalLoginBusy,
      appleExchangePending: login.appleExchangePending,
      beginLogin: login.beginLogin,
      cancelLogin: login.cancelLogin,
      ...createLoginMethods(login),
      sendVerifyCode: UserApi.sendVerifyCode,

      ...profile,

      logoutRevocationUnconfirmed: revocation.logoutRevocationUnconfirmed,
      retryServerLogout: revocation.retryServerLogout,
      finishSignOut: revocation.finishSignOut,
      ...createSignOut(login, revocation),
      invalidateCredentials,
    }
  },
  {
    persist: {
      pick: ['loginType', 'user', 'lastLoginMethod', 'lastLoginWasNewUser', 'pendingRegistrationSourceOwner'],
      restore: (record, store) => restoreSession(record, store, readCredentials()),
    },
  },
)
