const START_LIMIT_MS = 10_000

/** The start of a helper, which may have several waiting for it. The first end of it counts. */
export interface PendingStart<Result> {
  readonly outcome: Promise<Result>
  readonly isPending: boolean
  succeed(result: Result): void
  fail(error: Error): void
  /** From now on the helper may take 10 s. */
  limit(onTimeout: () => void): void
}

export function createPendingStart<Result>(helperName: string): PendingStart<Result> {
  let isPending = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let resolve!: (result: Result) => void
  let reject!: (error: Error) => void
  const outcome = new Promise<Result>((...settlers) => ([resolve, reject] = settlers))
  const settle = (): void => {
    isPending = false
    clearTimeout(timer)
  }
  const fail = (error: Error): void => {
    settle()
    reject(error)
  }
  return {
    outcome,
    get isPending() {
      return isPending
    },
    succeed(result) {
      settle()
      resolve(result)
    },
    fail,
    limit(onTimeout) {
      timer = setTimeout(() => {
        fail(new Error(`${helperName} start timeout (${START_LIMIT_MS}ms)`))
        onTimeout()
      }, START_LIMIT_MS)
    },
  }
}
