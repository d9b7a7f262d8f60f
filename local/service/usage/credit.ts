/** How much interpretation somebody may have: a person by the settings, a member by their usage limit. */
import { USAGE_LIMIT_HOURS } from '../../../src/shared/service/organisation'
import type { TaskOwner } from '../live/task'
import { allOrganisations, findMember } from '../organisation/model'
import { currentPeriod } from '../organisation/seatPeriods'
import { giftedSeconds } from '../referral'
import { purseOf, type World } from '../world'
import { selectUsage, totalSeconds } from './ledger'

/** In whole seconds. */
export interface Credit {
  total: number
  used: number
  left: number
}

const credit = (total: number, used: number): Credit => ({ total, used, left: Math.max(0, total - used) })

export function creditOf(world: World, { userId, workspace }: TaskOwner): Credit {
  for (const organisation of allOrganisations(world)) {
    const member = findMember(organisation, workspace)
    if (!member) continue
    const hours = member.usageLimit ?? organisation.usageLimit ?? USAGE_LIMIT_HOURS.usual
    // Without a seat, the months count from the day of joining.
    const { from } = currentPeriod(member.seat ?? { startedAt: member.joinedAt })
    return credit(hours * 3600, totalSeconds(selectUsage(world, { workspace, from })))
  }
  const total = world.settings.creditSeconds + giftedSeconds(world, userId)
  return credit(total, Math.round(world.used(purseOf(userId, workspace))))
}
