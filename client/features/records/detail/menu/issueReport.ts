/*
 * Gathers the account, region, workspace, record and title into five `name: value` lines and puts
 * them on the clipboard. A toast tells how it went, and a failed copy is also logged rather than
 * thrown to the caller.
 */
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { writeClipboardText } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { RecordDetail } from '../../stores/recordDetail'

/** Copies what support needs to find a record. */
export async function copyIssueReport({ taskId, grantId }: RecordDetail, title: string): Promise<void> {
  const { user } = useAuthStore()
  const { isEnterpriseContext, currentEnterpriseAccountId } = useAccountContextStore()
  // The account falls through empty strings as well as missing values, while a `grantId` counts
  // unless it is undefined, and then replaces the task id.
  const lines = [
    `account: ${user?.username || user?.email || user?.phone || user?.id || 'unknown'}`,
    `region: ${getCurrentRegion()}`,
    `accountContext: ${isEnterpriseContext ? `enterprise:${currentEnterpriseAccountId ?? 'unknown'}` : 'personal'}`,
    grantId === undefined ? `taskId: ${taskId}` : `grantId: ${grantId}`,
    `taskName: ${title}`,
  ]
  try {
    await writeClipboardText(lines.join('\n'))
    toast.success(t('transTaskPage.issueReportCopied'))
  } catch (error) {
    console.error('[TaskDetailView] failed to copy the issue report', error)
    toast.error(t('utils.copy.copyFailed'))
  }
}
