/*
 * Drives the date range picker as a user would, with mouse and keys, alone, inside a popup panel
 * and inside a dialog. Each test mounts its own stage, acts, and then compares the reported
 * values, the calendar's visibility and the text of the focused element. The press helper waits
 * after each click, because the calendar opens and closes with a delay.
 */
import { afterEach, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import BaseDialog from '../dialog/BaseDialog.vue'
import PopupPanel from '../floating/PopupPanel.vue'
import { focused, put, type Stage, still } from '../testing/stage'
import DateRangePicker from './DateRangePicker.vue'

let stage: Stage
afterEach(() => stage.clear())

/**
 * Months count from zero, so 2 is March. Days past the 31st roll over into the next months, which
 * the key test relies on.
 */
const march = (day: number): number => new Date(2025, 2, day).getTime()
const isCalendarOpen = (): boolean => document.querySelector('.date-range-popper[aria-hidden=false]') !== null
async function press(target: string | Element): Promise<void> {
  await userEvent.click(typeof target === 'string' ? document.querySelector(target)! : target)
  await still()
}

it('reports whole days from inside a panel, which stays open, and shows only what its owner takes', async () => {
  const changes: unknown[] = []
  const picker = () =>
    h(DateRangePicker, {
      startDate: String(march(10)),
      endDate: String(march(12)),
      lazy: true,
      onChange: (...ends) => changes.push(ends),
      'onUpdate:endDate': (end) => changes.push(end),
    })
  stage = put(() =>
    h(
      PopupPanel,
      { label: 'Filter' },
      {
        trigger: ({ toggle }: { toggle: () => void }) => h('button', { onClick: toggle }, 'Filter'),
        default: picker,
      },
    ),
  )
  await press('button')
  await press('.date-range-trigger')
  // Picks the 1st and then the 5th of March in the left month.
  for (const day of [1, 5]) await press(document.querySelectorAll('.is-left td.available')[day - 1]!)
  // The trigger has the focus again and still shows the old range.
  expect([isCalendarOpen(), focused()]).toEqual([false, '2025.03.10 – 2025.03.12'])
  await press('.date-range-clear')
  expect(focused()).toBe('2025.03.10 – 2025.03.12')
  // The end is first reported as a text of the 5th's midnight, then as a number in the change
  // event, one millisecond before the 6th. Clearing reports null and then two undefined ends.
  expect(changes).toEqual([String(march(5)), [march(1), march(6) - 1], null, [undefined, undefined]])
})

it('begins a month right below its weekdays, and lets nobody press a day that it hides', async () => {
  // It begins on a Sunday, as English weeks do.
  const november = String(new Date(2026, 10, 1).getTime())
  stage = put(() => h(DateRangePicker, { startDate: november, endDate: november }))
  await press('.date-range-trigger')
  const month = document.querySelector('.is-left .el-date-table')!
  const weekdays = month.querySelector('tr')!.getBoundingClientRect()
  const first = month.querySelector('td.available')!.getBoundingClientRect()
  // The cell of the following month still takes up its place, so the point is looked up 10 px
  // inside it.
  const { x, y } = month.querySelector('td.next-month')!.getBoundingClientRect()
  const pressed = document.elementFromPoint(x + 10, y + 10)?.closest('td')
  // The first row touches the weekdays with no gap. Null, not undefined, means that something was
  // hit at the point but that it lies in no cell.
  expect([Math.round(first.top - weekdays.bottom), pressed]).toEqual([0, null])
})

it('opens with this month on the right, and takes the first Escape inside a dialog', async () => {
  const dialog = reactive({ modelValue: true, closeOnPressEscape: true })
  stage = put(() =>
    h(BaseDialog, { ...dialog, 'onUpdate:modelValue': (isOpen) => (dialog.modelValue = isOpen) }, () =>
      h(DateRangePicker, { containEscape: true, currentMonthOnRight: true }),
    ),
  )
  await still()
  await press('.date-range-trigger')
  // Today has to be a selectable day of the right month, not a day borrowed from a neighbouring
  // one.
  expect(document.querySelector('.is-right td.today.available')).not.toBeNull()
  expect(document.activeElement?.closest('.date-range-popper')).not.toBeNull()
  await userEvent.keyboard('{Escape}')
  await still()
  // The first Escape closes only the calendar and hands the focus back to the trigger; the second
  // reaches the dialog.
  expect([isCalendarOpen(), dialog.modelValue, focused()]).toEqual([false, true, 'Start date – End date'])
  await userEvent.keyboard('{Escape}')
  expect(dialog.modelValue).toBe(false)
})

it('is answered by keys alone, over the edge of a month, and lets Tab go on behind its trigger', async () => {
  const chosen: unknown[] = []
  const onChange = (...ends: unknown[]) => chosen.push(ends)
  stage = put(() => [
    h(DateRangePicker, { startDate: String(march(30)), endDate: String(march(30)), onChange }),
    h('button', 'next'),
  ])
  const pressKeys = async (...keys: string[]): Promise<void> => {
    for (const key of keys) {
      await userEvent.keyboard(`{${key}}`)
      await still()
    }
  }
  await press('.date-range-trigger')
  // The focus starts on the 30th. Left and Enter choose the 29th as the start, and the arrows down
  // then walk on in weeks.
  await pressKeys('ArrowLeft', 'Enter', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown')
  await pressKeys('ArrowDown', 'ArrowUp', 'Enter')
  // Six steps down and one up make 35 days, so the end is day 29 + 35 = 64 counted from March,
  // which is the 3rd of May. Its last millisecond is march(65) - 1.
  expect(chosen).toEqual([[march(29), march(29 + 36) - 1]])
  expect([isCalendarOpen(), focused()]).toEqual([false, '2025.03.30 – 2025.03.30'])

  await pressKeys('Enter')
  // Tab is pressed until it leaves the last stop in the panel, which closes the calendar. The
  // focus then goes to the clear button behind the trigger, not to the start of the page.
  while (isCalendarOpen()) await pressKeys('Tab')
  expect(focused()).toBe('Clear')
})
