import {
  createFolder,
  deleteFolder,
  type FolderFields,
  getFolders,
  updateFolder,
} from '@shared/service/records'
import { callService } from '@/core/http'

export const folderApi = {
  getList: () => callService(getFolders),
  create: (body: FolderFields) => callService(createFolder, { body }),
  update: (id: number, body: FolderFields) => callService(updateFolder, { path: { id }, body }),
  /** Its caller tells of a failure: a folder that is gone already is none. */
  delete: (id: number) => callService(deleteFolder, { path: { id } }, { showError: false }),
}
