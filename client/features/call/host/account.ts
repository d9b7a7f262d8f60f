/** A call belongs to the account and the workspace that it began in, and ends with them. */
import { watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { useTextWithoutRecordStore } from '@/core/ending'
import { getCurrentRegion } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { callLinkApi, callLinkRegionalOptions } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { Ending } from './ending'
import type { HostState } from './state'

export function followAccount(host: HostState, { tellEnd, abandon, backToSetup }: Ending): () => boolean {
  const auth = useAuthStore()
  const texts = useTextWithoutRecordStore()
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
      const keptBefore = texts.kept
      // The stored credential is gone by now, or is the next user's, whose own call it would end. Told only once: the
      // owner may come back to the call.
      abandon((callCode) =>
        callLinkApi
          .endCurrentSession(callCode, callLinkRegionalOptions(region, previous))
          .catch((error: unknown) => logFailure('The call was not ended', error)),
      )
      const hasExpired = !token && auth.ownerKey !== null
      // Beside the text of this call, the sign-in waits for a press: the dialog would cover it.
      const isTold = texts.kept !== keptBefore && !texts.hasOnlyCopy
      if (hasExpired && wasBusy && !isTold) useUiStore().showLoginModal = true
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
    if (now === before) abandon((callCode) => tellEnd(callCode, previous))
  })
  useAccountContextStore().registerSwitchBlocker(blockIfCallBusy)

  return blockIfCallBusy
}
