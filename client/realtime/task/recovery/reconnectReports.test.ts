/*
 * Checks the words under which failed reconnections are reported, with a whole task running
 * against a fake service and fake timers. Each case spoils one answer to a resume twice: first for
 * an automatic try after a lost line, then for a move to another server. The reports are caught in
 * a list in place of being sent.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Answer } from '../testing/fakeService'
import { createTaskFixture, type TaskFixture } from '../testing/taskFixture'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory needs the list.
 */
const { reports } = vi.hoisted(() => ({ reports: [] as Record<string, unknown>[] }))
vi.mock('../../line/diagnostics/websocketReports', async (original) => ({
  ...(await original<object>()),
  reportWebsocketDiagnostic: (_name: string, properties: Record<string, unknown>) => reports.push(properties),
}))

let fixture: TaskFixture
beforeEach(async () => {
  vi.useFakeTimers()
  fixture = await createTaskFixture()
  await fixture.start()
  // Reports from the start of the task don't belong to the result.
  reports.length = 0
})
afterEach(async () => {
  await fixture.dispose()
  sessionStorage.clear()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Monitoring counts by these words. */
it.each<[string, Answer, string, string]>([
  [
    'is closed',
    (socket) => socket.closes(1006),
    'resume_response_socket_closed',
    'drain_resume_socket_closed:1006:unknown',
  ],
  [
    'brings an error',
    (socket) => socket.says('error', undefined, { msg: 'busy' }),
    'resume_server_error',
    'drain_resume_server_error',
  ],
  [
    'brings another status',
    (socket, { taskId }) => socket.says('resume_response', { taskId, status: 'odd' }),
    'resume_response_invalid_state',
    'resume_failed_invalid_state',
  ],
  ['stays out', () => undefined, 'resume_attempt_timeout', 'drain_resume_response_timeout'],
])('names the failure when the answer %s', async (_how, answer, tryWord, moveWord) => {
  const { service, microphone } = fixture
  const honest = service.answers.resume!
  // The honest answer is put back before the bad one goes out, so exactly one resume fails and the
  // next one succeeds.
  const failOnce = (): void => {
    service.answers.resume = (socket, data) => {
      service.answers.resume = honest
      service.later(() => answer(socket, data))
    }
  }
  // Only a phone that keeps its microphone limits a try by itself.
  microphone.isAndroid = true
  failOnce()
  service.last.closes(1006)
  // Long enough for the 12 seconds of a try without an answer and for the next try, so the task
  // runs again before the move begins.
  await fixture.run(30_000)
  failOnce()
  service.last.says('system_notification', 'server_draining')
  await fixture.run(30_000)
  expect(reports.flatMap(({ failure_stage: stage }) => stage ?? [])).toEqual([tryWord])
  // For a closed socket the word carries a detail: 'drain_resume_socket_closed' plus
  // ':1006:unknown', as the close gave no reason.
  expect(reports.flatMap(({ drain_failure_reason: reason }) => reason ?? [])).toEqual([moveWord])
})
