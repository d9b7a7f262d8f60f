/** Who may see a record: its owner, in the workspace where it was made. */
import { signedIn, workspaceOf } from '../access'
import type { Answer, AnyCall, Call, Handler, Refusal } from '../http'
import type { TaskOwner } from '../live/task'
import type { User, World } from '../world'
import { findMeeting, type Meeting } from './meetings'

export const NO_SUCH_RECORD: Refusal = { code: 404, msg: 'This record no longer exists', status: 404 }
const OTHER_WORKSPACE: Refusal = { code: 403, msg: 'This record belongs to another workspace', status: 403 }

/**
 * Has no `status`, unlike the two refusals above; only `code` tells of the error.
 */
export const invalid = (msg: string): Refusal => ({ code: 400, msg })

export const ownerOf = (call: AnyCall, user: User): TaskOwner => ({
  userId: user.id,
  workspace: workspaceOf(call),
})

/** Another account's record looks like one that doesn't exist. */
export function meetingFor(world: World, owner: TaskOwner, id: number): Meeting | Refusal {
  const meeting = findMeeting(world, id)
  // A missing record has no owner to match, so it takes the same way out as a stranger's. Only the
  // owner gets as far as learning of another workspace.
  if (meeting?.owner.userId !== owner.userId) return NO_SUCH_RECORD
  return meeting.owner.workspace === owner.workspace ? meeting : OTHER_WORKSPACE
}

/** For calls about the record `{id}` of the caller's. */
export function ofRecord<Given extends Call<unknown, 'id', never>, Data>(
  world: World,
  handler: (meeting: Meeting, call: Given, user: User) => NoInfer<Answer<Data> | Promise<Answer<Data>>>,
): Handler<Given, Data> {
  return signedIn<Given, Data>(world, (call, user) => {
    const found = meetingFor(world, ownerOf(call, user), Number(call.params.id))
    // Tells a refusal from a record by its `code`, so `Meeting` must not get a field of that name.
    return 'code' in found ? found : handler(found, call, user)
  })
}

const MAX_PAGE_SIZE = 100

/**
 * With 45 rows, page 3 of size 20 holds the last 5. Missing, unreadable or zero values give page 1
 * and size 20; negative ones become 1, and a size of 500 becomes 100. A page past the end is
 * empty.
 */
export function pageOf<Row>(rows: Row[], query: { get(name: 'page' | 'size'): string | null }) {
  const current = Math.max(1, Math.floor(Number(query.get('page')) || 1))
  const size = Math.min(MAX_PAGE_SIZE, Math.max(1, Math.floor(Number(query.get('size')) || 20)))
  const records = rows.slice((current - 1) * size, current * size)
  return { records, current, size, total: rows.length, pages: Math.ceil(rows.length / size) }
}
