/** The signed-in user's own record at the service. */
import { readCredentials, sameAccount } from '../credentials/record'
import { useUserConfigStore } from '../deviceSettings/userConfigStore'
import type { RequestOptions } from '../http/types'
import { isUserOf, type Session } from './session'
import type { UserInfo } from './types'
import { UserApi } from './userApi'

export function createProfile({ loginType, user }: Session) {
  /** Raised with every change of the nickname, which an answer under way doesn't know yet. */
  let nicknameGeneration = 0
  // Requests are numbered as they start. If request 2 is stored before answer 1 arrives, 1 is
  // below 2, so the older answer goes to its caller but leaves the user record alone.
  let lastRequest = 0
  let lastStored = 0

  async function getUserInfo(options: Pick<RequestOptions, 'showError'> = {}): Promise<UserInfo> {
    const asked = { by: readCredentials(), nickname: nicknameGeneration, request: (lastRequest += 1) }
    const previousId = user.value?.id
    const answer = await UserApi.getCurrentUser(options)
    // The account that asked must still be signed in and the answer must be about it, or one
    // user's record would land in another's session.
    if (!sameAccount(asked.by, readCredentials()) || !answer || !isUserOf(asked.by, answer)) {
      throw new Error('identity_changed')
    }
    if (asked.request < lastStored) return answer
    lastStored = asked.request
    if (previousId !== undefined && previousId !== answer.id) useUserConfigStore().clearVoiceCloneState()

    // A rename that was stored during the wait wins over the answer's nickname; the other fields
    // still come from the answer.
    const renamed = nicknameGeneration !== asked.nickname && user.value?.id === answer.id
    user.value = {
      ...answer,
      nickname: renamed ? user.value?.nickname : answer.nickname,
      username: loginType.value === 'phone' ? answer.phone : answer.email,
      token: '',
    }
    return answer
  }

  async function updateNickname(nickname: string): Promise<void> {
    // Read before the wait, so that a nickname confirmed for one account is not written to the
    // next.
    const owner = readCredentials()
    const stored = await UserApi.updateNickname(nickname)
    if (!user.value || !sameAccount(owner, readCredentials())) throw new Error('identity_changed')
    nicknameGeneration += 1
    user.value = { ...user.value, nickname: stored }
  }

  async function bindWechat(code: string): Promise<void> {
    await UserApi.bindWechat(code)
    // The record is fetched anew, so a failure here rejects although the service has already made
    // the change.
    await getUserInfo()
  }

  async function unbindWechat(): Promise<void> {
    await UserApi.unbindWechat()
    await getUserInfo()
  }

  return { getUserInfo, updateNickname, bindWechat, unbindWechat }
}
