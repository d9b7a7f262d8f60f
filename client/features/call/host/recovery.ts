/** Keeps a live call through lost connections and server moves, for as long as the service keeps it. */
import { watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { answerOr } from '@shared/util/time'
import type { ConnectHost } from './connection'
import type { Ending } from './ending'
import { askForSession, isOver } from './polling'
import type { HostState } from './state'

const FIRST_TRY_MS = 1000
const NEXT_TRY_MS = 3000
const START_WAIT_MS = 8000
/** The service is asked this often at the least, even while a try hangs. */
const WINDOW_MS = 600_000

export function createRecovery(host: HostState, connect: ConnectHost, ending: Ending): () => void {
  const { runtime, stage, session } = host
  const tries = createLatest()
  let isRecovering = false
  let tryTimer: ReturnType<typeof setTimeout> | undefined
  let windowTimer: ReturnType<typeof setInterval> | undefined
  let cutWaitShort: (() => void) | undefined

  function stop(): void {
    isRecovering = false
    tries.cancel()
    clearTimeout(tryTimer)
    clearInterval(windowTimer)
    cutWaitShort?.()
  }

  /** Gives the current try up. Only the service's word ends the call; silence doesn't. */
  async function checkForEnd(): Promise<void> {
    const isCurrent = tries.begin()
    clearTimeout(tryTimer)
    runtime.disconnect()
    const answer = await askForSession()
    if (!isCurrent()) return
    if (isOver(answer, session.value?.callCode)) ending.giveUp()
    else tryTimer = setTimeout(tryAgain, NEXT_TRY_MS)
  }

  /** Success is not seen here: the confirmed start stops the whole recovery. */
  async function tryAgain(): Promise<void> {
    const isCurrent = tries.begin()
    if (await connect(isCurrent, runtime.taskId ?? undefined)) {
      await answerOr(START_WAIT_MS, new Promise<void>((resolve) => (cutWaitShort = resolve)), undefined)
    }
    if (isCurrent()) await checkForEnd()
  }

  function recover(): void {
    if (stage.value !== 'live') return
    if (isRecovering) return cutWaitShort?.()
    if (runtime.taskId === null) return ending.end()
    isRecovering = true
    runtime.connectionState = 'connecting'
    tryTimer = setTimeout(tryAgain, FIRST_TRY_MS)
    windowTimer = setInterval(checkForEnd, WINDOW_MS)
  }

  function onServiceError(reason: string | null): void {
    if (reason === null || stage.value !== 'live') return
    // Also outside a recovery, or the same error would pass unnoticed in the next one.
    runtime.errorReason = null
    cutWaitShort?.()
  }

  runtime.setOnSocketClosed(recover)
  runtime.setOnMigration(recover)
  host.during(['live'], () => stop)
  watch(
    () => runtime.started,
    (isStarted) => isStarted && stop(),
    { flush: 'sync' },
  )
  watch(() => runtime.errorReason, onServiceError, { flush: 'sync' })

  return recover
}
