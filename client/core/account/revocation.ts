/** Tokens that were given up here: the service should forget them too, but nobody is kept waiting for it. */
import { ref } from 'vue'
import { runAuthCommit } from '../credentials/commit'
import type { AuthCredentials } from '../credentials/record'
import { describeFailure } from '../http/errors'
import { watchServiceReturn } from '../http/serviceReturn'
import { UserApi } from './userApi'

export function createRevocation() {
  /** The service has not confirmed that a given-up token is void. */
  const logoutRevocationUnconfirmed = ref(false)
  let unrevoked: AuthCredentials | null = null
  let stopWatching = (): void => {}

  function forget(): void {
    stopWatching()
    unrevoked = null
    logoutRevocationUnconfirmed.value = false
  }

  function remember(credential: AuthCredentials): void {
    stopWatching()
    unrevoked = credential
    logoutRevocationUnconfirmed.value = true
    let retry: Promise<void> | null = null
    // Whoever has left a shared computer won't press Retry. A sign-in waits meanwhile, so for one attempt at most.
    stopWatching = watchServiceReturn(() => {
      retry ??= retryServerLogout()
        .catch((error: unknown) => console.warn('[auth] a token is still not void', error))
        .finally(() => (retry = null))
    })
  }

  async function revoke({ token, region }: AuthCredentials, commit: string): Promise<void> {
    if (!token) return
    try {
      await UserApi.logout(token, commit, region)
    } catch (error) {
      // A token that the service no longer takes is void already.
      if (describeFailure(error).status !== 401) throw error
    }
  }

  async function retryServerLogout(): Promise<void> {
    await runAuthCommit(async (commit) => {
      const credential = unrevoked
      if (!credential) return
      await revoke(credential, commit)
      if (unrevoked === credential) forget()
    })
  }

  return { logoutRevocationUnconfirmed, forget, remember, revoke, retryServerLogout }
}

export type Revocation = ReturnType<typeof createRevocation>
