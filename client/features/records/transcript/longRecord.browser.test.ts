/*
 * Mounts the record view in a real browser, mostly with 5000 paragraphs, and checks that drawing
 * it piece by piece goes unnoticed by whoever scrolls, searches, copies, edits or uses the
 * keyboard. Before each test a stage is put up that renders whatever detail holds, so a test
 * changes the record by assigning to detail. The tests then find paragraphs by their data-row,
 * either by index or by what stands at a point of the screen. Since rows come in over time, they
 * wait by polling for a row or by letting frames be painted.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, nextTick, shallowRef } from 'vue'
import { painted, put, type Stage } from '@/kit/testing/stage'
import { loadLocale } from '@/locales'
import { TransTaskStatus } from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import TaskDetailView from '../detail/TaskDetailView.vue'
import { longParagraphs, offlineDetail, storedTask, TITLE } from '../detail/testing/records'
import type { RecordDetail } from '../stores/recordDetail'

const LENGTH = 5000
const detail = shallowRef<RecordDetail>()
let stage: Stage

const view = () => document.querySelector<HTMLElement>('.detail-transcript')!
/**
 * Null as long as the row isn't drawn, which several tests use to tell how far the drawing has
 * come.
 */
const row = (index: number) => view().querySelector<HTMLElement>(`[data-row="${index}"]`)
/**
 * The row at a share of the view's height, 50 px from its left edge: with the top at 100 and a
 * height of 400, a share of 0.5 looks at 300. Gives nothing where no row stands.
 */
const rowAt = (share: number): HTMLElement | null | undefined => {
  const { left, top, height } = view().getBoundingClientRect()
  return document.elementFromPoint(left + 50, top + height * share)?.closest<HTMLElement>('[data-row]')
}
/**
 * Two paints, because a scroll may cause changes that show only in the frame after it.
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
  const selection = document.getSelection()!
  // Sent from where the selection begins, so that it bubbles through the view as a real copy
  // would. There has to be a selection, or getRangeAt throws.
  selection.getRangeAt(0).startContainer.dispatchEvent(event)
  return event.defaultPrevented ? clipboardData.getData('text/plain') : String(selection)
}

beforeEach(async () => {
  await loadLocale('en-US')
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(LENGTH) }))
  stage = put(() =>
    h('div', { style: 'height: 600px; width: 872px' }, [
      h(TaskDetailView, { detail: detail.value!, recordTitle: TITLE, mode: 'split' }),
    ]),
  )
  await painted()
})
afterEach(() => {
  stage.clear()
  document.getSelection()!.removeAllRanges()
})

/**
 * The last row stands in the page, so there is no more waiting for the rest of the record.
 */
const isWhole = () => expect.poll(() => row(LENGTH - 1), { interval: 20 }).not.toBeNull()

it('reaches its end, and holds still while rows come in above', async () => {
  await isWhole()
  view().focus()
  await userEvent.keyboard('{End}')
  await expect.poll(() => rowAt(0.95)?.dataset.row).toBe(String(LENGTH - 1))
  await scrollTo(200_000)
  for (let step = 0; step < 8; step++) {
    const watched = rowAt(0.01)!
    const before = watched.getBoundingClientRect().top
    // Scrolling up by 250 must move the watched row down by just that: from 6 to 256 the
    // difference is 0. Rows above that changed their height on coming into view would show up
    // here, and 2 px are left for rounding.
    await scrollTo(view().scrollTop - 250)
    expect(Math.abs(watched.getBoundingClientRect().top - before - 250)).toBeLessThan(2)
    expect(rowAt(0.99)).toBeTruthy()
  }
})

// The record opens as a running meeting of 40 paragraphs, while the service already answers with a
// completed one of 400. The reader is at the end, where added rows could most easily pull the view
// along.
it('stays where somebody reads when the rest of the meeting comes in', async () => {
  const meeting = (length: number, status: number) =>
    storedTask({ status, paragraphList: longParagraphs(length) })
  const load = vi.spyOn(transTaskApi, 'getTransTaskById')
  onTestFinished(() => load.mockRestore())
  load.mockResolvedValue(meeting(400, TransTaskStatus.COMPLETED))
  detail.value = offlineDetail(meeting(40, TransTaskStatus.RUNNING))
  await expect.poll(() => row(39), { interval: 20 }).not.toBeNull()
  view().focus()
  await userEvent.keyboard('{End}')
  await expect.poll(() => rowAt(0.95)?.dataset.row).toBe('39')
  await painted()
  const top = rowAt(0.01)!.dataset.row

  // Makes the view ask the service again, which brings in rows 40 to 399.
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(() => row(399), { interval: 20 }).not.toBeNull()
  await painted()
  await painted()
  expect(rowAt(0.01)!.dataset.row).toBe(top)
})

it('is searched, copied and printed as a whole, and keeps the mark on what was found', async () => {
  const length = 1000
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(length) }))
  await nextTick()
  // Printing can't wait for rows to come in, so the last one is expected right after the event,
  // with no paint between.
  window.dispatchEvent(new Event('beforeprint'))
  expect(row(length - 1)).not.toBeNull()

  await painted()
  // The cast is needed because the DOM types don't declare find. It selects what it finds, and
  // that selection must outlive the scrolling and painting below.
  expect((window as unknown as { find(text: string): boolean }).find('777: The crew')).toBe(true)
  row(777)!.scrollIntoView({ block: 'center' })
  await painted()
  await painted()
  expect(String(document.getSelection())).toBe('777: The crew')
  // The neighbours pass too, as the middle of the view needn't fall exactly on the centred row.
  expect(rowAt(0.5)?.dataset.row).toMatch(/^77[678]$/)

  document.getSelection()!.selectAllChildren(document.body)
  const text = copied()
  // Takes the number that begins each original and compares the whole list from 0 to 999, so a
  // missing, doubled or misplaced paragraph fails. The translations are only counted.
  expect(text.match(/^\d+(?=: The crew)/gm)).toEqual(Array.from({ length }, (_, order) => `${order}`))
  expect(text.match(/^Das Team/gm)).toHaveLength(length)
})

it('is copied as a whole by whoever selects all before the rest is drawn', async () => {
  const length = 1000
  // Typing keeps the rest back.
  const typing = setInterval(() => window.dispatchEvent(new Event('input')), 20)
  let text = ''
  // Listens on the window, which the event reaches after the elements below it, and so reads the
  // selection as their handlers left it.
  const keep = () => (text = String(document.getSelection()))
  window.addEventListener('copy', keep)
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(length) }))
  await painted()
  view().focus()
  await userEvent.keyboard('{Control>}a{/Control}')
  // Shows that the rest was still held back when everything was selected. Without this the test
  // could pass on a record already drawn in full.
  expect(row(length - 1)).toBeNull()
  await userEvent.keyboard('{Control>}c{/Control}')
  clearInterval(typing)
  window.removeEventListener('copy', keep)
  expect(text.match(/^\d+(?=: The crew)/gm)).toHaveLength(length)
})

it('shows readings and fields only near the view, and keeps the field being typed in', async () => {
  const fields = () => view().querySelectorAll('textarea').length
  await isWhole()
  await page.getByRole('button', { name: 'Edit' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Original 00:00' })).toHaveFocus()
  await userEvent.keyboard('New ')
  await scrollTo(50_000)
  await expect.poll(() => rowAt(0.5)!.querySelector('textarea')).not.toBeNull()
  await userEvent.keyboard('text ')
  // The second word was typed after the row had gone far out of view, so both words in one field
  // prove that it kept its focus and its text.
  expect(row(0)!.querySelector('textarea')!.value).toMatch(/^New text 0: /)
  expect(fields()).toBeLessThan(200)

  const pane = view().parentElement!
  // In a hidden pane every row has an empty box at the same place, which must not count as near
  // the view, or thousands of fields would come in at once.
  pane.style.display = 'none'
  await painted()
  await painted()
  expect(fields()).toBeLessThan(200)
  pane.style.display = ''
  await painted()

  const other = rowAt(0.5)!
  await userEvent.fill(other.querySelector('textarea')!, 'Second')
  await scrollTo(200_000)
  // Takes the focus out of the second field, so that nothing holds it when the view scrolls on.
  // The copy must still contain what was typed there.
  view().focus()
  await scrollTo(250_000)
  document.getSelection()!.selectAllChildren(view())
  expect(copied()).toMatch(/^Speaker 1\s+00:00\s+New text 0: [^]*\nSecond\n/)
})

it('begins an edit where somebody has scrolled to, and stays there when it is given up', async () => {
  await isWhole()
  await scrollTo(200_000)
  const watched = rowAt(0.5)!
  const first = Number(rowAt(0.01)!.dataset.row)
  // Turned into a plain object, so that toEqual compares the numbers of the box.
  const place = watched.getBoundingClientRect().toJSON()
  await page.getByRole('button', { name: 'Edit' }).click()
  await expect.poll(() => document.activeElement!.matches('textarea')).toBe(true)
  // Safari wouldn't hold the text still if its fields were higher than it.
  expect(watched.getBoundingClientRect().toJSON()).toEqual(place)
  await userEvent.keyboard('New ')
  const field = document.activeElement as HTMLTextAreaElement
  expect(field.value).toMatch(/^New /)
  await expect.element(page.elementLocator(field)).toBeInViewport({ ratio: 1 })
  // The edit begins in the first or second row in view: with row 310 at the top, that is 310 or
  // 311.
  expect(Number(field.closest<HTMLElement>('[data-row]')!.dataset.row) - first).toBeLessThan(2)
  await expect.element(page.elementLocator(watched)).toBeInViewport()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await painted()
  // The same element, and not just the same paragraph drawn anew.
  expect(rowAt(0.5)).toBe(watched)
})

it('begins an edit also where nothing is drawn yet', async () => {
  view().scrollTop = view().scrollHeight
  expect(row(LENGTH - 1)).toBeNull()
  const edit = page.getByRole('button', { name: 'Edit' }).element() as HTMLElement
  // Clicked directly and without a wait after the scroll, since the time that a simulated click
  // takes could be enough for the end to be drawn.
  edit.click()
  await expect.poll(() => document.activeElement!.matches('textarea')).toBe(true)
  await expect.element(page.elementLocator(document.activeElement!)).toBeInViewport()
})

it('goes to a far field that cannot be saved, and drops the edit with the record', async () => {
  await isWhole()
  await page.getByRole('button', { name: 'Edit' }).click()
  await scrollTo(200_000)
  await expect.poll(() => rowAt(0.5)!.querySelector('textarea')).not.toBeNull()
  const field = rowAt(0.5)!.querySelector('textarea')!
  // An emptied paragraph can't be saved. Focus and selection are then taken away, as either might
  // keep the field in the page.
  await userEvent.clear(field)
  field.blur()
  document.getSelection()!.removeAllRanges()
  await scrollTo(0)
  await expect.poll(() => field.isConnected).toBe(false)
  await page.getByRole('button', { name: 'Confirm' }).click()
  // The field was removed and is made anew on the way back, so it is known by its data-draft and
  // not by identity.
  await expect.poll(() => document.activeElement?.getAttribute('data-draft')).toBe(field.dataset.draft)
  await expect.element(page.elementLocator(document.activeElement!)).toBeInViewport()

  // A new object for the same record keeps the edit. Another id, as below, drops it and returns to
  // the top.
  detail.value = { ...detail.value! }
  await painted()
  expect(view().querySelector('textarea')).not.toBeNull()
  detail.value = offlineDetail(storedTask({ id: 8 }))
  await painted()
  expect([view().querySelector('textarea'), view().scrollTop]).toEqual([null, 0])
})

it('is one stop of the Tab key, from which the arrows go to the names', async () => {
  await isWhole()
  const name = () => document.activeElement!.getAttribute('aria-label')
  await scrollTo(100_000)
  view().focus()
  await userEvent.keyboard('{ArrowDown}')
  const first = document.activeElement!.closest<HTMLElement>('[data-row]')!
  await expect.element(page.elementLocator(document.activeElement!)).toBeInViewport()
  // Two down and one up come to one row further: from row 10 over 11 and 12 back to 11.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}')
  const next = Number(first.dataset.row) + 1
  expect(document.activeElement!.closest<HTMLElement>('[data-row]')!.dataset.row).toBe(String(next))
  expect(name()).toMatch(/^Speaker \d \d/)

  await userEvent.keyboard('{Enter}')
  await expect.poll(() => document.activeElement!.getAttribute('role')).toBe('dialog')
  await userEvent.keyboard('{Escape}')
  // Closing the dialog returns the focus to a name, from where one Tab must leave the view. Going
  // back then lands on the view itself and not on a name.
  await expect.poll(name).toMatch(/^Speaker \d \d/)
  await userEvent.keyboard('{Tab}')
  expect(view().contains(document.activeElement)).toBe(false)
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  expect(document.activeElement).toBe(view())
})
