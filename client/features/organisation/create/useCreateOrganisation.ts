/*
 * Takes a name through the challenge, the request and the move into the new workspace, and exposes
 * two flags for the dialog. `submit` owns the attempt and its cleanup, `create` checks before and
 * after the request that the attempt still counts, and `enter` applies the result. Synchronous
 * watchers abort an attempt when its surroundings change.
 */
import { onScopeDispose, ref, type Ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { CaptchaError, type CaptchaOutcome } from '@/kit/captcha'
import { toast } from '@/kit/toast'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { t } from '@/locales'
import { enterpriseApi } from '../enterpriseApi'
import { findAccountIn, isWorkspaceBusy, readWorkspacesUnlessRefused, refuseWhileBusy } from '../workspaces'

export interface CreateOrganisationOptions {
  isOpen: Ref<boolean>
  /** Runs the challenge, if the service asks for one. */
  verify(signal: AbortSignal): Promise<CaptchaOutcome>
  onCreated(enterpriseId: string): void
}

/** From a good name to the new workspace. An attempt belongs to the user, workspace and region it began with. */
export function useCreateOrganisation({ isOpen, verify, onCreated }: CreateOrganisationOptions) {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const router = useRouter()
  const submitting = ref(false)
  /** The request is out, and nothing can take it back. */
  const creating = ref(false)
  let attempt: AbortController | undefined

  const abort = (): void => attempt?.abort()
  // One text for user, workspace and region, so that a change of any of them shows in a single
  // comparison.
  const owner = (): string =>
    [credentialIdentityKey(auth.token), account.currentEnterpriseAccountId, getCurrentRegion()].join('|')

  async function enter(enterpriseId: string | number): Promise<void> {
    toast.success(t('createOrg.createSuccess'))
    const accountId = await findAccountIn(enterpriseId)
    if (accountId !== null) account.switchToEnterprise(accountId)
    onCreated(String(enterpriseId))
    isOpen.value = false
    // Without an account to enter, the success still stands and the dialog closes, but the page
    // stays.
    if (accountId === null || !router.hasRoute(RouteName.ORGANIZATION)) return
    void router.push({ name: RouteName.ORGANIZATION, params: { region: getCurrentRegion() } })
  }

  async function create(name: string, signal: AbortSignal): Promise<void> {
    const startedFor = owner()
    // Looks at the owner as well as the signal, because a change of workspace no longer aborts
    // once `creating` is set.
    const isCurrent = (): boolean => !signal.aborted && owner() === startedFor
    const captchaVerifyParam = await verify(signal)
    if (captchaVerifyParam === null || !isCurrent()) return
    creating.value = true
    const { enterpriseId } = await enterpriseApi.createWithPayment(
      { name, money: 0, captchaVerifyParam },
      { accountContextSnapshot: account.currentEnterpriseAccountId },
    )
    if (isCurrent()) await enter(enterpriseId)
  }

  async function submit(name: string): Promise<void> {
    if (submitting.value || !isOpen.value || refuseWhileBusy()) return
    const { signal } = (attempt = new AbortController())
    submitting.value = true
    try {
      await create(name, signal)
    } catch (error) {
      // Once the request is out, an error does not prove that nothing was created, so this comes
      // before the silent return for aborted attempts.
      if (creating.value) readWorkspacesUnlessRefused(error)
      if (signal.aborted) return
      console.error('[CreateOrganization] the organisation was not created:', error)
      toast.error(t(error instanceof CaptchaError ? 'createOrg.captchaFailed' : 'createOrg.createFailed'))
    } finally {
      attempt = undefined
      creating.value = false
      submitting.value = false
    }
  }

  // Synchronous, so that a change and its reversal within one tick still abort. Closing the
  // dialog, below, aborts even while the request is out.
  watch([owner, isWorkspaceBusy], () => creating.value || abort(), { flush: 'sync' })
  watch(isOpen, (open) => open || abort(), { flush: 'sync' })
  onScopeDispose(abort)

  return { submitting, creating, submit }
}
