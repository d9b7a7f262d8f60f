/*
 * Ends a connected call in two ways and checks both that the host lands back in setup and which
 * toasts appear: none after the host's own hang-up, one when the service ended it unheard.
 */
import { expect, it, onTestFinished } from 'vitest'
import { createApp } from 'vue'
import { routerKey } from 'vue-router'
import { type CallFixture, createCallFixture, pass } from '../../testing/callFixture'
import { useCallNotices } from './useCallNotices'

it.each<[string, string[], (fixture: CallFixture) => unknown]>([
  ['the host has ended', [], ({ host }) => host.hangUp()],
  [
    'has ended while the host’s line was lost',
    ['The call has ended'],
    ({ service }) => (service.cut('host'), service.end()),
  ],
])('says on the way to the record what became of a call that %s', async (_how, told, end) => {
  const fixture = createCallFixture()
  const app = createApp({ setup: () => (useCallNotices(fixture.host), () => null) })
  // Resolving to undefined means the navigation succeeded, so the toast and the return to setup
  // follow.
  app.provide(routerKey, { push: async () => undefined } as never)
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  await fixture.connect()
  // Toasts from connecting don't count.
  fixture.toasts.length = 0
  void end(fixture)
  await pass(30_000)
  expect([fixture.host.stage, fixture.toasts]).toEqual(['setup', told])
})
