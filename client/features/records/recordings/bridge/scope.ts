import type { RecordingListRow, RecordingScope } from '@shared/desktop/recordings'

/** An organisation's account id; null is the personal workspace. */
export type WorkspaceId = string | number | null

export const isSameScope = (a: RecordingScope | null, b: RecordingScope | null): boolean =>
  a?.userId === b?.userId && a?.region === b?.region

/** The service writes account ids as numbers or as text. */
export const workspaceKey = (id: WorkspaceId | undefined): string => String(id ?? 'personal')

export const isInWorkspace = (row: RecordingListRow, id: WorkspaceId | undefined): boolean =>
  workspaceKey(row.workspaceId) === workspaceKey(id)
