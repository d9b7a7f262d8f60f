/*
 * Reports how much time a user, or the workspace that they act for, has used and has left. Every
 * route first settles whose books are meant with ownerOf, then reads the ledger or the credit and
 * shapes the result. The page, daily and summary routes share askedFor, so the same dates select
 * the same entries in all three.
 */
import * as calls from '../../../src/shared/service/usage'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Call, Routes } from '../http'
import { invalid, ownerOf, pageOf } from '../records/access'
import { findMeeting } from '../records/meetings'
import { listedRecord } from '../records/record'
import { creditOf } from '../usage/credit'
import { deductedSeconds, groupByDay, selectUsage, totalSeconds, type UsageEntry } from '../usage/ledger'
import type { User, World } from '../world'

/**
 * An entry outlives its meeting: once the meeting is gone, the record is marked as deleted and has
 * no name, but its times still count.
 */
function usageRecord(world: World, entry: UsageEntry): calls.UsageRecord {
  const meeting = findMeeting(world, entry.taskId)
  // An organisation's books hold no titles: its members' clients ask for their own.
  const record = meeting && entry.owner.workspace === null ? listedRecord(world, meeting) : null
  return {
    usageId: entry.taskId,
    transTaskId: entry.taskId,
    taskStartTime: entry.startedAt,
    rawDuration: Math.round(entry.rawSeconds),
    billingMultiplier: entry.multiplier,
    deductTime: deductedSeconds(entry),
    ...(record && { taskName: record.name, taskUseCustomName: record.useCustomName }),
    taskDeleted: !meeting,
    taskModeCode: entry.modeCode,
    taskScenarioCode: entry.scenarioCode ?? null,
  }
}

export function usageRoutes(world: World): Routes {
  // A missing date leaves that end open: from 0, or up to Infinity. With neither, everything of
  // the owner is selected.
  const askedFor = (call: Call<unknown, never, 'startDate' | 'endDate'>, user: User): UsageEntry[] =>
    selectUsage(world, {
      ...ownerOf(call, user),
      from: Number(call.query.get('startDate') ?? 0),
      to: Number(call.query.get('endDate') ?? Infinity),
    })

  return serve(calls, {
    'GET /user_time_credit/statistics': signedIn(world, (call, user) => {
      const { total, used, left } = creditOf(world, ownerOf(call, user))
      return { data: { totalUsedTime: used, availableTime: left, currentMonthTotalTime: total } }
    }),

    'GET /credit_usage/my/page': signedIn(world, (call, user) => {
      const entries = askedFor(call, user)
      const page = pageOf(entries, call.query)
      // Adds up all selected entries and not just those on the page: with 45 entries and 20 on a
      // page, the total covers 45. When it isn't asked for, the value is false and the spread
      // below adds nothing.
      const summary = call.query.get('includeSummary') === 'true' && {
        totalDeductTime: totalSeconds(entries),
      }
      const records = page.records.map((entry) => usageRecord(world, entry))
      return { data: { ...page, records, ...(summary && { summary }) } }
    }),

    'GET /credit_usage/my/daily': signedIn(world, (call, user) => {
      try {
        // The zone decides the date: 23:30 UTC already belongs to the next day in Berlin.
        const byDay = groupByDay(askedFor(call, user), call.query.get('timeZone') ?? 'UTC')
        const days = [...byDay].map(([date, entries]) => ({
          date,
          totalDeductTime: totalSeconds(entries),
          recordCount: entries.length,
        }))
        return { data: { days } }
      } catch (error) {
        // A zone name that the runtime doesn't know raises a RangeError, which is the client's
        // mistake. Other errors must go on, or they would be reported as a bad zone.
        if (error instanceof RangeError) return invalid('Unknown time zone')
        throw error
      }
    }),

    'GET /credit_usage/my/summary': signedIn(world, (call, user) => ({
      data: {
        totalDeductTime: totalSeconds(askedFor(call, user)),
        ...(call.query.get('includeLifetimeTotal') === 'true' && {
          lifetimeTotal: totalSeconds(selectUsage(world, ownerOf(call, user))),
        }),
      },
    })),
  })
}
