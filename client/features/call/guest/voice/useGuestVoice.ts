/*
 * Joins the stock voice, the clone of an account and the instant clone into one set of voice
 * settings. Both clones are set up on the same runtime, and a computed value presents one of them
 * in a common shape. The selection of stock voices reads that value, which is how it knows to
 * refuse a choice while a clone is active or busy.
 */
import { computed } from 'vue'
import { useAuthStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { muteWhileCloning } from '../../voices/muteWhileCloning'
import { isInstantCloneSupported } from '../../voices/voices'
import type { GuestCall } from '../controller'
import type { Notify } from './types'
import { useGuestAccountClone } from './useGuestAccountClone'
import { useGuestInstantClone } from './useGuestInstantClone'
import { type GuestClone, useGuestVoiceSelection } from './useGuestVoiceSelection'

const notify: Notify = (key, isSuccess) => void toast[isSuccess ? 'success' : 'warning'](t(key))

/** How the host hears the guest. Who has an account here is offered its clone, everybody else the instant one. */
export function useGuestVoice(call: GuestCall) {
  const { runtime, invitation, region, isCrossRegion, voiceKey } = call
  const auth = useAuthStore()
  // Empty until the invitation is there, and the account's clone counts as unsupported for that
  // long.
  const hostLang = (): string => invitation.value?.hostLang ?? ''

  const account = useGuestAccountClone({
    accountAllowed: !isCrossRegion,
    runtime,
    canActivate: call.canActivateClone,
    canResetBeforeJoin: call.canResetCloneBeforeJoin,
    targetLang: hostLang,
    notify,
  })
  muteWhileCloning(runtime, account.showFlow)
  const instant = useGuestInstantClone({
    available: () =>
      (isCrossRegion || !auth.isAuthenticated) &&
      isInstantCloneSupported(invitation.value?.instantCloneAvailable === true, hostLang(), region),
    runtime,
    notify,
  })

  // The instant clone goes first when it is supported. It has no busy state, as it waits for no
  // numbered answer. Without a stored clone askToReset is undefined, so the settings offer no
  // deletion.
  const clone = computed<GuestClone>(() => {
    const isInstant = instant.supported.value
    return {
      supported: isInstant || account.supported.value,
      active: isInstant ? instant.active.value : account.selected.value,
      collecting: instant.collecting.value,
      busy: !isInstant && account.busy.value,
      toggle: isInstant ? instant.toggle : account.toggle,
      askToReset: account.hasClone.value ? () => (account.showReset.value = true) : undefined,
    }
  })
  const onError = (): void => notify('callLink.errorGeneric')
  const settings = useGuestVoiceSelection({ invitation, voiceKey, runtime, clone, region, onError })

  return { account, instant, clone, settings }
}

export type GuestVoice = ReturnType<typeof useGuestVoice>
