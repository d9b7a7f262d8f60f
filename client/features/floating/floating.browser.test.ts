/*
 * Mounts the subtitle window and its settings dialog in a browser and checks what they draw, send
 * and store. For the window, `open` sets up a hand-made `desktopAPI`, and the tests play the
 * shell: they push states, release the held first load and read the bounds sent back. For the
 * dialog, `edit` stores a known look, presses buttons by name and gives what the store holds
 * afterwards. Both put their stage in one shared variable, which is cleared after each test
 * together with the API and local storage.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, ref } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { painted, put, type Stage, still } from '@/kit/testing/stage'
import {
  DEFAULT_PIP_STATE,
  type MacPipState,
  type PipBounds,
  type PipEntry,
} from '@shared/desktop/floatingWindow'
import type { ShellSystemInfo } from '@shared/desktop/system'
import PipSettingsDialog from './settings/PipSettingsDialog.vue'
import MacPipWindow from './view/MacPipWindow.vue'

let stage: Stage
afterEach(() => {
  stage.clear()
  delete window.desktopAPI
  localStorage.clear()
})

const button = (name: string): HTMLElement | null => document.querySelector(`button[aria-label="${name}"]`)

describe('the floating window', () => {
  const entry = (sourceText: string, targetText = '') => ({ sourceText, targetText }) as PipEntry
  const lines = () => [...document.querySelectorAll('[role=log] p')].map((line) => line.textContent)

  // The API must be in place before the window is mounted. `getMacPipState` stays pending until a
  // test calls `finishLoading`, which lets a newer state be pushed first.
  async function open() {
    await page.viewport(492, 264)
    let hear!: (state: MacPipState) => void
    let finishLoading!: (state: MacPipState) => void
    const bounds: PipBounds[] = []
    const info = { platform: 'win32', nativeCapabilities: { desktop_windows_pip_task_control: true } }
    window.desktopAPI = {
      getMacPipState: () => new Promise((resolve) => (finishLoading = resolve)),
      onMacPipStateChanged: (listener) => ((hear = listener), () => undefined),
      getSystemInfo: async () => info as unknown as ShellSystemInfo,
      requestMacPipTogglePlayPause: async () => true,
      getMacPipBounds: async () => ({ x: 100, y: 100, width: 492, height: 264 }),
      setMacPipBounds: async (sent) => (bounds.push(sent), sent),
    }
    stage = put(() => h(MacPipWindow))
    const push = (state: Partial<MacPipState>) => (hear({ ...DEFAULT_PIP_STATE, ...state }), painted())
    return { push, finishLoading, bounds }
  }

  // Each line of a translation is a paragraph of its own, and an entry without one adds none. The
  // text with tags must come back whole: parsed as markup, it would read `two`.
  it.each([
    ['mixed', ['one', 'eins', 'un', '<b>two</b>']],
    ['original-only', ['one', '<b>two</b>']],
    ['translation-only', ['eins', 'un']],
  ] as const)('shows as %s what was pushed, not the older state that loads later', async (mode, expected) => {
    const { push, finishLoading } = await open()
    expect(lines()).toEqual([' ... '])
    await push({ textDisplayMode: mode, entries: [entry('one', 'eins\nun'), entry('<b>two</b>')] })
    finishLoading({ ...DEFAULT_PIP_STATE })
    await painted()
    expect(lines()).toEqual(expected)
  })

  it('shows which words may still change, and which are being heard', async () => {
    const { push } = await open()
    const textsOf = (selector: string) =>
      [...document.querySelectorAll(selector)].map((shown) => shown.textContent)
    // Ranges are start and end offsets, the end excluded, into the whole text with its line break
    // counted: 13 to 17 is ` Wir`, the break sits at 17, and 26 to 29 is ` On` in the second line.
    const newest = {
      ...entry('Good morning. We can', 'Guten Morgen. Wir\nBonjour. On'),
      sourceInterim: [[13, 20]],
      targetInterim: [
        [13, 17],
        [26, 29],
      ],
    } as PipEntry
    await push({ taskStatus: 'running', entries: [entry('One.', 'Eins.'), newest] })
    const italic = [...document.querySelectorAll('[role=log] span')].filter(
      (shown) => getComputedStyle(shown).fontStyle === 'italic',
    )
    expect(italic.map((shown) => shown.textContent)).toEqual([' We can', ' Wir', ' On'])
    expect(lines()).toEqual(['One.', 'Eins.', 'Good morning. We can', 'Guten Morgen. Wir', 'Bonjour. On'])
    expect(textsOf('.hearing')).toEqual([' We can'])
    await push({ taskStatus: 'paused', entries: [newest] })
    expect(textsOf('.hearing')).toEqual([])
  })

  it('keeps the newest line in view, and offers no pause to a viewer', async () => {
    const { push } = await open()
    const entries = Array.from({ length: 10 }, () => entry('words '.repeat(30)))
    await push({ taskStatus: 'running', entries })
    expect(button('Pause Translation')).not.toBeNull()
    await push({ taskStatus: 'running', entries, fontSize: 32, mode: 'viewer' })
    expect(button('Pause Translation')).toBeNull()
    const { bottom } = document.querySelector('.pip-entry:last-child')!.getBoundingClientRect()
    // 264 is the height of the viewport set in `open`: the newest entry has to end within 24 px of
    // the lower edge.
    expect(Math.abs(264 - bottom)).toBeLessThan(24)
  })

  // The window starts at 100, 100 with 492 by 264. Pulling `w` by 400 would leave a width of 92,
  // so it stops at 360, and the left edge at 592 - 360 = 232 because the right edge stays put. `s`
  // stops likewise at a height of 140.
  it.each([
    ['w', 400, { x: 232, y: 100, width: 360, height: 264 }],
    ['nw', -50, { x: 50, y: 50, width: 542, height: 314 }],
    ['s', -400, { x: 100, y: 100, width: 492, height: 140 }],
  ])('is resized at %s by %i, with one message for moves within a frame', async (edge, by, expected) => {
    const { bounds } = await open()
    const point = (type: string, at: number) =>
      button(`Resize ${edge}`)!.dispatchEvent(
        new PointerEvent(type, { screenX: at, screenY: at, bubbles: true }),
      )
    point('pointerdown', 0)
    point('pointermove', by / 2)
    point('pointermove', by)
    // Before the shell has even told where the window is.
    point('pointerup', by)
    point('pointermove', 7)
    await painted()
    expect(bounds).toEqual([expected])
  })
})

describe('the settings of the subtitles', () => {
  const STORED = { autoEnter: true, textDisplayMode: 'mixed', fontSize: 24, widgetOpacity: 85 } as const

  async function edit(variant: string, presses: string[]) {
    await page.viewport(900, 700)
    const isOpen = ref(false)
    const follow = (open: boolean) => (isOpen.value = open)
    stage = put(() =>
      h(PipSettingsDialog, { variant, modelValue: isOpen.value, 'onUpdate:modelValue': follow }),
    )
    const config = useUserConfigStore()
    config.updatePipConfig(STORED)
    // The dialog is opened again before a press if the last one closed it, so `Close` can be
    // followed by `Confirm`.
    for (const name of presses) {
      follow(true)
      await still()
      ;(button(name) ?? (page.getByRole('button', { name }).element() as HTMLElement)).click()
      await still()
    }
    await vi.waitFor(() => expect(isOpen.value).toBe(false))
    return config.config.global.pip
  }

  // In the first case 24 goes to 28 and 32, and the third press finds the end of the list. An
  // opacity of 85 is no step and counts as 100, so one step down gives 90. In the last case
  // `Close` has dropped the edits, and `Confirm` stores the look unchanged.
  it.each([
    [
      'mac',
      ['A+', 'A+', 'A+', 'Decrease opacity', 'Original'],
      { fontSize: 32, widgetOpacity: 90, textDisplayMode: 'original-only' },
    ],
    ['phone', ['A+', 'A-', 'Auto-enable'], { fontSize: 14, autoEnter: false }],
    ['mac', ['A+', 'Translation', 'Close'], {}],
  ])('%s stores after %j and Confirm only what was confirmed', async (variant, presses, changed) => {
    expect(await edit(variant, [...presses, 'Confirm'])).toEqual({ ...STORED, ...changed })
  })
})
