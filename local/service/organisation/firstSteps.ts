/** The checklist of a new organisation: two steps that the service sees done, three that clients report. */
import * as calls from '../../../src/shared/service/organisation'
import { serve } from '../contract'
import type { Routes } from '../http'
import { invalid } from '../records/access'
import { selectUsage } from '../usage/ledger'
import type { World } from '../world'
import type { Organisation } from './model'
import { asAdministrator } from './rights'

/**
 * The two other steps are missing here on purpose of the check below: they are read from the
 * organisation's state, and a client cannot claim them.
 */
const REPORTED_TASKS = ['switchWorkspace', 'setupKnowledgeBase', 'viewUsage']

/**
 * The first two steps are worked out anew at each call and are stored nowhere, so they can become
 * undone: pausing the only seated member takes inviteAndSubscribe off the list again.
 */
function completedTasks(world: World, organisation: Organisation): string[] {
  const { members, formerMembers, acknowledgedTasks } = organisation
  // A seat of the owner's own does not count, nor does a paused one.
  const hasSeatedMember = members.some(
    ({ role, seat }) => role !== calls.EnterpriseMemberRole.OWNER && seat && !seat.isPaused,
  )
  // Former members are asked too, so the step stays done after the one who ran the first task has
  // left.
  const hasTask = [...members, ...formerMembers].some(
    ({ accountId }) => selectUsage(world, { workspace: String(accountId) }).length > 0,
  )
  return [
    ...(hasSeatedMember ? ['inviteAndSubscribe'] : []),
    ...(hasTask ? ['firstTask'] : []),
    ...acknowledgedTasks,
  ]
}

export function firstStepRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/getting_started': asAdministrator(world, (_call, { organisation }) => ({
      data: { completedTasks: completedTasks(world, organisation) },
    })),
    'PUT /enterprise/getting_started/tasks/{task}': asAdministrator(world, ({ params }, { organisation }) => {
      if (!REPORTED_TASKS.includes(params.task)) return invalid('This step cannot be reported')
      // Reporting a step twice stores it once, so the answer never lists it double.
      if (!organisation.acknowledgedTasks.includes(params.task))
        organisation.acknowledgedTasks.push(params.task)
      return { data: { completedTasks: completedTasks(world, organisation) } }
    }),
  })
}
