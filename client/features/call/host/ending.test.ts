/*
 * Checks that the time credit is read exactly once after a call has ended, whichever side ends it.
 */
import { expect, it, vi } from 'vitest'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { createCallFixture, pass } from '../testing/callFixture'

it.each([
  ['the host', ({ host }: ReturnType<typeof createCallFixture>) => void host.hangUp()],
  ['the guest', ({ service }: ReturnType<typeof createCallFixture>) => service.end()],
])('reads what is left of the time once %s has ended the call', async (_who, end) => {
  const fixture = createCallFixture()
  const read = vi.spyOn(useUserTimeCreditStore(), 'getUserCreditStatistics')
  await fixture.connect()
  // A read on connecting would otherwise pass for the one that is expected at the end.
  expect(read).not.toHaveBeenCalled()
  end(fixture)
  await pass(300)
  expect(read).toHaveBeenCalledOnce()
})
