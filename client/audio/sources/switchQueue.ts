/** Lets the next one in when the one before has left, in the order of arrival. */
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
