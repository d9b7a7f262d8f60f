/*
 * Drives the store through a fixture with set answers, lets time go by with `pass`, and checks the
 * notice and the requests sent. `open` activates task 1 at server time 10, and the tests go on
 * from there. Their waits sit just before and at the limits: 8 seconds for the countdown, 5 for
 * the notice and 30 for its cooldown.
 */
import { expect, it } from 'vitest'
import type { KeywordAssistantSnapshot, KeywordEventStatus } from '@shared/service/assistant'
import { useAiConfigStore } from '../config/store'
import { createAssistantFixture, later, pass, refuse, signInAs } from '../testing/assistantFixture'
import { useKeywordAssistantStore } from './store'

const KEEP = 'POST /user/ai-config/keyword-events/e1/complete'
const APPLIED = { taskId: 1, eventId: 'e0', serverNow: 0, nextAppliedAt: 0 }

/**
 * Without a status there is no added event. The default time of 10 leaves room for an older
 * snapshot at 9 and a newer one at 11.
 */
const snapshot = (status?: KeywordEventStatus, serverNow = 10): KeywordAssistantSnapshot => ({
  taskId: 1,
  serverNow,
  nextAppliedAt: 0,
  learningAvailable: true,
  addedEvent: status && {
    eventId: 'e1',
    status,
    keyword: { hotWord: 'Kestrel' },
    originalHotWord: 'Kestrel',
  },
})

function open(status?: KeywordEventStatus) {
  const fixture = createAssistantFixture({
    // The `kept` status in the answer is what settles the event and clears the pending keyword.
    [KEEP]: () => ({ keywords: 'Kestrel', assistantState: snapshot('kept') }),
  })
  const assistant = useKeywordAssistantStore()
  assistant.activate(1, snapshot(status))
  return { ...fixture, assistant }
}
type Assistant = ReturnType<typeof useKeywordAssistantStore>

it.each<[string, (assistant: Assistant) => void, (assistant: Assistant) => void]>([
  ['the pointer rests on it', (a) => a.pause('hover', true), (a) => a.pause('hover', false)],
  ['it is edited', (a) => a.openEditor(), (a) => a.cancelEditor()],
  ['the connection is gone', (a) => a.suspend(), (a) => a.activate(1)],
])('keeps a keyword after 8 s, not counting the time that %s', async (_while, hold, release) => {
  const { assistant, sent } = open('pending')
  await pass(5000)
  hold(assistant)
  await pass(60_000)
  release(assistant)
  // With the 5000 ms before the hold this makes 7900, just short of 8000; the next 100 complete
  // it.
  await pass(2900)
  expect([assistant.notice, sent(KEEP).length]).toEqual(['added', 0])
  await pass(100)
  expect([assistant.notice, sent(KEEP), useAiConfigStore().aiKeywords]).toEqual([
    undefined,
    [{ taskId: 1 }],
    'Kestrel',
  ])
})

it('keeps a keyword at once when the task pauses or learning is switched off, but not under an open editor', async () => {
  const { assistant, sent } = open('pending')
  assistant.openEditor()
  assistant.endInteraction()
  useAiConfigStore().keywordLearningEnabled = false
  // The watcher on the setting doesn't run synchronously, so it needs a turn before its effect can
  // be checked.
  await pass()
  expect(sent(KEEP)).toHaveLength(0)
  // Closing the editor carries out the keep that was held back, without a further wait.
  assistant.cancelEditor()
  expect(sent(KEEP)).toHaveLength(1)
})

it.each([
  ['fails', refuse],
  ['settles nothing', () => ({ keywords: '' })],
])('tries a verdict that %s again only when the task pauses', async (_how, respond) => {
  const { assistant, sent, answers } = open('pending')
  answers[KEEP] = respond
  // The countdown ends after 8 seconds and the ticks go on, yet only one request is made, because
  // `failed` stops them.
  await pass(30_000)
  expect([sent(KEEP).length, assistant.failed, assistant.notice]).toEqual([1, true, undefined])
  // Pausing calls `save` directly, past the check of `failed` in `tick`.
  assistant.endInteraction()
  expect(sent(KEEP)).toHaveLength(2)
})

it('ignores the answer to a verdict of the account before', async () => {
  const { assistant, answers } = open('pending')
  const answer = later()
  answers[KEEP] = answer.respond
  const isKept = assistant.finish()
  // The account changes while the request is still open, which cancels the verdict and clears the
  // keyword.
  signInAs(8)
  await answer.give({ keywords: 'Kestrel', assistantState: snapshot('kept') })
  expect([await isKept, assistant.pending, useAiConfigStore().aiKeywords]).toEqual([false, undefined, ''])
})

it('drops what is stale, foreign or already judged', () => {
  const { assistant } = open()
  // Older than the 10 that the activation recorded.
  assistant.receiveSnapshot(snapshot('pending', 9))
  assistant.receiveSnapshot({ ...snapshot('pending'), taskId: 2 })
  assistant.receiveReady({ ...snapshot('pending'), clientConnectionId: 'old' }, 'new')
  expect(assistant.pending).toBeUndefined()
  // Its time equals the last one, which is still accepted. The verdict is remembered though the
  // keyword was never pending here, so the snapshot at 11 can't bring it back.
  assistant.receiveSnapshot(snapshot('undone'))
  assistant.receiveSnapshot(snapshot('pending', 11))
  expect(assistant.pending).toBeUndefined()
})

it('holds back what arrives before the sound flows, and then shows the added keyword first', () => {
  const { assistant } = open()
  // Sets the last server time back to 0, which is why the times 1 and 2 below are accepted after
  // 10.
  assistant.prepareActivation(1)
  assistant.receiveApplied(APPLIED)
  // The id comes as text here and must still match the number 1.
  assistant.receiveAdded({ taskId: '1', assistantState: snapshot('pending', 2) })
  assistant.receiveReady(snapshot(undefined, 1))
  expect(assistant.notice).toBeUndefined()
  assistant.activate(1)
  expect([assistant.notice, assistant.learning]).toEqual(['added', true])
  // The applied event was skipped during the replay, not put off, so nothing takes the place of
  // the added notice.
  assistant.receiveSnapshot(snapshot('kept'))
  expect(assistant.notice).toBeUndefined()
})

it('says "applied" for 5 s, and not again within 30 s', async () => {
  const { assistant } = open()
  const shown = []
  // The events come at 0, 4900, 5000, 29,900 and 30,000 ms. Those that are skipped don't lengthen
  // the cooldown, so the last one is shown.
  for (const waitMs of [0, 4900, 100, 24_900, 100]) {
    await pass(waitMs)
    assistant.receiveApplied(APPLIED)
    shown.push(assistant.notice === 'applied')
  }
  expect(shown).toEqual([true, true, false, false, true])
})

it('reconnects with the keywords that the service accepted, and resumes with the edited ones', () => {
  const { assistant } = open()
  assistant.prepareRuntimeContext(
    { keywords: 'old', context: 'A', knowledgeBaseType: 'personal' },
    null,
    'refresh',
  )
  // The keywords were prepared without a task id and belong to task 5 from here on.
  assistant.confirmRuntimeKeywords(5)
  // Moving to another task resets the store but not the accepted keywords.
  assistant.prepareActivation(5)
  const edited = { keywords: 'new', context: 'B', knowledgeBaseType: 'merged' } as const
  const accepted = { keywords: 'old', knowledgeBaseType: 'personal' }
  // This candidate is never confirmed, so the next `preserve` still finds the accepted keywords.
  expect(assistant.prepareRuntimeContext(edited, 5, 'refresh')).toEqual(edited)
  expect(assistant.prepareRuntimeContext(edited, 5, 'preserve')).toEqual({ ...accepted, context: 'B' })
  expect(assistant.prepareRuntimeContext(null, 5, 'preserve')).toEqual(accepted)
  // Nothing was confirmed for task 6, and without a context there is nothing to send.
  expect(assistant.prepareRuntimeContext(null, 6, 'preserve')).toBeNull()
})
