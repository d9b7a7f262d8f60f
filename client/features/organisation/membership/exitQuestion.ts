import { computed, type ComputedRef } from 'vue'
import { useLossWithSignIn } from '@/core/meeting'
import { nameInText, t } from '@/locales'

/** Names a meeting that may end with it. Which workspace another window's belongs to isn't known here. */
export function useMeetingWarning(isAsked: () => boolean): (question: string) => string {
  const loss = useLossWithSignIn(isAsked)
  return (question) =>
    loss.value === 'meeting' ? `${t('profile.exitEndsMeeting')}\n\n${question}` : question
}

/** Asked of whoever is about to leave the organisation of this name. */
export function useExitQuestion(
  isAsked: () => boolean,
  name: () => string | null | undefined,
): ComputedRef<string> {
  const warn = useMeetingWarning(isAsked)
  return computed(() => warn(t('profile.exitOrganizationMessage', { name: nameInText(name() ?? '') })))
}
