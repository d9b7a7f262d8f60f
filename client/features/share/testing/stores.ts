import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { onTestFinished } from 'vitest'
import { createApp } from 'vue'

/** Fresh stores for one test. */
export function openStores(): void {
  const pinia = createPinia()
  createApp({}).use(pinia)
  setActivePinia(pinia)
  onTestFinished(() => disposePinia(pinia))
}

/** An answer that a test gives when it likes. */
export function later<Answer>() {
  let give!: (answer: Answer) => void
  const promise = new Promise<Answer>((resolve) => (give = resolve))
  return { promise, give }
}
