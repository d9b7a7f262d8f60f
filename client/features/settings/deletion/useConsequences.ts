/*
 * Composes the warning shown before an account is deleted, as paragraphs that appear only where
 * they apply. The fixed final sentence is always among them. The text is computed, so it grows by
 * itself when the lookup for recordings, started each time the question opens, comes back.
 */
import { computed, type ComputedRef, ref, watch } from 'vue'
import { EnterpriseMemberRole } from '@shared/service/organisation'
import { useAccountContextStore } from '@/core/account'
import { useLossWithSignIn } from '@/core/meeting'
import { accountRecordings } from '@/features/records'
import { getCurrentLocale, t } from '@/locales'

const LOSSES = { meeting: 'auth.deletionEndsMeeting', text: 'transRecord.onlyCopyGoes' } as const

/** All that goes with the account, for the last question before its deletion. */
export function useConsequences(isAsked: () => boolean): ComputedRef<string> {
  const account = useAccountContextStore()
  const loss = useLossWithSignIn(isAsked)
  const hasRecordings = ref(false)
  watch(isAsked, async (isOpen) => {
    if (!isOpen) return
    // No recordings access and a failed lookup both give undefined here, which the comparison
    // below turns into false.
    const found = await accountRecordings()?.exist().catch(console.warn)
    hasRecordings.value = found === true
  })

  const owned = computed(() =>
    account.enterpriseContexts
      .filter(({ role }) => role === EnterpriseMemberRole.OWNER)
      .map(({ enterpriseName }) => enterpriseName ?? ''),
  )

  return computed(() => {
    // An empty list formats to an empty string, which drops its paragraph; two names A and B read
    // "A and B" in English.
    const names = new Intl.ListFormat(getCurrentLocale(), { type: 'conjunction' }).format(owned.value)
    return [
      loss.value && t(LOSSES[loss.value]),
      t('auth.deleteAccountFinal'),
      names && t('auth.deletionLosesOrganization', { names }),
      hasRecordings.value && t('auth.deletionTakesRecordings'),
    ]
      .filter(Boolean)
      .join('\n\n')
  })
}
