const POLL_FOR_MS = 180_000
const POLL_EVERY_MS = 15_000
/** Each failure doubles the wait, up to two minutes. */
const MOST_DOUBLINGS = 3

export interface PollingOptions {
  mayLoad(): boolean
  load(): unknown
}

/** After a task the service needs a while to learn from it: asks until it has, for three minutes at most. */
export function createPolling({ mayLoad, load }: PollingOptions) {
  /** `baseline` is the version that the memory had when the task ended. */
  let round: { deadline: number; baseline: number | undefined } | undefined
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  function stop(): void {
    round = undefined
    clearTimeout(timer)
  }

  function schedule(): void {
    clearTimeout(timer)
    if (!round || !mayLoad()) return
    const { deadline } = round
    const waitMs = Math.min(deadline - Date.now(), POLL_EVERY_MS * 2 ** failures)
    timer = setTimeout(() => (Date.now() < deadline ? load() : stop()), waitMs)
  }

  function begin(baseline: number | undefined): void {
    round = { deadline: Date.now() + POLL_FOR_MS, baseline }
    failures = 0
    schedule()
  }

  /** Called as a load begins; the result is told its version. An older load says nothing about a newer task. */
  function expectVersion(): (version: number | undefined) => void {
    const asked = round
    return (version = 0) => {
      failures = 0
      if (asked === round && asked?.baseline !== undefined && version > asked.baseline) stop()
    }
  }

  function noteFailure(): void {
    failures = Math.min(failures + 1, MOST_DOUBLINGS)
  }

  return { begin, stop, schedule, expectVersion, noteFailure }
}
