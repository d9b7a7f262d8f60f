/*
 * Checks how records are merged, normalised and written out for the detail view, mostly with
 * tables of cases that call the plain functions directly. The last test drives useRecordDetail
 * with a mocked request, whose answers it gives in the wrong order on purpose.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { TransTask } from '@shared/service/records'
import { transTaskApi } from '../api/transTaskApi'
import { normaliseOwnedTaskDetail, normaliseSharedRecordDetail } from './recordDetail'
import { formatRecordDateLine } from './recordTime'
import { mergeTaskRecord, ownedLocator } from './titles'
import { useRecordDetail } from './useRecordDetail'

// The spy sits on the API object that the tests share, so it must be taken off again.
afterEach(() => vi.restoreAllMocks())

// The held title dates from 2000 ms: the text 1000 is read as older, 3000 as newer. An empty name
// does not replace a title even when newer, while a time that cannot be read does not hold a title
// back.
it.each([
  ['an older title', { name: 'Other', useCustomName: true, updateTime: '1000' }, 'Mine'],
  ['a newer record without a title', { name: '', useCustomName: false, updateTime: 3000 }, 'Mine'],
  ['a newer title', { name: 'Other', useCustomName: true, updateTime: '2025-01-01T00:00:00Z' }, 'Other'],
  ['a title of unknown age', { name: 'Other', useCustomName: true, updateTime: 'never' }, 'Other'],
])('merges %s into a renamed record', (_name, incoming, name) => {
  // The incoming records carry no paragraphs, so the held ones must survive the merge.
  const held = { id: 1, name: 'Mine', useCustomName: true, updateTime: 2000, paragraphList: [{ id: 5 }] }
  expect(mergeTaskRecord(held, { id: 1, ...incoming })).toMatchObject({
    name,
    useCustomName: true,
    paragraphList: [{ id: 5 }],
  })
})

// In turn: an order used twice, an order that is missing, a translation for order 5 where only 4
// exists, and a blank language.
it.each([
  ['source', [4, 4], []],
  ['source', [undefined], []],
  ['target', [4], [{ paragraphOrder: 5, targetLang: 'de' }]],
  ['target', [4], [{ paragraphOrder: 4, targetLang: ' ' }]],
])('refuses a presentation with a doubtful %s layout (%#)', (side, orders, multiTargetParagraphList) => {
  const paragraphList = orders.map((paragraphOrder) => ({ paragraphOrder }))
  const task = { id: 31, paragraphList, multiTargetParagraphList }
  // The same paragraphs pass for an ordinary task; only a speech share is held to the strict
  // layout.
  expect(() => normaliseOwnedTaskDetail(task)).not.toThrow()
  expect(() => normaliseOwnedTaskDetail({ ...task, speechShareMode: true })).toThrow(
    `Invalid speech-share ${side} paragraph layout: taskId=31`,
  )
})

// canExport is granted over a default of false, an undefined canRename keeps its default of true,
// and canGenerateSummary, which is not mentioned, stays false.
it('lays what the service allows over the rights of a shared record, flag by flag', () => {
  const record = { grantId: 2, capabilities: { canExport: true, canRename: undefined } }
  expect(normaliseSharedRecordDetail(record).capabilities).toMatchObject({
    canExport: true,
    canRename: true,
    canGenerateSummary: false,
  })
})

// 3661 s is just over 61 minutes and rounds up to 62, so 1 hr 2 min. 1e30 is a finite number but
// beyond what a Date can hold, which leaves the duration alone.
it.each([
  [new Date(2025, 2, 5, 9, 7).getTime(), 3661, 'Mar 5, 2025 · 9:07 AM · 1 hr 2 min'],
  [String(new Date(2025, 11, 31, 0, 0).getTime()), 3600, 'Dec 31, 2025 · 12:00 AM · 1 hr'],
  [' ', 59, '1 min'],
  [1e30, Number.NaN, '0 min'],
])('writes the date line of %j and %d s', (time, seconds, line) => {
  expect(formatRecordDateLine(time, seconds)).toBe(line)
})

it('shows the record that was asked for last, whichever answers last', async () => {
  // Holds the resolvers, so that the test decides which request is answered first. load has to
  // send its request before it first waits, or answers[1] would not exist yet.
  const answers: ((task: TransTask) => void)[] = []
  vi.spyOn(transTaskApi, 'getTransTaskById').mockImplementation(
    () => new Promise((give) => answers.push(give)),
  )
  const { detail, load } = useRecordDetail()
  const loads = [load(ownedLocator(1)), load(ownedLocator(2))]
  answers[1]!({ id: 2 })
  await loads[1]
  answers[0]!({ id: 1 })
  // The overtaken load still gives its own caller record 1; only the shown detail stays at 2.
  expect((await loads[0]!).taskId).toBe(1)
  expect(detail.value?.taskId).toBe(2)
})
