/*
 * Lets a presenter open, look up and end a share, and lets viewers find and join it by its code.
 * Presenter calls start from a task that must belong to the caller, while viewer calls go through
 * ofShare and need only a sign-in and a known code. Whether a share is over is judged on the
 * result of updateStatus, not on a status read earlier. Two more calls list the summary languages
 * of a record for its audience.
 */
import * as calls from '../../../src/shared/service/share'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Answer, Call, Handler, Routes } from '../http'
import { invalid, NO_SUCH_RECORD, ofRecord } from '../records/access'
import { endTask } from '../records/removal'
import { summariesForAudience } from '../records/summaries'
import { hostSession, ownerEndpoints, publicSession } from '../share/sessions'
import {
  allShares,
  endShare,
  hasEnded,
  openShare,
  type Share,
  stopPresenting,
  updateStatus,
} from '../share/shares'
import { issueTicket } from '../share/tickets'
import type { User, World } from '../world'

const NO_SUCH_SHARE = { code: calls.ShareErrorCode.INVALID, msg: 'This share does not exist' }
const JOIN_REFUSED = { code: calls.ShareErrorCode.JOIN_REFUSED, msg: 'This share has ended' }

/** Presentations: their presenter's share, and the way in for viewers. */
export function shareRoutes(world: World): Routes {
  // Takes an id from a body or a path, as number or text. A missing task and one of another user
  // both give undefined, so callers treat them alike.
  function taskOf(user: User, id: unknown) {
    const task = world.tasks.get(Number(id))
    return task?.owner.userId === user.id ? task : undefined
  }

  // The share added last among the user's own that has not ended. Ownership is tested first, so
  // looking for it does not update the status of other people's shares.
  const currentShare = (user: User): Share | undefined =>
    [...allShares(world).values()].findLast(
      (share) => taskOf(user, share.taskId) && !hasEnded(updateStatus(world, share)),
    )

  // Wraps a handler for calls that name a share by its code. It does not ask who owns the share,
  // because viewers are other users; the handler gets the user to tell them apart.
  const ofShare = <Given extends Call<unknown, 'code', never>, Data>(
    handler: (share: Share, call: Given, user: User) => NoInfer<Answer<Data>>,
  ): Handler<Given, Data> =>
    signedIn<Given, Data>(world, (call, user) => {
      const share = allShares(world).get(call.params.code)
      return share ? handler(share, call, user) : NO_SUCH_SHARE
    })

  // An ended share can still be resolved, which reports its status, but joining it is refused and
  // issues no ticket.
  return serve(calls, {
    'POST /speech_share/session': signedIn(world, (call, user) => {
      const task = taskOf(user, call.body.taskId)
      // Covers a missing or foreign task, one that is no presentation and one that has ended; a
      // paused presentation passes.
      if (!task?.isPresentation || task.state === 'ended')
        return invalid('This task is no running presentation')
      return { data: hostSession(world, openShare(world, task), call.base) }
    }),
    'GET /speech_share/session/current': signedIn(world, (call, user) => {
      const share = currentShare(user)
      return { data: share ? hostSession(world, share, call.base) : null }
    }),
    'DELETE /speech_share/session/current': signedIn(world, (_call, user) => {
      const share = currentShare(user)
      // Without a current share nothing is ended and the answer is still true, so the call can be
      // repeated.
      if (share) endShare(world, share, 'host_ended')
      return { data: true }
    }),
    'POST /speech_share/host/tasks/{id}/finalize': signedIn(world, (call, user) => {
      const task = taskOf(user, call.params.id)
      if (!task) return NO_SUCH_RECORD
      endTask(task, 'task_already_completed', 'The task has already ended')
      // Stops the presentation with an empty body, since this call passes on nothing from the
      // client.
      stopPresenting(world, task, {})
      return { data: true }
    }),

    'GET /speech_share/public/session/{code}/resolve': ofShare((share, call) => ({
      data: { ...ownerEndpoints(call.base), status: updateStatus(world, share) },
    })),
    'POST /speech_share/public/session/{code}/join': ofShare((share, call, user) =>
      hasEnded(updateStatus(world, share))
        ? JOIN_REFUSED
        : { data: { ...ownerEndpoints(call.base), ...issueTicket(world, share, user.id) } },
    ),
    'GET /speech_share/public/session/{code}': ofShare((share, _call, user) => ({
      data: publicSession(world, share, user.id),
    })),

    'GET /speech_share/records/host/{id}/summary-languages': ofRecord(world, (meeting) => ({
      data: summariesForAudience(world, meeting).map(({ lang }) => ({
        lang,
        supported: true,
        hasAiResult: true,
      })),
    })),
    'POST /speech_share/records/host/{id}/summary-batch': ofRecord(world, (meeting) => ({
      data: summariesForAudience(world, meeting).map(({ lang }) => lang),
    })),
  })
}
