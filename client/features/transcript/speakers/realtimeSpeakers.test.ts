/*
 * Checks the order, failure and reload rules of `useRealtimeSpeakers` on a reactive task built
 * from the real `createLiveSpeakers`, with spies in place of the service calls. Time is faked, and
 * `settle` moves it on while letting promises run, so the first load that `open` starts has to be
 * settled before a test edits. Each test gets a new task and with it a new controller, because
 * controllers are kept by task.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { toast } from '@/kit/toast'
import { createLiveSpeakers } from '@/realtime/speakers'
import type { useTransRecordStore } from '@/realtime/task'
import { createSentence } from '../testing/sentences'
import { useRealtimeSpeakers } from './realtimeSpeakers'
import { realtimeSpeakerApi as api } from './speakerApi'

/**
 * `paragraphOf(1, 2)` is paragraph 'p1' with sentences 1 and 2, both spoken by '2'.
 */
const paragraphOf = (...ids: number[]) => ({
  id: `p${ids[0]}`,
  startTime: 0,
  endTime: 0,
  totalSourceLength: 0,
  sentences: ids.map((id) => createSentence(id, { speaker: '2' })),
})
const FIRST = paragraphOf(1, 2)
const LAST = paragraphOf(3)

function createTask() {
  // Reactive, because the controller watches the task id and status and has to notice when a test
  // changes them.
  return reactive({
    currentTaskId: 7 as number | null,
    taskStatus: 'running',
    isAutoReconnecting: false,
    activeDiarizationEnabled: true,
    ...createLiveSpeakers(),
  })
}
let task: ReturnType<typeof createTask>
const open = () => useRealtimeSpeakers(task as unknown as ReturnType<typeof useTransRecordStore>)

beforeEach(() => {
  vi.useFakeTimers()
  vi.restoreAllMocks()
  vi.spyOn(console, 'warn').mockReturnValue()
  task = createTask()
})
/**
 * Even with 0 ms this lets promises that are already resolved run their callbacks.
 */
const settle = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)

test('edits go out one after another, and stand once the service has taken them', async () => {
  vi.spyOn(api, 'getState').mockResolvedValue({})
  const speakers = open()
  await settle()
  // Holds the renaming open until the test calls `answer()`, which shows whether the next edit
  // waits for it.
  let answer = (): void => {}
  const rename = vi
    .spyOn(api, 'updateSpeaker')
    .mockImplementation((_task, change) => new Promise((resolve) => (answer = () => resolve(change))))
  const move = vi
    .spyOn(api, 'updateParagraphSpeaker')
    .mockImplementation(async (_task, { sentences, speakerId }) =>
      sentences.map(({ sentenceId, segmentIndex }) => ({
        asrSentenceId: sentenceId,
        segmentIndex,
        speakerId,
      })),
    )
  // Not awaited, since neither edit can finish before `answer()`.
  void speakers.updateProfile('2', { alias: ' Hannah ' }, FIRST.id)
  void speakers.updateParagraphSpeaker(FIRST, '5')
  await settle()
  // The trimmed name has gone out for task 7, while the move hasn't been sent. Both count as
  // pending, the waiting one too.
  expect([rename.mock.lastCall, move.mock.calls.length]).toEqual([
    [7, { speakerId: '2', alias: 'Hannah' }],
    0,
  ])
  expect(speakers.pendingOperationIds.size).toBe(2)

  answer()
  await settle()
  // Speaker '5' was unknown until the move, which added it under a name made from its id.
  expect(task.speakers.map(({ name }) => name)).toEqual(['Hannah', 'Speaker 5'])
  expect([speakers.resolveParagraphSpeaker(FIRST), speakers.pendingOperationIds.size]).toEqual(['5', 0])

  vi.spyOn(api, 'deleteSpeaker').mockResolvedValue(undefined)
  await speakers.deleteSpeaker('5', FIRST.id)
  expect(speakers.resolveParagraphSpeaker(FIRST)).toBe('0')
})

test('a new name that was refused is ready for another try, until it is taken', async () => {
  vi.spyOn(api, 'getState').mockResolvedValue({})
  const speakers = open()
  await settle()
  const rename = vi.spyOn(api, 'updateSpeaker').mockRejectedValue(new Error('offline'))
  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  await speakers.updateProfile('3', { alias: 'Omar' }, FIRST.id)
  rename.mockImplementation(async (_task, change) => change)
  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  // Both names were refused at first. The second try for '2' removed its own entry and left the
  // one for '3'.
  expect([...speakers.unsavedNames]).toEqual([['3', 'Omar']])
  task.currentTaskId = 8
  await nextTick()
  expect(speakers.unsavedNames.size).toBe(0)
})

test('what is wrong, refused or too late changes nothing', async () => {
  vi.spyOn(api, 'getState').mockResolvedValue({})
  const speakers = open()
  await settle()
  const rename = vi.spyOn(api, 'updateSpeaker').mockRejectedValue(new Error('refused'))
  await speakers.updateProfile('2', { alias: '  ' }, FIRST.id)
  await speakers.updateProfile('2', { color: 'red' }, FIRST.id)
  await speakers.deleteSpeaker('0', FIRST.id)
  expect(rename).not.toHaveBeenCalled()

  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  // The revision is 1 because the invalid edits above returned before anything was sent; only the
  // refused one counts.
  expect([speakers.getSpeakerSelectionRevision(FIRST.id), task.speakers]).toEqual([1, []])

  // The task changes while the answer is on its way, so a name meant for task 7 must not turn up
  // in task 8.
  rename.mockImplementation(async (_task, change) => {
    task.currentTaskId = 8
    return change
  })
  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  expect(task.speakers).toEqual([])
  const warning = vi.spyOn(toast, 'warning').mockReturnValue(undefined as never)
  task.taskStatus = 'resuming'
  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  // Two calls are the refused one and the late one. The third edit met a status that isn't open
  // and gave the warning instead.
  expect([rename.mock.calls.length, warning.mock.calls.length]).toEqual([2, 1])
})

test('a change that is made while the speakers are being read outlives what was read', async () => {
  let answer = (_state: object): void => {}
  const load = vi.spyOn(api, 'getState').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const speakers = open()
  await settle()
  vi.spyOn(api, 'updateSpeaker').mockImplementation(async (_task, change) => change)
  // The first read still hangs; this answers the second, which the edit starts because a read is
  // under way. The old 'Omar' then arrives too late to count.
  load.mockResolvedValue({ profiles: [{ speakerId: '2', alias: 'Hannah' }] })
  await speakers.updateProfile('2', { alias: 'Hannah' }, FIRST.id)
  answer({ profiles: [{ speakerId: '2', alias: 'Omar' }] })
  await settle()
  expect([task.speakers[0]!.name, speakers.stateLoading.value]).toEqual(['Hannah', false])
})

test('nothing can be edited before the stored changes are known, nor while somebody still speaks', async () => {
  const error = vi.spyOn(toast, 'error').mockReturnValue(undefined as never)
  const load = vi.spyOn(api, 'getState').mockRejectedValue({ response: { status: 503 } })
  const speakers = open()
  const canEdit = () => [FIRST, LAST].map((one) => speakers.isParagraphEditable(one, [FIRST, LAST]))
  // Long enough for several reloads after a 503, which together show one toast.
  await settle(10_000)
  expect([canEdit(), error.mock.calls.length]).toEqual([[false, false], 1])

  load.mockResolvedValue({ profiles: [{ speakerId: '2', alias: 'Omar' }] })
  await settle(3000)
  // The last paragraph may still be growing, so only the first can be edited.
  expect([canEdit(), task.speakers[0]!.name]).toEqual([[true, false], 'Omar'])

  load.mockRejectedValue({ response: { status: 403 } })
  task.currentTaskId = 9
  await nextTick()
  // A 403 isn't tried again. Another attempt within this minute would show its own toast and push
  // the count past 2.
  await settle(60_000)
  expect([canEdit(), error.mock.calls.length]).toEqual([[false, false], 2])
})
