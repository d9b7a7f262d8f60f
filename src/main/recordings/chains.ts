/** The order of work. A job may wait for one of another chain, but never for one of its own. */
export type Chain = <T>(job: () => Promise<T>) => Promise<T>

const ignore = (): void => undefined

/** Runs jobs one after another. A failure reaches the job's caller only. */
export function createChain(): Chain {
  let tail: Promise<unknown> = Promise.resolve()
  return (job) => {
    const outcome = tail.then(job)
    tail = outcome.then(ignore, ignore)
    return outcome
  }
}

/** A chain for each name, kept only while it has work. */
export function createNamedChains() {
  const idTails = new Map<string, Promise<unknown>>()
  return <T>(name: string, job: () => Promise<T>): Promise<T> => {
    const outcome = (idTails.get(name) ?? Promise.resolve()).then(job)
    const forget = (): void => {
      if (idTails.get(name) === tail) idTails.delete(name)
    }
    const tail = outcome.then(forget, forget)
    idTails.set(name, tail)
    return outcome
  }
}

/** An abort ends the waiting, not the work. */
export function waitUnlessAborted<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const giveUp = (): void => reject(signal.reason)
    if (signal.aborted) giveUp()
    signal.addEventListener('abort', giveUp)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', giveUp))
  })
}

/** Gives every item to one of a few workers. After a failure none is begun, and those under way are waited for. */
export async function eachWithWorkers<T>(
  workers: number,
  items: readonly T[],
  work: (item: T) => Promise<void>,
): Promise<void> {
  const failures: unknown[] = []
  let next = 0
  async function runWorker(): Promise<void> {
    try {
      while (next < items.length && !failures.length) await work(items[next++]!)
    } catch (error) {
      failures.push(error)
    }
  }
  await Promise.all(Array.from({ length: workers }, runWorker))
  if (failures.length) throw failures[0]
}
