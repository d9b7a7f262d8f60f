/** Keeps a live call through lost connections and server moves. What follows what stands in the phases. */
import { watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { watchLineReturn } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import type { ConnectHost } from './connection'
import type { Ending } from './ending'
import { CALL_PHASES, LOST_PHASES } from './phases'
import { askForSession, isOver } from './polling'
import type { HostState } from './state'

const FIRST_TRY_MS = 1000
const NEXT_TRY_MS = 3000
const START_WAIT_MS = 8000
/** Longer than another device needs to take a call back that it has just lost. */
const TAKEN_BACK_WITHIN_MS = 5000

export function createRecovery(host: HostState, connect: ConnectHost, ending: Ending): void {
  const { runtime, session } = host
  let wasEndedOrderly = false
  /** When a line that the service had ended was there again at the first try. */
  let takenBackAt = 0

  function loseLine(): void {
    // Nobody could say which call to go on with.
    if (host.isAt('live') && runtime.taskId === null) ending.giveUp()
    else host.apply('lineLost')
  }

  /**
   * A service may end the line because another device has taken the call up, and not say so. Taken back, it is lost
   * again at once only to a device on which the host has just asked for it, and stays there: else the two would go
   * on taking it from each other. A service that moves its lines or starts anew ends them further apart.
   */
  function onSocketClosed(isOrderly: boolean): void {
    wasEndedOrderly = isOrderly && host.isAt('live')
    const isContested = wasEndedOrderly && Date.now() - takenBackAt < TAKEN_BACK_WITHIN_MS
    if (!isContested) return loseLine()
    const call = session.value
    ending.letGo()
    host.callInTheWay.value = call
  }

  const waitIn = (phase: 'lost' | 'resting' | 'unreachable', delayMs: number): void =>
    host.during([phase], () => steadyTimers.after(delayMs, () => host.apply('due')))

  host.during(LOST_PHASES, () => {
    runtime.connectionState = 'connecting'
    // What hangs was asked for on the old line.
    return watchLineReturn(() => {
      host.apply('lineReturned')
      host.apply('due')
    })
  })
  waitIn('lost', FIRST_TRY_MS)
  waitIn('resting', NEXT_TRY_MS)
  waitIn('unreachable', NEXT_TRY_MS)
  // Success is not seen here: the confirmed start is an event of its own.
  host.during(['returning'], () => {
    const visit = createLatest()
    const isCurrent = visit.hold()
    let callOff: (() => void) | undefined
    const fail = (): unknown => isCurrent() && host.apply('failed')
    void connect(isCurrent, runtime.taskId ?? undefined).then((isOpen) => {
      if (!isOpen) fail()
      else if (isCurrent()) callOff = steadyTimers.after(START_WAIT_MS, fail)
    })
    return () => {
      visit.cancel()
      callOff?.()
    }
  })
  host.during(['asking', 'resting', 'unreachable', 'probing'], runtime.disconnect)
  host.during(['asking', 'probing'], () => {
    const visit = createLatest()
    const isCurrent = visit.hold()
    void askForSession().then((answer) => {
      if (!isCurrent()) return
      if (isOver(answer, session.value?.callCode)) ending.giveUp()
      else host.apply(answer ? 'goesOn' : 'unanswered')
    })
    return visit.cancel
  })

  host.during(['live'], () => {
    takenBackAt = wasEndedOrderly ? Date.now() : 0
    wasEndedOrderly = false
  })
  host.during(CALL_PHASES, () => void (wasEndedOrderly = false))
  // Another device leaves the service within reach.
  host.during(['asking'], () => void (wasEndedOrderly = false))
  runtime.setOnSocketClosed(onSocketClosed)
  runtime.setOnMigration(loseLine)
  watch(
    () => runtime.errorReason,
    (reason) => {
      if (reason === null || host.stage.value !== 'live') return
      // Also outside a recovery, or the same error would pass unnoticed in the next one.
      runtime.errorReason = null
      if (host.isAt('returning')) host.apply('failed')
    },
    { flush: 'sync' },
  )
}
