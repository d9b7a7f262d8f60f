import { afterEach, beforeEach, expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, shallowRef } from 'vue'
import { painted, put, type Stage } from '@/kit/testing/stage'
import { loadLocale } from '@/locales'
import type { RecordDetail } from '../stores/recordDetail'
import TaskDetailView from './TaskDetailView.vue'
import { longParagraphs, offlineDetail, storedTask, TITLE } from './testing/records'

const detail = shallowRef<RecordDetail>()
let stage: Stage

const view = () => document.querySelector<HTMLElement>('.detail-transcript')!
const row = (index: number) => view().querySelector<HTMLElement>(`[data-row="${index}"]`)
const rowAt = (share: number): HTMLElement | null | undefined => {
  const { left, top, height } = view().getBoundingClientRect()
  return document.elementFromPoint(left + 50, top + height * share)?.closest<HTMLElement>('[data-row]')
}
async function scrollTo(top: number): Promise<void> {
  view().scrollTop = top
  await painted()
  await painted()
}

beforeEach(async () => {
  await loadLocale('en-US')
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(5000) }))
  stage = put(() =>
    h('div', { style: 'height: 600px; width: 872px' }, [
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
    const watched = rowAt(0.01)!
    const before = watched.getBoundingClientRect().top
    await scrollTo(view().scrollTop - 250)
    expect(Math.abs(watched.getBoundingClientRect().top - before - 250)).toBeLessThan(2)
    expect(rowAt(0.99)).toBeTruthy()
  }
  expect(view().querySelectorAll('[data-row]').length).toBeLessThan(20)
})

it('keeps a selection and the field being typed in when they leave the view', async () => {
  document.getSelection()!.setBaseAndExtent(row(1)!, 0, row(3)!, 1)
  const selected = String(document.getSelection())
  await scrollTo(50_000)
  expect(String(document.getSelection())).toBe(selected)

  await page.getByRole('button', { name: 'Edit' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Original 00:00' })).toHaveFocus()
  await scrollTo(50_000)
  await userEvent.keyboard('New ')
  expect(row(0)!.querySelector('textarea')!.value).toMatch(/^New 0: /)
})

it('selects the whole record with the page, not only the rows that are drawn', async () => {
  detail.value = offlineDetail(storedTask({ paragraphList: longParagraphs(300) }))
  await painted()
  document.getSelection()!.selectAllChildren(document.body)
  await expect.poll(() => String(document.getSelection()).match(/^\d+: The crew/gm)?.length).toBe(300)
  document.getSelection()!.removeAllRanges()
  await expect.poll(() => view().querySelectorAll('[data-row]').length).toBeLessThan(20)
})

it('goes to a far field that cannot be saved, and drops the edit with the record', async () => {
  await page.getByRole('button', { name: 'Edit' }).click()
  await scrollTo(200_000)
  const field = rowAt(0.5)!.querySelector('textarea')!
  await userEvent.clear(field)
  field.blur()
  document.getSelection()!.removeAllRanges()
  await scrollTo(0)
  expect(field.isConnected).toBe(false)
  await page.getByRole('button', { name: 'Confirm' }).click()
  await expect.poll(() => document.activeElement?.getAttribute('data-draft')).toBe(field.dataset.draft)
  await expect.element(page.elementLocator(document.activeElement!)).toBeInViewport()

  detail.value = { ...detail.value! }
  await painted()
  expect(view().querySelector('textarea')).not.toBeNull()
  detail.value = offlineDetail(storedTask({ id: 8 }))
  await painted()
  expect([view().querySelector('textarea'), view().scrollTop]).toEqual([null, 0])
})
