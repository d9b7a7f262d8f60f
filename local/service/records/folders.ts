/*
 * Keeps the folders that users file their records in, and answers the calls that list, add, change
 * and delete them. All owners share one map and one id counter in the world, so a lookup on behalf
 * of a caller goes through the owner filter first. A record holds only the id of its folder, which
 * is why deleting a folder also has to touch the records.
 */
import * as calls from '../../../src/shared/service/records'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Refusal, type Routes } from '../http'
import type { TaskOwner } from '../live/task'
import type { World } from '../world'
import { invalid, ownerOf } from './access'
import { isSameOwner } from './meetings'
import { allChanges, changeRecord } from './record'

const MAX_FOLDERS = 50
const MAX_NAME_LENGTH = 50

export const NO_SUCH_FOLDER: Refusal = { code: 404, msg: 'This folder no longer exists' }

export const isName = (value: unknown): boolean => text(value) !== '' && text(value).length <= MAX_NAME_LENGTH

export const allFolders = (world: World) =>
  world.area('record folders', () => ({
    nextId: 1,
    byId: new Map<number, calls.TaskFolder & { owner: TaskOwner }>(),
  }))

export const foldersOf = (world: World, owner: TaskOwner) =>
  [...allFolders(world).byId.values()].filter((folder) => isSameOwner(folder.owner, owner))

export const findFolder = (world: World, owner: TaskOwner, id: number) =>
  foldersOf(world, owner).find((folder) => folder.id === id)

/**
 * Checks neither the name nor the number of folders; the route does both beforehand. The stored
 * copy carries the owner, the returned one does not.
 */
export function addFolder(
  world: World,
  owner: TaskOwner,
  { name, icon }: calls.FolderFields,
): calls.TaskFolder {
  const folders = allFolders(world)
  const folder = { id: folders.nextId, name: text(name), icon }
  folders.nextId += 1
  folders.byId.set(folder.id, { ...folder, owner })
  return folder
}

export const folderRoutes = (world: World): Routes =>
  serve(calls, {
    'GET /trans_task_folder/list': signedIn(world, (call, user) => ({
      data: foldersOf(world, ownerOf(call, user)).map(({ id, name, icon }) => ({ id, name, icon })),
    })),
    'POST /trans_task_folder': signedIn(world, (call, user) => {
      const owner = ownerOf(call, user)
      if (!isName(call.body.name)) return invalid('Invalid folder name')
      // The fiftieth folder is accepted and the next one refused.
      if (foldersOf(world, owner).length >= MAX_FOLDERS) return invalid('Too many folders')
      return { data: addFolder(world, owner, call.body) }
    }),
    'PUT /trans_task_folder/{id}': signedIn(world, (call, user) => {
      const folder = findFolder(world, ownerOf(call, user), Number(call.params.id))
      if (!folder) return NO_SUCH_FOLDER
      if (!isName(call.body.name)) return invalid('Invalid folder name')
      // The lookup hands out the stored object itself, so assigning to it is the whole update.
      Object.assign(folder, { name: text(call.body.name), icon: call.body.icon })
      return { data: true }
    }),
    'DELETE /trans_task_folder/{id}': signedIn(world, (call, user) => {
      const folder = findFolder(world, ownerOf(call, user), Number(call.params.id))
      if (!folder) return NO_SUCH_FOLDER
      allFolders(world).byId.delete(folder.id)
      // Without this the records would keep pointing at a folder that is gone and stay out of the
      // unfiled list. Setting a key that the map already has is harmless while looping over it.
      for (const [id, { folderId }] of allChanges(world)) {
        if (folderId === folder.id) changeRecord(world, id, { folderId: null })
      }
      return { data: true }
    }),
  })
