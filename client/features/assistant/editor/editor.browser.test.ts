/*
 * Mounts the real editor component in a browser page, with its requests answered by the fixture,
 * and checks what can be seen and what is sent. Each test starts with `embed`, which gives the
 * page a stored record and a memory, and ends with `leave`, called by the test itself or when it
 * finishes. Layout is read from the drawn elements, so the kit's style sheets are loaded too.
 * Saving is judged by the requests that `sent` lists.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createApp } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { loadLocale } from '@/locales'
import type { PersonalizationView } from '../api/personalizationApi'
import { useAiConfigStore } from '../config/store'
import { createAssistantFixture, refuse } from '../testing/assistantFixture'
import AIAssistantModal from './AIAssistantModal.vue'

const CLEAR = 'POST /user/personalization/disable-and-clear'
/**
 * `typed` has no source and `learned` is an automatic one, so the source filter can tell them
 * apart. A PATCH gets this same record back, whatever it changed.
 */
const STORED = {
  isActivated: true,
  keywords: 'typed,learned',
  keywordEntries: [{ hotWord: 'typed' }, { hotWord: 'learned', source: 'auto' }],
  context: 'Sales',
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

/** The editor as the settings page holds it. */
async function embed(memory: PersonalizationView) {
  await loadLocale()
  const fixture = createAssistantFixture({
    'GET /user/ai-config': () => STORED,
    'PATCH /user/ai-config': () => STORED,
    'GET /user/personalization': () => ({ enabled: true, ...memory }),
  })
  // `expect.poll` and the page's own drawing need time that really passes.
  vi.useRealTimers()
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(AIAssistantModal, { modelValue: true, embedded: true }).use(fixture.pinia)
  app.mount(host)
  // May run twice, from the test and again at its end: once the host is out of the document, the
  // app isn't unmounted again.
  function leave(): void {
    if (host.isConnected) app.unmount()
    host.remove()
  }
  onTestFinished(leave)
  // The tag comes from the stored record, so a test goes on only when that has loaded and is
  // drawn.
  await expect.element(button('Delete typed')).toBeVisible()
  return { ...fixture, leave }
}

it('filters the tags, resizes a box by its handle, and saves the context when the page is left', async () => {
  const { sent, leave } = await embed({})
  await button('Automatically-added').click()
  expect(document.querySelector('.field-tags')!.textContent).toBe('learned')
  expect(document.querySelector('.tag-field > input')).toBeNull()

  const context = page.getByRole('textbox', { name: 'Context' })
  // The second handle belongs to the context box. That box starts at 88 px at most, so a drag of
  // 500 px upwards would take it below zero, and it stops at its least height of 60.
  document.querySelectorAll('.resize-handle')[1]!.dispatchEvent(new MouseEvent('mousedown', { clientY: 500 }))
  await expect.poll(() => getComputedStyle(document.body).cursor).toBe('ns-resize')
  document.dispatchEvent(new MouseEvent('mousemove', { clientY: 0 }))
  await context.fill('Support')
  expect(context.element().clientHeight).toBe(60)

  // No mouseup was sent: leaving has to end the drag as well, or the whole page would keep the
  // resize cursor.
  leave()
  await expect.poll(() => sent('PATCH /user/ai-config')).toEqual([{ context: 'Support' }])
  expect(getComputedStyle(document.body).cursor).toBe('auto')
})

it('shows all of a few keywords, and by half a row that there are many', async () => {
  const { pinia } = await embed({})
  const list = document.querySelector<HTMLElement>('.field-tags')!
  const config = useAiConfigStore(pinia)
  // Goes straight to the store, so no request is needed to change the number of tags.
  async function show(count: number): Promise<void> {
    config.applyKeywords({ keywords: Array.from({ length: count }, (_, at) => `${at} long word`).join() })
    await expect.poll(() => list.querySelectorAll('.field-tag').length).toBe(count)
  }
  // The lower edge must run through a tag, more than 8 px from its top and its bottom. With a tag
  // from 100 to 124, an edge at 112 counts and one at 104 doesn't.
  const isRowCut = (): boolean => {
    const end = list.getBoundingClientRect().bottom
    const rows = [...list.querySelectorAll('.field-tag')].map((tag) => tag.getBoundingClientRect())
    return rows.some(({ top, bottom }) => top + 8 < end && end < bottom - 8)
  }
  await show(9)
  // Nothing is left to scroll, so all nine tags are in sight.
  await expect.poll(() => list.scrollHeight - list.clientHeight).toBe(0)
  await show(99)
  await expect.poll(isRowCut).toBe(true)
})

it('saves the context once when the application goes out of sight, and stays open', async () => {
  const { sent, leave } = await embed({})
  await page.getByRole('textbox', { name: 'Context' }).fill('Support')
  // Holds only while the event is dispatched: listeners run within that call, and the page counts
  // as visible again right after it.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  document.dispatchEvent(new Event('visibilitychange'))
  hidden.mockRestore()
  const saved = [{ context: 'Support' }]
  await expect.poll(() => sent('PATCH /user/ai-config')).toEqual(saved)
  leave()
  // Leaving saves a context that is still unsaved. The list stays at one request, so the text
  // already counted as saved.
  expect(sent('PATCH /user/ai-config')).toEqual(saved)
})

it('makes no keyword of half a word when Escape closes it', async () => {
  const { sent, leave } = await embed({})
  await page.getByRole('textbox', { name: 'Keywords' }).fill('Antwe')
  await userEvent.keyboard('{Escape}')
  leave()
  expect(sent('POST /user/ai-config/keywords')).toEqual([])
})

// A link is reduced to its text. Nothing is shown when a second heading follows the first, or when
// the text doesn't open with a heading.
it.each([
  ['## Work\n\nFirst [link](https://example.com).\n\nSecond.', 'First link.'],
  ['# Work\n\n## Topics\n\nFirst.', ''],
  ['First.\n\n## Work\n\nSecond.', ''],
])('previews of %j only the paragraph under an opening heading', async (summaryMarkdown, shown) => {
  await embed({ summaryMarkdown })
  await expect.poll(() => document.querySelector('.memory-summary')).not.toBeNull()
  // Hidden parts may still be in the document, so only elements with a height count as drawn.
  const drawn = [...document.querySelectorAll('.memory-summary *')].filter((one) => one.clientHeight > 0)
  expect(drawn.map(({ innerHTML }) => innerHTML).join()).toBe(shown)
})

it('asks before it deletes the memory, and stays on until that has worked', async () => {
  const { answers, sent } = await embed({ text: '- Works in sales' })
  const learning = page.getByRole('switch', { name: 'AI Personalization' })
  await button('Personalization settings').click()
  await learning.click()
  // The same question is answered twice, first with a refusal and then with success, which makes
  // the two requests counted at the end.
  answers[CLEAR] = refuse
  await button('Turn off and delete').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not save')
  await expect.element(learning).toBeChecked()

  answers[CLEAR] = () => ({ enabled: false })
  await button('Turn off and delete').click()
  await expect.element(page.getByText('Closed')).toBeVisible()
  // Turning off goes through the clearing request alone: no PATCH of the setting is sent beside
  // it.
  expect([sent(CLEAR).length, sent('PATCH /user/personalization')]).toEqual([2, []])
})
