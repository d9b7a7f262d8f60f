/*
 * Mounts the feedback, holds the countdown in one of two ways, and checks that unmounting lets go
 * of the hold, so that the keyword is still kept without the page.
 */
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import { createAssistantFixture, pass } from '../testing/assistantFixture'
import KeywordAssistantFeedback from './KeywordAssistantFeedback.vue'
import { useKeywordAssistantStore } from './store'

const KEEP = 'POST /user/ai-config/keyword-events/e1/complete'
type Assistant = ReturnType<typeof useKeywordAssistantStore>

it.each<[string, (assistant: Assistant) => void]>([
  ['its editor is open', (assistant) => assistant.openEditor()],
  ['the pointer rests on it', (assistant) => assistant.pause('hover', true)],
])('goes on counting when the page is left while %s', async (_, hold) => {
  const { pinia, sent } = createAssistantFixture({ [KEEP]: () => ({ keywords: 'Kestrel' }) })
  const assistant = useKeywordAssistantStore()
  assistant.activate(1, {
    taskId: 1,
    serverNow: 1,
    nextAppliedAt: 0,
    learningAvailable: true,
    addedEvent: { eventId: 'e1', status: 'pending', keyword: { hotWord: 'Kestrel' } },
  })
  const app = createApp(KeywordAssistantFeedback).use(pinia)
  app.mount(document.createElement('div'))
  hold(assistant)
  // Far more than the 8 seconds of the countdown, so no request here means that the hold works.
  await pass(60_000)
  expect(sent(KEEP)).toEqual([])
  app.unmount()
  expect(assistant.editing).toBe(false)
  // No time had counted before the hold, so the full 8 seconds are still to run.
  await pass(8000)
  expect(sent(KEEP)).toHaveLength(1)
})
