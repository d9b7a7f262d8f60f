/*
 * Queues three parts before the start signal and settles each load by hand, so the list of parts
 * asked for shows what the queue waits for.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { ref } from 'vue'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { beginFetchingAhead, fetchAhead } from './fetchAhead'

it('fetches one part after the other, also once one has failed, and none beside a meeting', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const isInMeeting = ref(false)
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => isInMeeting.value }))
  const asked: string[] = []
  const end: { arrive: () => void; fail: (reason: Error) => void }[] = []
  for (const part of ['usage', 'security', 'help']) {
    fetchAhead(() => {
      asked.push(part)
      return new Promise<void>((arrive, fail) => end.push({ arrive, fail }))
    })
  }
  beginFetchingAhead()
  // Far longer than the 5000 ms given as the latest idle moment, so a part still missing is held
  // by the load before it or by the meeting.
  const aMinuteLater = () => vi.advanceTimersByTimeAsync(60_000).then(() => asked.join())
  expect(await aMinuteLater()).toBe('usage')
  end[0]!.fail(new TypeError('Failed to fetch'))
  expect(await aMinuteLater()).toBe('usage,security')
  // Set before the second part arrives, so that the third finds the meeting when its turn comes.
  isInMeeting.value = true
  end[1]!.arrive()
  expect(await aMinuteLater()).toBe('usage,security')
  isInMeeting.value = false
  expect(await aMinuteLater()).toBe('usage,security,help')
})
