export type Chain = <T>(step: () => Promise<T> | T) => Promise<T>

/** Runs steps one after the other, in the order of their calls. Each caller gets its own step's outcome. */
export function createChain(): Chain {
  let tail: Promise<unknown> = Promise.resolve()
  return (step) => {
    const turn = tail.then(step)
    // The next step comes after this one, however it ended.
    tail = turn.catch(() => undefined)
    return turn
  }
}
