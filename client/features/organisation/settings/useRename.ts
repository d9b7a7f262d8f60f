import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { CaptchaError, type CaptchaOutcome } from '@/kit/captcha'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'

/** The name field. A rename belongs to the workspace and region that it began in, and ends silently with them. */
export function useRename(
  enterpriseId: () => EnterpriseId | null,
  verify: (signal: AbortSignal) => Promise<CaptchaOutcome>,
) {
  const account = useAccountContextStore()
  const name = ref('')
  const savedName = ref('')
  const isRenaming = ref(false)
  let attempt: AbortController | undefined

  const isChanged = computed(() => name.value.trim() !== '' && name.value.trim() !== savedName.value.trim())
  const accountId = () => account.currentContext?.enterpriseAccountId ?? null
  const owner = (): string => [enterpriseId(), accountId(), getCurrentRegion()].join('|')
  const abort = (): void => attempt?.abort()

  async function send(id: EnterpriseId, newName: string, signal: AbortSignal): Promise<void> {
    const startedFor = owner()
    const captchaVerifyParam = await verify(signal)
    if (captchaVerifyParam === null || signal.aborted || owner() !== startedFor) return
    await enterpriseApi.updateEnterprise({ name: newName, captchaVerifyParam }, id, undefined, accountId())
    if (!signal.aborted) {
      toast.success(t('organization.updateNameSuccess'))
      savedName.value = newName
    }
    // Also when the tab was left meanwhile: the name has changed, wherever it is shown.
    await account.fetchAccountContexts()
  }

  async function rename(): Promise<void> {
    const id = enterpriseId()
    if (id === null || isRenaming.value || !isChanged.value) return
    const { signal } = (attempt = new AbortController())
    isRenaming.value = true
    try {
      await send(id, name.value.trim(), signal)
    } catch (error) {
      console.error('Failed to rename organization:', error)
      if (!signal.aborted && error instanceof CaptchaError) toast.error(t('createOrg.captchaFailed'))
    } finally {
      attempt = undefined
      isRenaming.value = false
    }
  }

  // By its text, so that a reload of the workspaces doesn't wipe what is being typed.
  watch(
    () => account.currentContext?.enterpriseName ?? '',
    (current) => (name.value = savedName.value = current),
    { immediate: true },
  )
  watch(owner, abort, { flush: 'sync' })
  onScopeDispose(abort)

  return { name, isChanged, isRenaming, rename }
}
