/** A lock that runs source switches one at a time, in the order in which they were asked for. */
export interface SwitchQueue {
  /** Resolves when it is the caller's turn, with the function that ends it. */
  enter(): Promise<() => void>
  /** Resolves when nobody waits or works, whoever joined meanwhile included. */
  whenIdle(): Promise<void>
}

export function createSwitchQueue(): SwitchQueue {
  let tail: Promise<void> = Promise.resolve()
  return {
    async enter() {
      const before = tail
      let leave = (): void => {}
      tail = new Promise((resolve) => {
        leave = resolve
      })
      await before
      return leave
    },
    async whenIdle() {
      let seen: Promise<void>
      do {
        seen = tail
        await seen
      } while (seen !== tail)
    },
  }
}
