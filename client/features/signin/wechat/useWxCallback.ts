/** The last step of WeChat's flow: hands its code to the service and tells the window around the page. */
import { ref } from 'vue'
import type { LocationQuery } from 'vue-router'
import { fieldsOf } from '@shared/util/record'
import { isLoginManagementRequired, useAuthStore } from '@/core/account'
import { t } from '@/locales'

function isFramedByOwnOrigin(): boolean {
  try {
    return window.parent !== window && window.parent.location.origin === location.origin
  } catch {
    // The address of a foreign window can't be read.
    return false
  }
}

type Outcome = { type: 'wx-login-success'; data: unknown } | { type: 'wx-login-error'; error: string }

const post = (outcome: Outcome): void => window.parent.postMessage(outcome, location.origin)

export function useWxCallback() {
  const auth = useAuthStore()
  const status = ref('')
  const showBack = ref(false)

  function reportSuccess(data: unknown): void {
    // With a phone number still to be bound, nobody is signed in yet.
    if (!fieldsOf(data).needBindPhone) status.value = t('auth.loginSuccess')
    showBack.value = false
    post({ type: 'wx-login-success', data })
  }

  function reportFailure(reason: string): void {
    status.value = t('auth.loginFailed') + reason
    post({ type: 'wx-login-error', error: status.value })
  }

  async function finish(query: LocationQuery): Promise<void> {
    // Anybody can make such a link with a code of their own, to get into the account that opens it.
    if (!isFramedByOwnOrigin()) return reportFailure(t('wxLogin.notStartedHere'))
    const read = (key: string): string => (typeof query[key] === 'string' ? query[key] : '')
    const isBinding = read('type') === 'bind'
    status.value = t(isBinding ? 'wxLogin.binding' : 'wxLogin.logging')
    try {
      if (isBinding) await auth.bindWechat(read('code'))
      reportSuccess(isBinding ? { data: 'done' } : await auth.wxLoginWithCode(read('state'), read('code')))
    } catch (error) {
      if (!isLoginManagementRequired(error)) return reportFailure(error instanceof Error ? error.message : '')
      showBack.value = true
      status.value = t('settingsSecurity.backToLogin')
    }
  }

  return { status, showBack, finish, reportSuccess }
}
