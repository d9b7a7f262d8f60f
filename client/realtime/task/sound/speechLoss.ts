/**
 * Speech that was meant for the service and never reached it. The user is told, once things are calm, and the text
 * says where it is missing.
 */
import { onScopeDispose, ref, watch } from 'vue'
import { isApp } from '@/core/platform'
import { UPLINK_PACING, uplinkHealth } from '../../line'
import type { MissedSpeech } from '../../results/records'
import type { TaskSession } from '../session'
import { isActioning } from '../status'
import { watchSleep } from './sleepWatch'

/** A healthy queue holds this much too. */
const NOTICEABLE_MS = UPLINK_PACING.CATCH_UP_START_MS
const NOTICE_MS = 10_000

/** `stuckMs` tells for how long the task's last connection has carried nothing. */
export function createSpeechLoss({ task, timers, notices, dialogs }: TaskSession, stuckMs: () => number) {
  const isUntold = ref(false)
  /** What is lost a moment after the gate has shut was said before. */
  let wasOpen = false
  /** Since the last sentence. */
  let isMissing = false
  let disconnectedMs = 0
  let lostAt: number | null = null
  let stopSleepWatch: (() => void) | undefined
  let wokeAt = 0

  function note(): void {
    if (!wasOpen) return
    isUntold.value = true
    isMissing = true
  }

  function takeMissedSpeech(): MissedSpeech | undefined {
    const missed = isMissing ? { disconnectedMs } : undefined
    isMissing = false
    disconnectedMs = 0
    return missed
  }

  function endOutage(): void {
    if (lostAt !== null) disconnectedMs += Date.now() - lostAt
    lostAt = null
  }

  function noteSleep(asleepMs: number): void {
    // A phone's app listens on while its page stands still.
    if (isApp()) return
    wokeAt = Date.now()
    // An outage counts all of its time by itself.
    if (lostAt !== null) return note()
    isMissing = true
    disconnectedMs += asleepMs
  }

  function endSleepWatch(): void {
    stopSleepWatch?.()
    stopSleepWatch = undefined
  }

  /** Answers whether there was a loss to tell. */
  function tell(): boolean {
    if (!isUntold.value) return false
    isUntold.value = false
    const isOnBanner = task.taskStatus.value === 'running' && uplinkHealth.value === 'dropped'
    const how = { manual: true, showClose: true, duration: NOTICE_MS }
    if (!isOnBanner) notices.show(notices.text('transRecord.uplinkDropped'), 'warning', how)
    return true
  }

  watch(
    task.speechGate,
    (gate) => {
      endSleepWatch()
      if (gate === 'open' || gate === 'holding') stopSleepWatch = watchSleep(timers, noteSleep)
      if (gate === 'open') wasOpen = true
      if (gate === 'expecting') wasOpen = false
      if (gate === 'holding') lostAt ??= Date.now()
      // Where no try has brought the line back, the task has waited for the person since.
      if (gate === 'open') endOutage()
      if (task.taskStatus.value !== 'starting') return
      // The text of the last task is gone.
      takeMissedSpeech()
      lostAt = null
    },
    { flush: 'sync' },
  )
  onScopeDispose(endSleepWatch)
  // Each phase clears the notices of the one before, so this waits for a phase that lasts. It also waits while
  // something else says that the line is lost.
  watch(
    () =>
      isUntold.value &&
      !isActioning(task.taskStatus.value) &&
      !task.isReconnecting() &&
      !dialogs.isPauseExplained() &&
      task.delayedEnds.size === 0,
    (isDue) => isDue && tell(),
  )

  return {
    note,
    tell,
    takeMissedSpeech,
    /** The line is back, or the person wants a pause or the end: then nothing more is missed. */
    endOutage,
    /** The person has gone, and the task with them: what it lost is no news, now or a moment later. */
    forget(): void {
      isUntold.value = false
      wasOpen = false
    },
    /** Sound was thrown away before it was sent. */
    noteDiscarded(audioMs: number): void {
      if (audioMs > NOTICEABLE_MS) note()
    },
    /** The connection is given up, and nothing has confirmed the sound that went into it last. */
    noteUnconfirmed(): void {
      endSleepWatch()
      // A ping from before a sleep has waited through it, and the sleep is counted already.
      const unansweredMs = Math.min(stuckMs(), Date.now() - wokeAt)
      // What a sleep has cost is told with the end of its connection.
      if (unansweredMs === 0 && !isMissing) return
      disconnectedMs += unansweredMs
      note()
    },
  }
}
