/*
 * Mounts the list widgets and the filter menu in a browser, because the results depend on layout,
 * scrolling and focus. The first test joins the real pager to the parts that ask for more and lead
 * back up, inside a scroller of 300px with rows of 60px. The second works the menu by keyboard
 * alone.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { defineComponent, h, ref } from 'vue'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import EnterpriseBackToTop from './EnterpriseBackToTop.vue'
import EnterpriseListMore from './EnterpriseListMore.vue'
import OrganizationFilterMenu from './OrganizationFilterMenu.vue'
import { useEnterpriseRecordPager } from './useEnterpriseRecordPager'

let stage: Stage
afterEach(() => {
  stage.clear()
  vi.restoreAllMocks()
})

const find = (selector: string) => document.querySelector<HTMLElement>(selector)

it('fills the view page by page, waits for Retry after a failure, and leads back to the top', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const asked: number[] = []
  async function fetchPage(page: number) {
    // push returns the new length, so it is the third request that fails, whichever page it is
    // for. The retry is the fourth and succeeds.
    if (asked.push(page) === 3) throw new Error('offline')
    return { records: [page * 2, page * 2 + 1], total: 100 }
  }
  const List = defineComponent(() => {
    const { records, more, secondPageStart, reload } = useEnterpriseRecordPager(true, 2, fetchPage, String)
    void reload()
    const rows = () => records.value.map((key) => h('tr', { key, style: 'height: 60px' }, h('td', key)))
    return () =>
      h('div', [
        h('table', h('tbody', rows())),
        more.value && h(EnterpriseListMore, more.value),
        secondPageStart.value > 0 && h(EnterpriseBackToTop, { firstPageSize: secondPageStart.value }),
      ])
  })
  stage = put(() => h('div', { class: 'content-scroll', style: 'height: 300px; overflow: auto' }, h(List)))

  // Pages 1 and 2 make four rows, 240px in a view of 300px, so page 3 is asked for without any
  // scrolling.
  await vi.waitUntil(() => find('[role=alert]'))
  // Gives the list time to ask again by itself, which would show as a fourth entry in `asked`.
  await still()
  // A second page is shown already, but the button stays away while the list is at its top.
  expect([asked, find('.org-back-to-top')]).toEqual([[1, 2, 3], null])
  find('.org-list-more button')!.click()
  await vi.waitUntil(() => document.querySelectorAll('tr').length === 6)

  const scroller = find('.content-scroll')!
  scroller.scrollTop = 200
  await vi.waitUntil(() => asked.includes(4))
  ;(await vi.waitUntil(() => find('.org-back-to-top'))).click()
  await expect.poll(() => scroller.scrollTop).toBe(0)
})

it('opens a filter on its current choice, and tells "all" from 0', async () => {
  // 0 is falsy, so a menu that tested its value for truth would take "Pending" for no choice.
  const chosen = ref<unknown>(0)
  const options = [
    { value: null, label: 'All' },
    { value: 0, label: 'Pending' },
  ]
  const onChoice = (value: unknown) => (chosen.value = value)
  stage = put(() =>
    h(OrganizationFilterMenu, {
      label: 'Status',
      options,
      modelValue: chosen.value,
      'onUpdate:modelValue': onChoice,
    }),
  )
  find('button')!.focus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.poll(focused).toBe('Pending')
  // "Pending" is the last option, so the arrow goes round to "All".
  await userEvent.keyboard('{ArrowDown}{Enter}')
  // Choosing hands the focus back to the button, whose text now names the choice.
  expect([chosen.value, focused()]).toEqual([null, 'Status · All'])
})
