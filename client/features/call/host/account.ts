/** A call belongs to the account and the workspace that it began in, and ends with them. */
import { watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { useKeptTextStore } from '@/core/keptText'
import { getCurrentRegion } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { callLinkRegionalOptions } from '../api/callLinkApi'
import type { Ending } from './ending'
import type { HostState } from './state'

export function followAccount(host: HostState, { abandon, backToSetup }: Ending): () => boolean {
  const auth = useAuthStore()
  const region = getCurrentRegion()
  const identity = (): string => credentialIdentityKey(auth.token)

  function blockIfCallBusy(): boolean {
    if (host.isBusy.value) toast.warning(t('profile.switchWhileTranslatingMessage'))
    return host.isBusy.value
  }

  watch(
    () => auth.token,
    (token, previous) => {
      if (!previous || credentialIdentityKey(token) === credentialIdentityKey(previous)) return
      const wasBusy = host.isBusy.value
      // The stored credential is gone by now, or is the next user's, whose own call it would end.
      abandon(callLinkRegionalOptions(region, previous))
      const hasExpired = !token && auth.ownerKey !== null
      // Beside a text that is kept, the sign-in waits for a press: the dialog would cover it.
      if (hasExpired && wasBusy && !useKeptTextStore().kept) useUiStore().showLoginModal = true
    },
    { flush: 'sync' },
  )
  watch(
    () => auth.ownerKey,
    () => host.isAt('ended') && backToSetup(),
    { flush: 'sync' },
  )
  // Not at once: a change of account changes the workspace too, and is seen to above.
  watch([host.workspace, identity], ([, now], [previous, before]) => {
    if (now === before) abandon({ accountContextSnapshot: previous })
  })
  useAccountContextStore().registerSwitchBlocker(blockIfCallBusy)

  return blockIfCallBusy
}
