/** Listing, finding, filing and deleting a user's records. */
import * as calls from '../../../src/shared/service/records'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Answer, type AnyCall, type Routes } from '../http'
import type { TaskOwner } from '../live/task'
import type { User, World } from '../world'
import { invalid, meetingFor, ofRecord, ownerOf, pageOf } from './access'
import { findFolder, isName, NO_SUCH_FOLDER } from './folders'
import { findMeeting, meetingsOf } from './meetings'
import { changeRecord, listedRecord, matchesKeyword } from './record'
import { removeRecord } from './removal'

const RECENT = 4
const MAX_METADATA_IDS = 100

/**
 * The routes share three helpers: one lists the caller's records, one applies a change to a set of
 * them, and one checks edited fields before it hands over to the second. Routes for a single
 * record reach the same code with a list of one id.
 */
export function libraryRoutes(world: World): Routes {
  // The owner is a user together with a workspace, so the lists below show just the space that the
  // call comes from, the newest first.
  const recordsOf = (call: AnyCall, user: User) =>
    meetingsOf(world, ownerOf(call, user)).map((meeting) => listedRecord(world, meeting))

  /** Nothing changes unless every record is the caller's. */
  function forAll(owner: TaskOwner, ids: number[], change: (id: number) => void): Answer {
    // All ids are looked up before the first change is made. With one own id and one of somebody
    // else, the refusal for the second comes back and the first stays as it was. An empty list
    // succeeds without doing anything.
    const refusal = ids.map((id) => meetingFor(world, owner, id)).find((found) => 'code' in found)
    if (refusal) return refusal
    ids.forEach(change)
    return { data: true }
  }

  function update(
    owner: TaskOwner,
    ids: number[],
    fields: Pick<calls.TransTask, 'name' | 'starred' | 'folderId'>,
  ) {
    const { name, starred, folderId } = fields
    if (name !== undefined && !isName(name)) return invalid('Invalid name')
    // Null passes unchecked because it takes the records out of their folder. A number has to be a
    // folder of the same owner.
    if (typeof folderId === 'number' && !findFolder(world, owner, folderId)) return NO_SUCH_FOLDER
    // Fields that were left out must not appear as keys: `changeRecord` spreads what it gets over
    // the stored changes, so an undefined name would wipe the one already there.
    return forAll(owner, ids, (id) =>
      changeRecord(world, id, {
        ...(name !== undefined && { name: text(name) }),
        ...(starred !== undefined && { starred }),
        ...(folderId !== undefined && { folderId }),
      }),
    )
  }

  return serve(calls, {
    'GET /trans_task/page': signedIn(world, (call, user) => {
      // Filed records are left out before paging, so a page is filled with unfiled ones.
      const unfiled = recordsOf(call, user).filter(({ folderId }) => folderId === null)
      return { data: pageOf(unfiled, call.query) }
    }),
    'GET /trans_task/search': signedIn(world, (call, user) => {
      const keyword = text(call.query.get('keyword'))
      const found = meetingsOf(world, ownerOf(call, user)).filter((one) =>
        matchesKeyword(world, one, keyword),
      )
      // Paging works on the meetings, and only those on the page are turned into records for the
      // answer.
      const page = pageOf(found, call.query)
      return { data: { ...page, records: page.records.map((meeting) => listedRecord(world, meeting)) } }
    }),
    'GET /trans_task/recent': signedIn(world, (call, user) => ({
      data: recordsOf(call, user).slice(0, Number(call.query.get('limit') ?? RECENT)),
    })),
    'GET /trans_task/list_by_folder': signedIn(world, (call, user) => ({
      data: recordsOf(call, user).filter(({ folderId }) => folderId === Number(call.query.get('folderId'))),
    })),
    'GET /trans_task/list_starred': signedIn(world, (call, user) => ({
      data: recordsOf(call, user).filter(({ starred }) => starred),
    })),
    'GET /trans_task/{id}/title_status': ofRecord(world, (meeting) => {
      const { id, name, useCustomName, endTime, updateTime, status } = listedRecord(world, meeting)
      // A title may still come while the meeting runs. Once it has ended, an empty topic means
      // there is none to wait for.
      const autoTitleEnabled = !meeting.endedAt || meeting.topic !== ''
      return { data: { id, name, useCustomName, autoTitleEnabled, endTime, updateTime, status } }
    }),
    // The client deletes the sound of a missing task, so only one that was here and is gone counts as that.
    'POST /trans_task/recording_metadata': signedIn(world, ({ body }, user) => {
      // Repeated ids are dropped first, so the limit counts different records.
      const ids = [...new Set(body.ids)]
      if (ids.length > MAX_METADATA_IDS) return invalid('Too many records')
      // Compares the user alone, not the workspace, so the tasks come from all of the user's
      // workspaces.
      const tasks = ids
        .flatMap((id) => findMeeting(world, id) ?? [])
        .filter(({ owner }) => owner.userId === user.id)
        .map((meeting) => listedRecord(world, meeting))
      // Ids are given out in rising order, so one below `nextTaskId` that finds nothing was here
      // once. If the next id is 15, a deleted 14 is missing and 20 is not. A record of another
      // user still exists, so it appears in neither list.
      return {
        data: { tasks, missingIds: ids.filter((id) => id < world.nextTaskId && !findMeeting(world, id)) },
      }
    }),

    'PUT /trans_task/{id}': ofRecord(world, ({ id, owner }, { body }) => update(owner, [id], body)),
    'PUT /trans_task/{id}/rename': ofRecord(world, ({ id, owner }, { body }) => update(owner, [id], body)),
    'PUT /trans_task/{id}/star': ofRecord(world, ({ id, owner }, { body }) => update(owner, [id], body)),
    'PUT /trans_task/{id}/move': ofRecord(world, ({ id, owner }, { body }) => update(owner, [id], body)),
    'PUT /trans_task/batch/star': signedIn(world, (call, user) =>
      update(ownerOf(call, user), call.body.ids, { starred: call.body.starred }),
    ),
    'PUT /trans_task/batch/move': signedIn(world, (call, user) =>
      update(ownerOf(call, user), call.body.ids, { folderId: call.body.folderId }),
    ),
    'DELETE /trans_task/{id}': ofRecord(world, ({ id }) => {
      removeRecord(world, id)
      return { data: true }
    }),
    'DELETE /trans_task/batch': signedIn(world, (call, user) =>
      forAll(ownerOf(call, user), call.body.ids, (id) => removeRecord(world, id)),
    ),
  })
}
