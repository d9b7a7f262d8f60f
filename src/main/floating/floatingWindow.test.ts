/*
 * Runs the real floating window code against a fake Electron, with fake timers and a real bounds
 * file in a temporary folder. The displays, the pointer and the load failure are module variables
 * that the fakes read at each call, so a test changes the world by assigning them. Each test calls
 * start() for a fresh set of windows, drives the returned object, then checks three outcomes: the
 * window's bounds, what the file holds and what was sent to the pages.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Rectangle } from 'electron'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RuntimeStage } from '../stage/runtimeStage'
import { createShellWindows } from '../window/shellWindows'

/**
 * The two areas touch at x = 1440. The main window in start() stands at x = 1500, on MONITOR, so
 * the default place is x = 1440 + 1920 - 492 - 48 = 2820 and y = 0 + 72.
 */
const LAPTOP = { x: 0, y: 25, width: 1440, height: 875 }
const MONITOR = { x: 1440, y: 0, width: 1920, height: 1080 }
const ACTIVE = { translationActive: true }

let areas: Rectangle[]
let pointer = { x: 0, y: 0 }
let loadFailure: Error | null
const showDock = vi.fn(async () => undefined)
const screen = Object.assign(new EventEmitter(), {
  getAllDisplays: () => areas.map((workArea) => ({ workArea })),
  // A simple stand for Electron's matching: the last area that begins at or left of x, else the
  // first. It needs the areas sorted by x. x = 1500 gives MONITOR, x = -2000 gives LAPTOP.
  getDisplayMatching: ({ x }: Rectangle) => ({ workArea: areas.findLast((area) => area.x <= x) ?? areas[0] }),
  getCursorScreenPoint: () => pointer,
})

class FakeWindow extends EventEmitter {
  readonly sent: [channel: string, payload: unknown][] = []
  readonly webContents = Object.assign(new EventEmitter(), {
    send: (channel: string, payload: unknown) => this.sent.push([channel, payload]),
    getURL: () => 'https://app.test/global?desktopWindow=other',
    isDestroyed: () => false,
    setWindowOpenHandler: vi.fn(),
  })
  isGone = false
  fillsScreen = false
  constructor(public bounds: Rectangle) {
    super()
    const calls = 'show moveTop setAlwaysOnTop setVisibleOnAllWorkspaces setFullScreenable'.split(' ')
    // Every one of these answers false, so the window is neither focused nor in simple full
    // screen. That leaves the pointer to decide about interaction, and fillsScreen about full
    // screen.
    for (const name of [...calls, 'isFocused', 'isSimpleFullScreen'])
      Object.assign(this, { [name]: () => false })
  }
  /**
   * ready-to-show is emitted before the promise settles, so once open() has resolved the window is
   * already placed and shown. A failed load emits nothing, and the window stays hidden.
   */
  loadURL = vi.fn(async () => {
    await Promise.resolve()
    if (loadFailure) throw loadFailure
    this.emit('ready-to-show')
  })
  isDestroyed = () => this.isGone
  isFullScreen = () => this.fillsScreen
  getBounds = () => this.bounds
  setBounds = (bounds: Rectangle) => (this.bounds = bounds)
  /**
   * The order matters: the close listener still reads the bounds of a living window, while closed
   * listeners find it destroyed. All of it is synchronous, so a test can check the result on the
   * next line.
   */
  close(): void {
    this.emit('close')
    this.isGone = true
    this.emit('closed')
  }
}

// doMock is not hoisted, so it can use the class and the screen defined above. For the same reason
// the code under test must be imported after it, dynamically.
vi.doMock('electron', () => ({ BrowserWindow: FakeWindow, screen, app: { dock: { show: showDock } } }))
vi.doMock('@shared/systemName', () => ({ systemName: 'darwin', isMac: true, isWindows: false }))
const { createFloatingWindow } = await import('./floatingWindow')

let file: string
beforeEach(() => {
  vi.useFakeTimers()
  file = join(mkdtempSync(join(tmpdir(), 'rovuze-floating-')), 'bounds.json')
  areas = [LAPTOP, MONITOR]
  loadFailure = null
  // The one screen object serves all tests, so listeners of windows left open would otherwise
  // carry over and spoil the listener count.
  screen.removeAllListeners()
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(join(file, '..'), { recursive: true })
})

function start() {
  const windows = createShellWindows()
  const main = new FakeWindow({ x: 1500, y: 100, width: 1200, height: 800 })
  windows.main = main as never
  // With every address taken for the app's own, the page address comes from the main window, and
  // appUrl is not needed here.
  const stage = { isAppOrigin: () => true } as unknown as RuntimeStage
  const floating = createFloatingWindow({ windows, stage }, file)
  return { main, floating, window: () => windows.floating as unknown as FakeWindow }
}
const onDisk = (): unknown => JSON.parse(readFileSync(file, 'utf8'))
const at = (x: number, y: number, width = 492, height = 264) => ({ x, y, width, height })

// Traced examples: at (-300, 800) a strip of 192 is still on LAPTOP, more than the 120 needed, so
// the place stays. At (100, -50) the grip ends at y = -30, above both areas, so the window moves
// into LAPTOP and shrinks to its 1440 by 875.
it.each<[string, unknown, Rectangle]>([
  ['nothing', undefined, at(2820, 72)],
  ['a damaged file', '{"x":1', at(2820, 72)],
  ['a field that is no number', { ...at(10, 40), y: '40' }, at(2820, 72)],
  ['a place over the edge, still to be grabbed', at(-300, 800), at(-300, 800)],
  ['fractions and too small a size', at(10.4, 40.6, 10, 10), at(10, 41, 360, 140)],
  ['a display that is gone', at(-2000, -900), at(0, 25)],
  ['a top above the display, and more than its size', at(100, -50, 3000, 2000), at(0, 25, 1440, 875)],
])('opens where it can be reached, having saved %s', async (_, saved, expected) => {
  if (saved) writeFileSync(file, typeof saved === 'string' ? saved : JSON.stringify(saved))
  const { floating } = start()
  expect(await floating.open(ACTIVE)).toBe(true)
  // The file is compared too, because the corrected place is saved before the window is even
  // created.
  expect([floating.getBounds(), onDisk()]).toEqual([expected, expected])
})

it('comes back from a display that is unplugged, and leaves the Dock its icon', async () => {
  const { floating, window } = start()
  await floating.open(ACTIVE)
  expect(window().loadURL).toHaveBeenCalledWith('https://app.test/global?desktopWindow=mac-pip')
  expect(showDock).toHaveBeenCalled()
  areas = [LAPTOP]
  screen.emit('display-removed')
  // The window keeps its size and y, and x is pulled back to 1440 - 492 = 948.
  expect(floating.getBounds()).toEqual(at(948, 72))
  floating.close()
  expect([screen.listenerCount('display-removed'), vi.getTimerCount()]).toEqual([0, 0])
})

it('writes only the last bounds of a resize, and never those of full screen', async () => {
  const { floating, window } = start()
  expect(floating.setBounds(at(0, 30))).toBeNull()
  await floating.open(ACTIVE)
  // The 101 calls span about 1.6 seconds, longer than the second waited below. As the file is
  // still unchanged after them, each call must have put the write off again.
  for (let width = 400; width <= 600; width += 2) {
    floating.setBounds(at(100, 100, width))
    vi.advanceTimersByTime(16)
  }
  // Unusable bounds leave the window where it is and return its present place.
  expect(floating.setBounds({ x: NaN })).toEqual(at(100, 100, 600))
  expect(onDisk()).toEqual(at(2820, 72))
  vi.advanceTimersByTime(1000)
  expect(onDisk()).toEqual(at(100, 100, 600))

  // Closing in full screen must not save LAPTOP's size. Once the window is gone, getBounds()
  // answers from the saved value.
  Object.assign(window(), { fillsScreen: true, bounds: LAPTOP })
  floating.close()
  expect([onDisk(), floating.getBounds()]).toEqual([at(100, 100, 600), at(100, 100, 600)])
})

it('hands on a whole state whatever it is sent, and closes with the task', async () => {
  const { floating, window, main } = start()
  await floating.open(ACTIVE)
  // Only the pair of numbers survives. An entry that is null becomes an empty one and is not
  // dropped, and unknown fields such as secret are not passed on.
  const sourceInterim = [[0, 5], [2], ['a', 'b'], null]
  const entries = [{ sourceText: 'Hello', targetText: 7, secret: true, sourceInterim }, null]
  expect(floating.sync({ ...ACTIVE, mode: 'other', fontSize: 40, widgetOpacity: 10, entries })).toBe(true)
  const empty = {
    timestampText: '',
    sourceText: '',
    targetText: '',
    speakerId: '',
    speakerName: '',
    speakerColor: '',
    sourceInterim: [],
    targetInterim: [],
  }
  expect(window().sent.at(-1)?.[1]).toEqual({
    mode: 'host',
    translationActive: true,
    taskStatus: 'idle',
    textDisplayMode: 'mixed',
    fontSize: 32,
    widgetOpacity: 40,
    entries: [{ ...empty, sourceText: 'Hello', sourceInterim: [[0, 5]] }, empty],
  })
  // null counts as a state without an active translation: the first call closes the window, the
  // second finds none to close.
  expect([floating.sync(null), floating.sync(null), floating.isOpen()]).toEqual([true, false, false])
  expect(floating.getState()).toMatchObject({ fontSize: 12, widgetOpacity: 80, entries: [] })
  expect(main.sent.map(([, payload]) => payload)).toEqual([{ open: true }, { open: false }])
})

it('reports the pointer coming and going, once each', async () => {
  const { floating, window } = start()
  await floating.open(ACTIVE)
  // Each step lasts two polls. The left edge at 2820 counts as inside and 2819 as outside, so six
  // polls give just two reports.
  for (pointer of [at(2820, 72), at(2900, 100), at(2819, 72)]) vi.advanceTimersByTime(160)
  const reports = window().sent.filter(([channel]) => channel.includes('INTERACTION'))
  expect(reports.map(([, payload]) => payload)).toEqual([{ active: true }, { active: false }])
})

it('leaves no invisible window behind when its page fails to load or crashes', async () => {
  const { floating, window } = start()
  loadFailure = new Error('offline')
  await expect(floating.open(ACTIVE)).rejects.toThrow('offline')
  expect(floating.isOpen()).toBe(false)
  loadFailure = null
  await floating.open(ACTIVE)
  // The crash handler closes the window, which must also end its being counted as open.
  window().webContents.emit('render-process-gone')
  expect(floating.isOpen()).toBe(false)
})
