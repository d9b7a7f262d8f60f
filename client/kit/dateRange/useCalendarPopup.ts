/*
 * Runs a calendar popup from a separate trigger: it creates the calendar when needed, moves the
 * focus to a day once it shows, and gives the focus back when it closes. The caller puts the
 * returned class on the panel and reports visibility through onVisibleChange, which sets off the
 * focusing. Keys are heard for the whole window but handled only while the calendar is open.
 */
import { useEventListener } from '@vueuse/core'
import { nextTick, type Ref, ref, useId } from 'vue'
import { leavesByTab } from '../floating/tabStops'
import { focusChosenDay, onDayKey } from './dayKeys'

interface Calendar {
  handleOpen(): void
  handleClose(): void
}

/** Opens and closes Element Plus's calendar from a trigger of our own, and takes the focus there and back. */
export function useCalendarPopup(
  calendar: Readonly<Ref<Calendar | null>>,
  options: { lazy: boolean; containEscape: boolean; currentMonthOnRight: boolean },
  label: () => string,
) {
  // The panel is searched for in the whole document, so each instance needs a class of its own.
  const panelClass = `date-range-panel-${useId()}`
  const isCreated = ref(!options.lazy)
  const isOpen = ref(false)
  let opener: Element | null = null

  const inPanel = (selector: string): HTMLElement | null =>
    document.querySelector(`.${CSS.escape(panelClass)} ${selector}`)

  async function open(): Promise<void> {
    opener = document.activeElement
    isOpen.value = isCreated.value = true
    // A lazy calendar exists only after this render. It may have been closed in the meantime,
    // hence the second look at isOpen.
    await nextTick()
    if (isOpen.value) calendar.value?.handleOpen()
  }
  function returnFocus(): void {
    if (opener instanceof HTMLElement) opener.focus({ preventScroll: true })
  }

  async function onShown(): Promise<void> {
    await nextTick()
    const panel = inPanel('.el-picker-panel')
    panel?.closest('[role=dialog]')?.setAttribute('aria-label', label())
    const showsTwoMonths = Boolean(inPanel('.is-right .el-date-table')?.offsetWidth)
    const isTodayOnLeft = inPanel('.is-left td.today:not(.prev-month, .next-month)') !== null
    // With two months shown and today in the left one, one step back moves this month to the
    // right.
    if (options.currentMonthOnRight && showsTwoMonths && isTodayOnLeft)
      inPanel('.is-left .arrow-left')?.click()
    await nextTick()
    if (panel) focusChosenDay(panel)
  }
  function onVisibleChange(isVisible: boolean): void {
    isOpen.value = isVisible
    if (isVisible) void onShown()
    else if (document.activeElement === document.body || inPanel(':focus')) returnFocus()
  }

  function close(): void {
    isOpen.value = false
    calendar.value?.handleClose()
    returnFocus()
  }
  function onKey(event: KeyboardEvent): void {
    if (!isOpen.value) return
    const panel = inPanel('.el-picker-panel')
    if (event.key === 'Escape') {
      if (options.containEscape) {
        event.preventDefault()
        // Keeps the Escape from a surrounding dialog, which would otherwise close too.
        event.stopImmediatePropagation()
      }
      close()
    } else if (panel?.contains(event.target as Node)) {
      if (leavesByTab(panel, event)) {
        close()
        // Closing has put the focus on the opener. A plain Tab goes on from there by itself;
        // Shift+Tab is stopped so that it rests on the opener.
        if (event.shiftKey) event.preventDefault()
      } else void onDayKey(panel, event)
    }
  }
  // Capturing lets this run before the handlers of elements inside the page.
  useEventListener('keydown', onKey, { capture: true })

  return { panelClass, isCreated, isOpen, open, onVisibleChange }
}
