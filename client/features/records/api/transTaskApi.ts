/** The service's calls about stored tasks. Each sends one request; nothing is kept or retried here. */
import type { BodyOf } from '@shared/service/contract'
import * as calls from '@shared/service/records'
import {
  type ChineseScript,
  getTask,
  saveChineseScript,
  stopTask,
  type StopTaskOptions,
} from '@shared/service/task'
import { isApp } from '@/core/platform'
import { callService, type ServiceCallOptions as Options } from '@/core/http'

export const RECENT_PAGE_SIZE = 4

/**
 * Methods without an `options` parameter leave error notices to the defaults of `callService`,
 * apart from `setChineseScript` and `exportTask`, which choose for themselves.
 */
export const transTaskApi = {
  getPage: (page: number, size: number) => callService(calls.getTaskPage, { query: { page, size } }),
  search: (page: number, size: number, keyword: string) =>
    callService(calls.searchTasks, { query: { page, size, keyword } }),
  // Passing undefined as `limit` keeps the default of 4 while still handing on `options`.
  getRecent: (limit = RECENT_PAGE_SIZE, options?: Options) =>
    callService(calls.getRecentTasks, { query: { limit } }, options),
  getByFolder: (folderId: number) => callService(calls.getFolderTasks, { query: { folderId } }),
  getStarred: () => callService(calls.getStarredTasks),
  // Sends the request that `getTask` describes, but with its `answer` replaced by `transTask`. The
  // spread makes a copy, so other users of `getTask` keep the original answer.
  getTransTaskById: (id: number, options?: Options) =>
    callService({ ...getTask, answer: calls.transTask }, { path: { id } }, options),
  // Also serves to learn that a live task is over: `hasEnded` in `connectRecords` compares the
  // returned `status` with `COMPLETED`.
  getTaskTitleStatus: (id: number, options?: Options) =>
    callService(calls.getTaskTitleStatus, { path: { id } }, options),
  // The ids travel in the body although this is a read.
  getRecordingMetadata: (ids: number[], options?: Options) =>
    callService(calls.getRecordingMetadata, { body: { ids } }, options),

  rename: (id: number, name: string) => callService(calls.renameTask, { path: { id }, body: { name } }),
  // Flips nothing, despite its name: `starred` is the state to set, so a repeated call asks for
  // the same state again.
  toggleStar: (id: number, starred: boolean) =>
    callService(calls.starTask, { path: { id }, body: { starred } }),
  batchToggleStar: (ids: number[], starred: boolean) =>
    callService(calls.starTasks, { body: { ids, starred } }),
  // A null `folderId` is put into the body as null; the type makes callers state it rather than
  // leave it out.
  moveToFolder: (id: number, folderId: number | null) =>
    callService(calls.moveTask, { path: { id }, body: { folderId } }),
  batchMoveToFolder: (ids: number[], folderId: number | null) =>
    callService(calls.moveTasks, { body: { ids, folderId } }),
  delete: (id: number, options?: Options) => callService(calls.deleteTask, { path: { id } }, options),
  batchDelete: (ids: number[], options?: Options) =>
    callService(calls.deleteTasks, { body: { ids } }, options),
  update: (id: number, body: BodyOf<typeof calls.updateTask>) =>
    callService(calls.updateTask, { path: { id }, body }),
  stop: (id: number, body?: StopTaskOptions) => callService(stopTask, { path: { id }, body }),
  // Shows no notice when it fails, so telling the user is left to the caller.
  setChineseScript: (
    id: number,
    chineseScript: ChineseScript,
    accountContextSnapshot?: Options['accountContextSnapshot'],
  ) =>
    callService(
      saveChineseScript,
      { path: { id }, body: { chineseScript } },
      { accountContextSnapshot, showError: false },
    ),

  updateDetailSpeaker: (id: number, speakerId: string, body: BodyOf<typeof calls.updateDetailSpeaker>) =>
    callService(calls.updateDetailSpeaker, { path: { id, speakerId }, body }),
  // The path picks one paragraph by its order and the body names the speaker for it, whereas
  // `updateDetailSpeaker` picks a speaker in the path.
  updateDetailParagraphSpeaker: (id: number, paragraphOrder: number, body: { speakerId: string }) =>
    callService(calls.updateDetailParagraphSpeaker, { path: { id, paragraphOrder }, body }),
  confirmParagraphEdits: (id: number, body: calls.ParagraphEdits) =>
    callService(calls.confirmParagraphEdits, { path: { id }, body }),
  confirmSpeakerEdits: (id: number, body: BodyOf<typeof calls.confirmSpeakerEdits>) =>
    callService(calls.confirmSpeakerEdits, { path: { id }, body }),

  /** An app has a dialog that tells of a failure. */
  exportTask: (id: number, body: calls.TaskExportRequest, signal?: AbortSignal) =>
    callService(calls.exportTask, { path: { id }, body }, { showError: !isApp(), signal }),
  // Chooses by task and target language through the query, whereas `getTaskAnalysisById` sends the
  // id alone.
  getAnalysisByTaskId: (taskId: number, tgtLang: string) =>
    callService(calls.getAnalysisByLanguage, { query: { taskId, tgtLang } }),
  getTaskAnalysisById: (id: number) => callService(calls.getAnalysis, { path: { id } }),
}
