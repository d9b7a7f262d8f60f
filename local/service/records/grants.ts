/** A grant lets a viewer read the record of somebody else's presentation, under a name of their own. */
import * as calls from '../../../src/shared/service/records'
import { signedIn, workspaceOf } from '../access'
import { serve } from '../contract'
import { text, type Answer, type Call, type Handler, type Routes } from '../http'
import type { World } from '../world'
import { invalid, NO_SUCH_RECORD, pageOf } from './access'
import { isName } from './folders'
import { findMeeting, type Meeting } from './meetings'
import { listedRecord, paragraphsOf } from './record'

/**
 * Holds ids and the viewer's own choices, no copy of the record, so whatever the presenter changes
 * shows through at the next read.
 */
export interface Grant {
  grantId: number
  taskId: number
  /** The viewer. */
  userId: string
  targetLang: string
  /**
   * Unset until the viewer renames the record; until then the presenter's title is shown.
   */
  name?: string
}

/**
 * Withdrawing marks the task rather than deleting grants, so one entry hides the record from all
 * its viewers at once.
 */
export const allGrants = (world: World) =>
  world.area('record grants', () => ({
    nextId: 1,
    byId: new Map<number, Grant>(),
    /** Tasks whose presenter has stopped sharing them. */
    withdrawnTaskIds: new Set<number>(),
  }))

/** A viewer has one grant a task, however often this is asked. */
export function grantRecord(world: World, taskId: number, userId: string, targetLang: string): Grant {
  const grants = allGrants(world)
  // Task and viewer together identify a grant. Asking again with another target language returns
  // the first grant, with its first language.
  const known = [...grants.byId.values()].find((one) => one.taskId === taskId && one.userId === userId)
  if (known) return known
  const grant = { grantId: grants.nextId, taskId, userId, targetLang }
  grants.nextId += 1
  grants.byId.set(grant.grantId, grant)
  return grant
}

/**
 * Nothing comes back when sharing was withdrawn or the presenter's record was deleted, though the
 * grant itself is still stored.
 */
const sharedMeeting = (world: World, { taskId }: Grant): Meeting | undefined =>
  allGrants(world).withdrawnTaskIds.has(taskId) ? undefined : findMeeting(world, taskId)

/** For calls about the grant `{grantId}` of the caller's. */
export function ofGrant<Given extends Call<unknown, 'grantId', never>, Data>(
  world: World,
  handler: (meeting: Meeting, grant: Grant, call: Given) => NoInfer<Answer<Data> | Promise<Answer<Data>>>,
): Handler<Given, Data> {
  return signedIn<Given, Data>(world, (call, user) => {
    // An id that is no number becomes NaN, which finds no grant and ends in the same refusal as an
    // unknown one.
    const grant = allGrants(world).byId.get(Number(call.params.grantId))
    // A grant of another user, a withdrawn one and one whose record is gone all get the same
    // answer, so the caller can't tell them apart.
    const meeting = grant?.userId === user.id && sharedMeeting(world, grant)
    return meeting ? handler(meeting, grant, call) : NO_SUCH_RECORD
  })
}

export function sharedRecord(world: World, meeting: Meeting, grant: Grant): calls.SharedRecord {
  const source = listedRecord(world, meeting)
  const { creditTime, startTime, endTime, createTime, targetLangList, diarizationEnabled } = source
  // The viewer's name comes first, then the presenter's title, which may be empty. The custom name
  // flag below is true for either of them.
  const name = grant.name ?? source.name
  return {
    grantId: grant.grantId,
    sourceTaskId: meeting.id,
    name,
    useCustomName: Boolean(name),
    creditTime,
    startTime,
    endTime,
    createTime,
    targetLang: grant.targetLang,
    targetLangList,
    scenarioCode: 'speech_share',
    chineseScript: meeting.chineseScript,
    diarizationEnabled,
    capabilities: { canExport: true },
  }
}

export const grantRoutes = (world: World): Routes =>
  serve(calls, {
    // Shared records are kept in the viewer's own space.
    'GET /speech_share/records/page': signedIn(world, (call, user) => {
      // The map keeps the order in which grants were made, so reversing it puts the latest first.
      // Paging comes after the filtering, so hidden grants leave no gaps in a page.
      const records = [...allGrants(world).byId.values()].toReversed().flatMap((grant) => {
        const meeting = grant.userId === user.id && !workspaceOf(call) && sharedMeeting(world, grant)
        return meeting ? [sharedRecord(world, meeting, grant)] : []
      })
      return { data: pageOf(records, call.query) }
    }),
    'GET /speech_share/records/{grantId}': ofGrant(world, (meeting, grant) => ({
      data: { ...sharedRecord(world, meeting, grant), ...paragraphsOf(world, meeting) },
    })),
    'PUT /speech_share/records/{grantId}/rename': ofGrant(world, (meeting, grant, { body }) => {
      if (!isName(body.name)) return invalid('Invalid name')
      // The grant is the stored object, so this keeps the name for later calls and leaves the
      // presenter's title alone.
      grant.name = text(body.name)
      return { data: sharedRecord(world, meeting, grant) }
    }),
    'DELETE /speech_share/records/{grantId}': ofGrant(world, (_meeting, grant) => ({
      data: allGrants(world).byId.delete(grant.grantId),
    })),
  })
