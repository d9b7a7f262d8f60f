/*
 * Walks through the guide of the virtual microphone as it looks on macOS and on Windows. The
 * platform set on window.desktopAPI before mounting selects the pages, and a small reactive host
 * holds whether the dialog is open. Each press waits until the page has settled, so the text can
 * be read right after it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { put, type Stage, still } from '@/kit/testing/stage'
import VirtualMicGuideDialog from './VirtualMicGuideDialog.vue'

let stage: Stage
const host = reactive({ open: true })
const onConfirm = vi.fn<() => void>()
const press = async (name: string): Promise<void> => {
  await userEvent.click(page.getByRole('button', { name }))
  await still()
}
const text = (): string => document.querySelector('.mic-guide-text')!.textContent.trim()

async function open(platform: string): Promise<void> {
  window.desktopAPI = { platform }
  host.open = true
  stage = put(() =>
    h(VirtualMicGuideDialog, {
      modelValue: host.open,
      'onUpdate:modelValue': (value: boolean) => (host.open = value),
      onConfirm,
    }),
  )
  await still()
}
afterEach(() => {
  stage.clear()
  delete window.desktopAPI
  onConfirm.mockClear()
})

// The macOS guide has three pages, so two presses of Next reach the one with Confirm. Confirming
// calls the host once and leaves host.open true.
it('stays open when it is confirmed: its host decides', async () => {
  await open('darwin')
  await press('Next')
  await press('Next')
  expect(text()).toBe('Select Vavuze ZI Translation Mic as the microphone input in your meeting software.')
  await press('Confirm')
  expect([onConfirm.mock.calls.length, host.open]).toEqual([1, true])
})

it('stops the video when its page is left, and begins anew after it was closed', async () => {
  await open('win32')
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause')
  await press('Next')
  // The first Windows page has no picture and so shows the video; leaving it pauses exactly once.
  expect([pause.mock.calls.length, text().slice(0, 7)]).toEqual([1, 'Step 1:'])
  await press('Close')
  host.open = true
  await still()
  // Text of the first page: the guide did not reopen at step 1, where it was closed.
  expect(text()).toContain('tutorial video')
  expect(pause.mock.calls.length).toBeGreaterThan(1)
  pause.mockRestore()
})
