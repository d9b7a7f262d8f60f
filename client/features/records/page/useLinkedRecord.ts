/** From a recording to its record, which may lie in another workspace and in a folder. */
import { onScopeDispose, shallowRef } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { describeFailure } from '@/core/http'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { TransTaskManager } from '../list/useTransTaskManager'
import { useLocalRecordingsStore } from '../recordings/store'
import { useRecordOwner } from '../stores/owner'
import { ownedLocator } from '../stores/titles'
import { useTransTaskStore } from '../stores/transTaskStore'
import type { OpenRecord } from './useOpenRecord'
import type { RecordingsSection } from './useRecordingsSection'

/**
 * Compared with the HTTP status as well as with the business code. Where one is missing it counts
 * as 0, which isn't in the set.
 */
const OUT_OF_REACH = new Set([403, 404])

interface LinkedRecordOptions {
  manager: Pick<TransTaskManager, 'revealFolder' | 'requestScrollToFolder'>
  record: Pick<OpenRecord, 'load'>
  section: Pick<RecordingsSection, 'isShown' | 'showRecords'>
  whenInitialised(): Promise<void>
  /** The record that is open may hold edits. */
  mayLeave(): Promise<boolean>
}

/**
 * openLinkedRecord is the way in: it makes sure that only the newest opening goes on, and turns
 * failures into a warning. show takes the steps and asks after each wait whether the opening still
 * counts, since the person may have moved on meanwhile. switchQuestion and answerSwitch belong to
 * the dialog about the workspace.
 */
export function useLinkedRecord({
  manager,
  record,
  section,
  whenInitialised,
  mayLeave,
}: LinkedRecordOptions) {
  const account = useAccountContextStore()
  const recordings = useLocalRecordingsStore()
  const tasks = useTransTaskStore()
  const owner = useRecordOwner()
  const openings = createLatest()
  /** Set while the person is asked whether to switch the workspace. */
  const switchQuestion = shallowRef<((isConfirmed: boolean) => void) | null>(null)

  function answerSwitch(isConfirmed: boolean): void {
    switchQuestion.value?.(isConfirmed)
    switchQuestion.value = null
  }
  // Answering with no lets a show that waits for the person come to its end, instead of hanging on
  // a promise that nobody settles.
  onScopeDispose(() => {
    openings.cancel()
    answerSwitch(false)
  })

  const scopeKey = (): string => JSON.stringify(recordings.scope)
  // Ids may be numbers or strings, so 501 equals '501'. Null, undefined and an empty string are
  // all the same: no workspace.
  const isSame = (a: unknown, b: unknown): boolean => String(a ?? '') === String(b ?? '')

  // Returns whether the switch took place. An unknown workspace is reported here, so the caller
  // can just stop.
  function switchTo(workspaceId: RecordingListRow['workspaceId']): boolean {
    if (!workspaceId) return account.switchToPersonal()
    const known = account.enterpriseContexts.find((one) => isSame(one.enterpriseAccountId, workspaceId))
    if (known) return account.switchToEnterprise(workspaceId)
    toast.warning(t('recordings.unavailableRecord'))
    return false
  }

  async function show(row: RecordingListRow, isAlive: () => boolean): Promise<void> {
    const isInWorkspace = (): boolean => isSame(owner.workspaceId(), row.workspaceId)
    const mayGoOn = (): boolean => isAlive() && section.isShown.value && isInWorkspace()
    // Unlike mayGoOn it doesn't ask for the recordings to be shown, because showRecords leaves
    // them. The selection takes that place as the sign that nothing else was chosen.
    const isSelected = (): boolean => isAlive() && isInWorkspace() && tasks.selectedTaskId === row.taskId

    if (!(await mayLeave()) || !isAlive()) return
    if (!isInWorkspace()) {
      // The promise rests until answerSwitch calls the stored resolve, from the dialog, from a
      // newer opening or from the disposal.
      const isConfirmed = await new Promise<boolean>((resolve) => (switchQuestion.value = resolve))
      if (!isConfirmed || !isAlive() || !section.isShown.value || !switchTo(row.workspaceId)) return
    }
    await whenInitialised()
    if (!mayGoOn()) return
    const loaded = await record.load(ownedLocator(row.taskId))
    if (!loaded || !mayGoOn()) return
    if (tasks.isSearching) tasks.setSearchKeyword('')
    const failure = await section.showRecords()
    const folderId = loaded.ownedTask?.folderId
    if (failure || !folderId || !isSelected()) return
    await manager.revealFolder(folderId)
    // Asked once more, since another record may have been selected while the folder loaded.
    if (isSelected()) manager.requestScrollToFolder(folderId)
  }

  async function openLinkedRecord(row: RecordingListRow): Promise<void> {
    if (!section.isShown.value) return
    // Ends an earlier opening that still waits at its question, before the new one begins.
    answerSwitch(false)
    const [isNewest, scope] = [openings.begin(), scopeKey()]
    const isAlive = (): boolean => isNewest() && scopeKey() === scope
    try {
      await show(row, isAlive)
    } catch (error) {
      // A newer opening or another user has taken over, so this failure no longer concerns anyone.
      if (!isAlive()) return
      const { status = 0, businessCode = 0 } = describeFailure(error)
      if (OUT_OF_REACH.has(status) || OUT_OF_REACH.has(businessCode)) {
        recordings.inaccessible = { ...recordings.inaccessible, [row.id]: true }
      }
      toast.warning(t('recordings.unavailableRecord'))
    }
  }

  return { openLinkedRecord, switchQuestion, answerSwitch }
}
