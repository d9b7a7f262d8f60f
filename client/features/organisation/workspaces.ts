/** What holds for every way into another workspace. */
import { toast } from '@/kit/toast'
import { type EnterpriseAccountId, useAccountContextStore, useAuthStore } from '@/core/account'
import { outcomeOf, untilAnswered } from '@/core/http'
import { usePhoneModeStore } from '@/features/call'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'

/** A task or a call is charged to the workspace that it began in. */
export const isWorkspaceBusy = (): boolean =>
  useTransRecordStore().taskStatus !== 'idle' || usePhoneModeStore().isBusy

/** True, and the user is told why, when the workspace may not change now. */
export function refuseWhileBusy(): boolean {
  if (!isWorkspaceBusy()) return false
  toast.warning(t('profile.switchWhileTranslatingMessage'))
  return true
}

/** The user's account in an organisation. Asks the service when the organisation isn't listed here yet. */
export async function findAccountIn(enterpriseId: string | number): Promise<EnterpriseAccountId | null> {
  const account = useAccountContextStore()
  const find = (): EnterpriseAccountId | null =>
    account.enterpriseContexts.find((context) => String(context.enterpriseId) === String(enterpriseId))
      ?.enterpriseAccountId ?? null
  if (find() !== null) return find()
  try {
    await account.fetchAccountContexts()
    return find()
  } catch (error) {
    console.warn('[Organisation] the workspaces could not be loaded:', error)
    return null
  }
}

/** For an organisation that may have been created or renamed without an answer. */
export function readWorkspacesUnlessRefused(failure: unknown): void {
  if (outcomeOf(failure) === 'refused') return
  const [account, auth] = [useAccountContextStore(), useAuthStore()]
  const user = auth.identityKey
  untilAnswered(
    () => account.fetchAccountContexts({ showError: false }),
    () => {},
    () => auth.identityKey === user,
  ).catch((error: unknown) => console.warn('[Organisation] the workspaces could not be loaded:', error))
}
