import { isRecord } from '@shared/util/record'
import type { AccountContext, AccountContextsResponse, EnterpriseAccountId } from './types'

type MaybeId = EnterpriseAccountId | null | undefined

/** The service may write one id as a number here and as a text there. */
export const isSameId = (a: MaybeId, b: MaybeId): boolean =>
  a === b || (a != null && b != null && String(a) === String(b))

/** The list with its one selected entry marked; null selects the personal space. */
export const selectContext = (
  contexts: readonly AccountContext[],
  id: EnterpriseAccountId | null,
): AccountContext[] =>
  contexts.map((context) => ({
    ...context,
    current:
      id === null
        ? context.contextType === 'personal'
        : context.contextType === 'enterprise' && isSameId(context.enterpriseAccountId, id),
  }))

interface WorkspaceStore extends Pick<AccountContextsResponse, 'contexts' | 'hasEnterpriseAccount'> {
  switchToPersonal(options: { force: true }): boolean
  switchToEnterprise(id: EnterpriseAccountId, options: { force: true }): boolean
}

const isContext = (entry: unknown): entry is AccountContext => isRecord(entry) && 'contextType' in entry

/** Follows what the last run or another window has stored. */
export function restoreWorkspace(record: Record<string, unknown>, store: WorkspaceStore): void {
  const { currentContextType, currentEnterpriseAccountId: id, contexts } = record
  const isOrganisation =
    currentContextType === 'enterprise' && (typeof id === 'string' || typeof id === 'number')
  if (isOrganisation) store.switchToEnterprise(id, { force: true })
  else store.switchToPersonal({ force: true })
  store.contexts = Array.isArray(contexts) ? contexts.filter(isContext) : []
  store.hasEnterpriseAccount = record.hasEnterpriseAccount === true
}
