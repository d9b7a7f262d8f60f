/** Whose recordings are current: the library of one user in one region, seen from one workspace. */
import { computed, watch } from 'vue'
import type { RecordingListRow, RecordingScope } from '@shared/desktop/recordings'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { isApp, isDesktop } from '@/core/platform'
import { getCurrentApiBaseUrl } from '@/core/region'
import { useRecordingScope } from '@/realtime/task'
import { recordingStorageBridge } from '../bridge/bridge'
import { warnOnly } from '../bridge/log'
import { isInWorkspace, type WorkspaceId, workspaceKey } from '../bridge/scope'
import type { RecordingStorageBridge } from '../bridge/types'

export interface RecordingCleanupOwner extends RecordingScope {
  /** The service's address. */
  environment: string
  workspaceId: WorkspaceId
}

/** One operation's access to the library. */
export interface OpenLibrary {
  bridge: RecordingStorageBridge
  scope: RecordingScope
  /** False once another user has come. A call for the old scope would end the new one's recording. */
  isCurrent: IsCurrent
}

export const ownerKey = ({ environment, region, userId, workspaceId }: RecordingCleanupOwner): string =>
  [environment, region, userId, workspaceKey(workspaceId)].join(':')

export function useRecordingOwner() {
  const account = useAccountContextStore()
  const scope = useRecordingScope()
  const available = computed(() => recordingStorageBridge() !== null)
  const workspaceId = computed(() =>
    account.isEnterpriseContext ? account.currentEnterpriseAccountId : null,
  )
  const session = createLatest()

  /** Both run at once, so that nothing of the previous owner is drawn or heard again. */
  const onScopeChange = (forget: () => void): void =>
    void watch([scope, available], forget, { flush: 'sync' })
  const onOwnerChange = (forget: () => void): void =>
    void watch([scope, available, workspaceId], forget, { flush: 'sync' })

  onScopeChange(() => {
    session.cancel()
    recordingStorageBridge()?.revokeSession?.().catch(warnOnly('ending the session'))
  })

  function openLibrary(): OpenLibrary | null {
    const bridge = recordingStorageBridge()
    return bridge && scope.value ? { bridge, scope: scope.value, isCurrent: session.hold() } : null
  }

  function describe(): RecordingCleanupOwner | null {
    if (!scope.value) return null
    return { ...scope.value, environment: getCurrentApiBaseUrl(), workspaceId: workspaceId.value }
  }

  function snapshotCleanupOwner(): RecordingCleanupOwner | null {
    const isWorkspaceKnown = !account.isEnterpriseContext || workspaceId.value !== null
    return (isApp() || isDesktop()) && isWorkspaceKnown ? describe() : null
  }

  /** The user has left its organisation. Until the workspaces have loaded nothing counts as left. */
  const isOrphaned = (row: RecordingListRow): boolean =>
    !isInWorkspace(row, null) &&
    account.personalContext !== null &&
    !account.enterpriseContexts.some((context) => isInWorkspace(row, context.enterpriseAccountId))

  return {
    scope,
    available,
    workspaceId,
    /** Empty while there is no library. */
    key: computed(() => {
      const owner = available.value ? describe() : null
      return owner ? ownerKey(owner) : ''
    }),
    isPersonal: () => !account.isEnterpriseContext,
    isOfWorkspace: (row: RecordingListRow) => isInWorkspace(row, workspaceId.value),
    isOrphaned,
    openLibrary,
    snapshotCleanupOwner,
    onScopeChange,
    onOwnerChange,
  }
}

export type RecordingOwner = ReturnType<typeof useRecordingOwner>
