import { type ShallowRef, shallowRef } from 'vue'

/** What the shell last said of a virtual microphone. */
export interface ShellStatus<T> {
  readonly current: ShallowRef<T>
  /** Asks, and keeps the answer unless a change has told something newer meanwhile. */
  read(question: () => Promise<T>): Promise<void>
  /** Keeps what a change has led to. */
  keep(answer: T): void
}

export function createShellStatus<T>(first: T): ShellStatus<T> {
  const current = shallowRef(first)
  let changes = 0
  return {
    current,
    async read(question) {
      const before = changes
      const answer = await question()
      if (changes === before) current.value = answer
    },
    keep(answer) {
      changes += 1
      current.value = answer
    },
  }
}
