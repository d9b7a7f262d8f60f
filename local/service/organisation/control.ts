/** Seats are not sold by the client, so whoever tries it gives them out here. */
import * as v from 'valibot'
import type { Routes } from '../http'
import { invalid } from '../records/access'
import { membershipsOf } from '../workspaces'
import type { World } from '../world'

/**
 * The term falls back to one month when it is left out; a number other than 1 or 12 fails the
 * check.
 */
const SeatOrder = v.object({ target: v.string(), months: v.optional(v.picklist([1, 12]), 1) })

export const seatControlRoutes = (world: World): Routes => ({
  'POST /_local/seat': ({ body }) => {
    const { success, output } = v.safeParse(SeatOrder, body)
    if (!success) return invalid('Name a target, and a term of 1 or 12 months')
    // Someone may belong to several organisations. The last membership without a seat is taken, so
    // repeated calls give seats to one after another.
    const seatless = membershipsOf(world, world.userId(output.target)).findLast(({ member }) => !member.seat)
    if (!seatless) return invalid('No member without a seat has this address')
    // The first period counts from this moment.
    seatless.member.seat = {
      startedAt: Date.now(),
      creditMonth: output.months,
      isPaused: false,
      renewNext: true,
    }
    return {}
  },
})
