/*
 * Checks in a real browser that a record of thousands of paragraphs draws few rows yet behaves as
 * if all were there. Each test mounts `TaskDetailView` on an offline record, then scrolls,
 * selects, types and copies. The mounted tree reads `detail` and `heightPx`, so a test changes the
 * record or the height of the view by setting these refs. Copies are compared with text taken
 * while the rows were drawn, or with known paragraph texts.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref, shallowRef } from 'vue'
import type { TransTask } from '@shared/service/records'
import { useUserConfigStore } from '@/core/config'
import { painted, put, type Stage } from '@/kit/testing/stage'
import { loadLocale } from '@/locales'
import type { RecordDetail } from '../stores/recordDetail'
import TaskDetailView from './TaskDetailView.vue'
import { longParagraphs, offlineDetail, paragraph, storedTask, TITLE } from './testing/records'

const detail = shallowRef<RecordDetail>()
const heightPx = ref(600)
let stage: Stage

const view = () => document.querySelector<HTMLElement>('.detail-transcript')!
const row = (index: number) => view().querySelector<HTMLElement>(`[data-row="${index}"]`)
/**
 * Finds the row at a share of the view's height, 0 being the top, by hit-testing 50px from the
 * left edge. It gives nothing where no row is painted, which is how a blank gap shows up.
 */
const rowAt = (share: number): HTMLElement | null | undefined => {
  const { left, top, height } = view().getBoundingClientRect()
  return document.elementFromPoint(left + 50, top + height * share)?.closest<HTMLElement>('[data-row]')
}
/**
 * Waits for two paints, as rows drawn after the first may still change the layout.
 */
async function scrollTo(top: number): Promise<void> {
  view().scrollTop = top
  await painted()
  await painted()
}
/** What a copy puts on the clipboard: our text, else the browser's own. */
function copied(): string {
  const clipboardData = new DataTransfer()
  const event = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true })
  // A copy event is dispatched by hand where the selection starts, so there has to be a selection.
  // If no handler prevents the default, the browser would copy the selection's own text.
  const selection = document.getSelection()!
  selection.getRangeAt(0).startContainer.dispatchEvent(event)
  return event.defaultPrevented ? clipboardData.getData('text/plain') : String(selection)
}

beforeEach(async () => {
  heightPx.value = 600
  await loadLocale('en-US')
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(5000) }))
  // The render function reads both refs, so setting one updates this same view instead of mounting
  // another.
  stage = put(() =>
    h('div', { style: `height: ${heightPx.value}px; width: 872px` }, [
      h(TaskDetailView, { detail: detail.value!, recordTitle: TITLE, mode: 'split' }),
    ]),
  )
  await painted()
})
afterEach(() => stage.clear())

it('draws what is in view and little else, reaches its end, and holds still while rows come in above', async () => {
  await scrollTo(view().scrollHeight)
  expect(rowAt(0.95)?.dataset.row).toBe('4999')
  await scrollTo(200_000)
  for (let step = 0; step < 8; step++) {
    // Follows the row at the top edge through a step up of 250px: if it stood at 6px it should
    // stand at 256px afterwards, with less than 2px of error. A larger shift would mean that rows
    // coming in above had pushed it.
    const watched = rowAt(0.01)!
    const before = watched.getBoundingClientRect().top
    await scrollTo(view().scrollTop - 250)
    expect(Math.abs(watched.getBoundingClientRect().top - before - 250)).toBeLessThan(2)
    expect(rowAt(0.99)).toBeTruthy()
  }
  expect(view().querySelectorAll('[data-row]').length).toBeLessThan(20)
})

it('keeps a selection and the field being typed in when they leave the view', async () => {
  // The ends are elements, so 0 and 1 count child nodes of the rows, not characters.
  document.getSelection()!.setBaseAndExtent(row(1)!, 0, row(3)!, 1)
  const selected = copied()
  await scrollTo(50_000)
  expect(copied()).toBe(selected)

  await page.getByRole('button', { name: 'Edit' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Original 00:00' })).toHaveFocus()
  await scrollTo(50_000)
  // The keys go to whatever has focus, so the text arrives in row 0 only if its field kept focus
  // and caret while out of view.
  await userEvent.keyboard('New ')
  expect(row(0)!.querySelector('textarea')!.value).toMatch(/^New 0: /)
})

it('copies the whole record with the page, at once', async () => {
  await scrollTo(200_000)
  let text = ''
  async function copyAll(): Promise<number> {
    // Clears the last try's selection first, so that each measured time covers selecting, painting
    // and copying from the start.
    document.getSelection()!.removeAllRanges()
    await painted()
    const begin = performance.now()
    document.getSelection()!.selectAllChildren(document.body)
    await painted()
    text = copied()
    return performance.now() - begin
  }
  // A busy machine may need another try.
  await expect.poll(copyAll).toBeLessThan(300)
  // Collects the number at the head of each source line; equality with 0 to 4999 rules out gaps,
  // repeats and a wrong order at once.
  expect(text.match(/^\d+(?=: The crew)/gm)).toEqual(Array.from({ length: 5000 }, (_, order) => `${order}`))
  expect(text.match(/^Das Team/gm)).toHaveLength(5000)
  expect(text).toMatch(/^Weekly\n[^]*\nAI Summary\n/)
  expect(view().querySelectorAll('[data-row]').length).toBeLessThan(20)
})

const paragraphList = longParagraphs(60)
// Each row gives a name, the record's fields and the filter entries to click. With several
// languages, paragraph 3 has `ja` alone while paragraph 4 has `ja`, `en` and `fr`, although the
// record lists just `fr` and `ja`.
it.each<[string, Partial<TransTask>, hidden?: string[]]>([
  ['speakers', { paragraphList }],
  ['no speakers', { paragraphList, diarizationEnabled: false }],
  [
    'several languages',
    {
      paragraphList,
      targetLangList: ['fr', 'ja'],
      multiTargetParagraphList: paragraphList.flatMap(({ paragraphOrder: order = 0 }) =>
        (order % 2 ? ['ja'] : ['ja', 'en', 'fr']).map((targetLang) =>
          paragraph(order, { targetLang, targetText: `${targetLang} ${order}` }),
        ),
      ),
    },
  ],
  [
    'filtered texts',
    { paragraphList: paragraphList.map((one, at) => ({ ...one, targetLang: at % 3 ? 'ja' : 'de' })) },
    ['Original', 'German de'],
  ],
  [
    'readings and another Chinese script',
    {
      chineseScript: 'traditional',
      paragraphList: paragraphList.map((one) => ({
        ...one,
        sourceLang: 'zh',
        sourceText: ' 银行\n\n发展  很快 ',
      })),
    },
  ],
])('copies part of a record with %s as if all of it were drawn', async (_name, fields, hidden = []) => {
  useUserConfigStore().config.global.showChinesePinyin = true
  // Tall enough to draw all 60 rows, so that the browser's own selection text can serve as the
  // reference.
  heightPx.value = 20_000
  detail.value = offlineDetail(storedTask(fields))
  await expect.poll(() => view().querySelectorAll('[data-row]').length).toBe(60)
  for (const name of hidden) {
    await page.getByRole('button', { name: 'More' }).click()
    await page.getByRole('menuitem', { name: /^Text filters/ }).click()
    await page.getByRole('menuitemcheckbox', { name }).click()
    await userEvent.keyboard('{Escape}{Escape}')
  }
  // Waits until the last row shows the converted script and its reading; a reference taken earlier
  // would hold the old text.
  if (fields.chineseScript) await expect.poll(() => row(59)!.querySelector('ruby')?.textContent).toBe('銀yín')
  const textIn = (index: number, line: string) =>
    document.createTreeWalker(row(index)!.querySelector(line)!, NodeFilter.SHOW_TEXT).nextNode()!
  // Runs backwards, from row 37 up to row 2, and both ends lie inside a text, so direction and
  // partial lines are covered too.
  document.getSelection()!.setBaseAndExtent(textIn(37, 'p:last-child'), 3, textIn(2, 'p'), 1)
  const selected = String(document.getSelection())

  heightPx.value = 600
  await expect.poll(() => view().querySelectorAll('[data-row]').length).toBeLessThan(20)
  expect(copied()).toBe(selected)
  await scrollTo(2500)
  expect(copied()).toBe(selected)
})

it('copies what was typed into fields, drawn or not', async () => {
  await page.getByRole('button', { name: 'Edit' }).click()
  await userEvent.keyboard('{Control>}a{/Control}First')
  // The selection now lies inside the field, so the copy must be the field's text and not that of
  // the page.
  await userEvent.keyboard('{Control>}a{/Control}')
  expect(copied()).toBe('First')
  await scrollTo(200_000)
  // Kept as an element, so that `isConnected` can later prove that this very field was removed.
  const field = rowAt(0.5)!.querySelector('textarea')!
  await userEvent.fill(field, 'Second')
  view().focus()
  document.getSelection()!.selectAllChildren(view())
  const selected = copied()
  expect(selected).toMatch(
    /^Speaker 1\n00:00\nFirst\nDas Team .*\n\nSpeaker 2\n00:09\n1: The crew[^]*\nSecond\nDas Team/,
  )
  // Swaps what is drawn: the field with "Second" goes and the top of the record returns, yet the
  // copy must stay the same.
  await scrollTo(0)
  expect(field.isConnected).toBe(false)
  expect(copied()).toBe(selected)
})

it('goes to a far field that cannot be saved, and drops the edit with the record', async () => {
  await page.getByRole('button', { name: 'Edit' }).click()
  await scrollTo(200_000)
  const field = rowAt(0.5)!.querySelector('textarea')!
  await userEvent.clear(field)
  // Gives up focus, and then the selection, so that neither holds on to the field; the check after
  // scrolling needs it gone.
  field.blur()
  document.getSelection()!.removeAllRanges()
  await scrollTo(0)
  expect(field.isConnected).toBe(false)
  await page.getByRole('button', { name: 'Confirm' }).click()
  // The old element is detached, so the field that takes focus is a new one, recognised by the
  // same `data-draft` key.
  await expect.poll(() => document.activeElement?.getAttribute('data-draft')).toBe(field.dataset.draft)
  await expect.element(page.elementLocator(document.activeElement!)).toBeInViewport()

  // A new object for the same record must keep the edit; a record with another id, as below, must
  // end it and return to the top.
  detail.value = { ...detail.value! }
  await painted()
  expect(view().querySelector('textarea')).not.toBeNull()
  detail.value = offlineDetail(storedTask({ id: 8 }))
  await painted()
  expect([view().querySelector('textarea'), view().scrollTop]).toEqual([null, 0])
})
