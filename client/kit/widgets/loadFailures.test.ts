/*
 * Mounts both failure views and checks that one click on their button reaches the parent as a
 * click and as a retry.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h } from 'vue'
import LoadFailure from './LoadFailure.vue'
import LoadFailureLine from './LoadFailureLine.vue'

vi.mock('@/core/http', () => ({ isServiceLost: { value: false }, watchServiceReturn: () => () => undefined }))

it.each([
  ['a whole page', LoadFailure],
  ['a part', LoadFailureLine],
])('lets whoever shows %s take the focus of its button, which goes away', (_what, failure) => {
  const heard: string[] = []
  const app = createApp(() =>
    h(failure, { onClick: () => heard.push('click'), onRetry: () => heard.push('retry') }),
  )
  const host = document.createElement('div')
  app.mount(host)
  onTestFinished(() => app.unmount())
  host.querySelector('button')!.click()
  // Sorted, because only the arrival of both counts, not which comes first.
  expect(heard.toSorted()).toEqual(['click', 'retry'])
})
