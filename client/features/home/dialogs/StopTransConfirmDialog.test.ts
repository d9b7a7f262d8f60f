/*
 * Opens the stop dialog through its flag in the UI store, over a fake task, and follows a stop
 * from the press to the closing. The tests cover a slow stop, a failed one, figures that must not
 * change while the dialog fades, and a presentation whose share arrives late.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { useUiStore } from '@/core/ui'
import { connectPort } from '@/core/port'
import { presentationPort, type ShareSession } from '../ports'
import { fakeTask, resetTask } from '../testing/fakeTask'
import { draw, type Screen, settle } from '../testing/screen'
import StopTransConfirmDialog from './StopTransConfirmDialog.vue'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))

let screen: Screen
const hasRecord = ref(false)
/**
 * Collapses white space, so that the layout of the template does not matter; without a dialog the
 * result is empty.
 */
const text = (): string => (screen.find('.task-dialog')?.textContent ?? '').replace(/\s+/g, ' ').trim()

async function open(): Promise<void> {
  useUiStore().showStopTransConfirmModal = true
  await settle()
}

beforeEach(async () => {
  resetTask()
  // 1500 seconds are the 00:25:00 that the dialog shows.
  Object.assign(fakeTask, { taskStatus: 'running', currentTaskId: 'task', totalElapsedTime: 1500 })
  hasRecord.value = false
  screen = await draw(() => h(StopTransConfirmDialog, { hasRecord: hasRecord.value }))
})
afterEach(() => {
  // Takes the place of the request that the last test leaves connected, so that later tests find
  // no share.
  connectPort(presentationPort, { fetchSession: async () => null })
  screen.close()
})

it('ends a plain task once, without a word about sharing, and stays until the task has ended', async () => {
  let end = (): void => {}
  // Stays open until end() is called, so that both presses fall into the same stop.
  fakeTask.stopTransTask.mockReturnValue(new Promise<void>((resolve) => (end = resolve)))
  await open()
  expect(text()).toContain('This translation duration 00:25:00, content will be')
  await screen.press('End')
  await screen.press('End')
  // One call, and undefined as its argument: a plain task passes on no choice about the
  // transcript.
  expect(fakeTask.stopTransTask.mock.calls).toEqual([[undefined]])
  expect(useUiStore().showStopTransConfirmModal).toBe(true)
  fakeTask.taskStatus = 'idle'
  end()
  await settle()
  expect(useUiStore().showStopTransConfirmModal).toBe(false)
  await vi.waitFor(() => expect(screen.find('.task-dialog')).toBeNull())
  const said = () => screen.find('[role=status]')?.textContent
  // The status element is already there but empty; its text comes only with the record.
  expect(said()).toBe('')
  hasRecord.value = true
  await vi.waitFor(() => expect(said()).toMatch(/has ended/))
})

it('fades out with the figures it had', async () => {
  // The multiplier of 2 turns 25 minutes into the 00:50:00 expected below.
  Object.assign(fakeTask, { isLocalMultiTargetMode: true, localMultiTargetBillingMultiplier: 2 })
  await open()
  const asked = text()
  expect(asked).toContain('Consumption:00:50:00')
  // This is what an ended task leaves behind. Reading it live would drop the figures to zero
  // before the dialog is gone.
  Object.assign(fakeTask, { taskStatus: 'idle', currentTaskId: null, totalElapsedTime: 0 })
  await nextTick()
  expect(text()).toBe(asked)
})

it('closes after a failed stop too, and can be used again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeTask.stopTransTask.mockRejectedValueOnce(new Error('unreachable'))
  await open()
  await screen.press('End')
  expect(useUiStore().showStopTransConfirmModal).toBe(false)
  await open()
  await screen.press('End')
  expect(fakeTask.stopTransTask).toHaveBeenCalledTimes(2)
})

it('shows what a presentation used up once its share is known, and passes on who gets the transcript', async () => {
  let answer = (_session: ShareSession): void => {}
  Object.assign(fakeTask, {
    currentTaskId: 1001,
    normalizedSpeechShareAudienceTargetLangs: ['en', 'fr'],
    speechShareModeEnabled: true,
  })
  connectPort(presentationPort, {
    fetchSession: () => new Promise((resolve) => (answer = resolve)),
  })
  await open()
  expect(text()).not.toContain('Consumption')
  // The host id is text while the task id is the number 1001, and the two still have to match.
  answer({ hostTaskId: '1001', viewerPeak: 12 })
  await settle()
  const figures = [...document.querySelectorAll('.task-dialog-figures > div')]
  // The multipliers add up, 1 for the participants and 2 for the two languages, so 1500 s × 3 =
  // 4500 s, or 01:15:00.
  expect(figures.map((figure) => figure.textContent)).toEqual([
    'Participant Peak:12',
    'Participant Multiplier:1x',
    'Language Multiplier:2x',
    'Total Multiplier:3x',
    'Consumption:01:15:00',
  ])
  // A single click gives false, so the switch starts out on.
  screen.find('[role=switch]')?.click()
  await settle()
  await screen.press('End')
  expect(fakeTask.stopTransTask).toHaveBeenCalledWith({ shareTranscriptWithParticipants: false })
})
