/*
 * Plays a tab that is loaded twice: `visit` runs the follower in one effect scope and stops it,
 * and a second scope then stands for the reload. Between the two, session storage carries the
 * mark, while each test sets the shared task and phone mode to what another tab has chosen.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { followPresentingTab } from './presentingTab'

const setSpeechShareModeEnabled = vi.fn<(isOn: boolean) => void>()
const task = reactive({ taskStatus: 'idle', speechShareModeEnabled: false, setSpeechShareModeEnabled })
const phoneMode = reactive({ enabled: false })
vi.mock('@/realtime/task', () => ({ useTransRecordStore: () => task }))
vi.mock('@/features/call', () => ({ usePhoneModeStore: () => phoneMode }))

afterEach(() => sessionStorage.clear())

/** The tab is loaded, presents or translates until a moment of its choice, and goes. */
async function visit(mode: 'presentation' | 'translation', lastStatus: 'running' | 'idle'): Promise<void> {
  const page = effectScope()
  page.run(followPresentingTab)
  Object.assign(task, { speechShareModeEnabled: mode === 'presentation', taskStatus: 'running' })
  // Lets the watcher see the running state by itself. Without this tick, a visit that ends idle
  // would go from false to false, and no mark would be written that has to be removed.
  await nextTick()
  task.taskStatus = lastStatus
  await nextTick()
  page.stop()
}

it.each([
  ['presentation', 'running', true],
  ['presentation', 'idle', false],
  ['translation', 'running', false],
] as const)('after a %s left %s, another tab has chosen calls: returns %s', async (mode, status, returns) => {
  await visit(mode, status)
  Object.assign(task, { speechShareModeEnabled: false, taskStatus: 'idle' })
  phoneMode.enabled = true
  // The mock is shared by all rows, so only calls after the reload may count.
  setSpeechShareModeEnabled.mockClear()
  effectScope().run(followPresentingTab)
  expect([phoneMode.enabled, setSpeechShareModeEnabled.mock.calls]).toEqual([
    !returns,
    returns ? [[true]] : [],
  ])
})

it('leaves a call alone that began before this was loaded', async () => {
  await visit('presentation', 'running')
  Object.assign(task, { speechShareModeEnabled: false, taskStatus: 'idle' })
  phoneMode.enabled = true
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => true }))
  effectScope().run(followPresentingTab)
  expect(phoneMode.enabled).toBe(true)
})
