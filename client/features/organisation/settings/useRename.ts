import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { type Draft, openDraft } from '@/core/drafts'
import { getCurrentRegion } from '@/core/region'
import { CaptchaError, type CaptchaOutcome } from '@/kit/captcha'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { readWorkspacesUnlessRefused } from '../workspaces'

/** The name field. A rename belongs to the workspace and region that it began in, and ends silently with them. */
export function useRename(
  enterpriseId: () => EnterpriseId | null,
  verify: (signal: AbortSignal) => Promise<CaptchaOutcome>,
) {
  const account = useAccountContextStore()
  const name = ref('')
  const savedName = ref('')
  /** When the name was typed that an earlier visit left unsaved. */
  const resumedFrom = ref<number | null>(null)
  const isRenaming = ref(false)
  let draft: Draft | undefined
  let attempt: AbortController | undefined

  const isChanged = computed(() => name.value.trim() !== '' && name.value.trim() !== savedName.value.trim())
  const accountId = () => account.currentContext?.enterpriseAccountId ?? null
  const owner = (): string => [enterpriseId(), accountId(), getCurrentRegion()].join('|')
  const abort = (): void => attempt?.abort()

  async function send(id: EnterpriseId, newName: string, signal: AbortSignal): Promise<void> {
    const [startedFor, kept] = [owner(), draft]
    const captchaVerifyParam = await verify(signal)
    if (captchaVerifyParam === null || signal.aborted || owner() !== startedFor) return
    await enterpriseApi.updateEnterprise({ name: newName, captchaVerifyParam }, id, undefined, accountId())
    if (!signal.aborted) toast.success(t('organization.updateNameSuccess'))
    // Also when the tab was left meanwhile: the name has changed, wherever it is shown, and is no draft any more.
    if (draft === kept) {
      savedName.value = newName
      resumedFrom.value = null
      keepDraft()
    }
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
      if (!(error instanceof CaptchaError)) readWorkspacesUnlessRefused(error)
      else if (!signal.aborted) toast.error(t('createOrg.captchaFailed'))
    } finally {
      attempt = undefined
      isRenaming.value = false
    }
  }

  const keepDraft = (): void =>
    draft?.keep(isChanged.value ? { name: { from: savedName.value, to: name.value } } : {})

  function discard(): void {
    name.value = savedName.value
    resumedFrom.value = null
  }

  watch(
    [enterpriseId, () => account.currentContext?.enterpriseName ?? ''] as const,
    ([id, current], [formerId]) => {
      // Whoever types goes on with their own text, whatever another window has typed or saved.
      const isTyped = id === formerId && isChanged.value
      savedName.value = current
      if (id !== formerId) {
        draft = id === null ? undefined : openDraft(`organisation-name:${id}`)
        name.value = draft?.earlier?.changes.name?.to ?? current
        resumedFrom.value = draft?.earlier?.changedAt ?? null
      } else if (!isTyped) name.value = current
      if (!isChanged.value) resumedFrom.value = null
      // One that has been saved after all goes.
      keepDraft()
    },
    { immediate: true },
  )
  // At once: the tab may be left before anything else runs.
  watch(name, keepDraft, { flush: 'sync' })
  watch(owner, abort, { flush: 'sync' })
  onScopeDispose(abort)

  return { name, isChanged, isRenaming, resumedFrom, rename, discard }
}
