/*
 * Plays failures to `reloadAfterFailures` and counts what it does about them. Bare event emitters
 * stand in for the window and its page, and fake timers let the waits pass at once. Loads and
 * notices are mere spies, so any navigation that should follow one has to be emitted by the test.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { reloadAfterFailures } from './recovery'
import { unreachablePage } from './unreachablePage'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function watchWindow() {
  const page = new EventEmitter()
  // As the window never counts as visible, each failure could show it; a single call to `show`
  // therefore proves that only the first failure does.
  const no = (): boolean => false
  const members = { webContents: page, show: vi.fn(), isVisible: no, isMinimized: no, isDestroyed: no }
  const window = Object.assign(new EventEmitter(), members)
  const load = vi.fn<() => void>()
  const showUnreachable = vi.fn<() => void>()
  reloadAfterFailures(window as never, { load, showUnreachable })
  return { page, window, load, showUnreachable }
}

it('shows the window of a page that didn’t load, and tries again ever more rarely', () => {
  const { page, window, load } = watchWindow()
  // `runAllTimers` moves the fake clock to the planned retry, so the difference is the delay
  // itself. The sixth would be 1000 * 2 ** 5 = 32000 ms and is cut to 30000. No gap exceeds a
  // minute, so the count of failures is not reset in between.
  const waits = Array.from({ length: 7 }, () => {
    const failedAt = Date.now()
    page.emit('did-fail-load', {}, -106, 'ERR_INTERNET_DISCONNECTED', '', true)
    vi.runAllTimers()
    return (Date.now() - failedAt) / 1000
  })
  expect(waits).toEqual([1, 2, 4, 8, 16, 30, 30])
  expect([load.mock.calls.length, window.show.mock.calls.length]).toEqual([7, 1])
})

const CRASH = ['render-process-gone', { reason: 'oom' }]
const OFFLINE = ['did-fail-load', -106, '', '', true]
const NOTICE = unreachablePage('https://app.rovuze.example/', 'en-US')

// The last two columns count loads and notices. A crash plans a load but no notice. The notice's
// own arrival must not cancel the planned load, while a good page must, and a notice that fails
// must not start another round.
it.each<[what: string, events: unknown[][], loads: number, notices: number]>([
  ['a crash', [CRASH], 1, 0],
  ['a gateway’s error page', [['did-navigate', '', 502]], 1, 1],
  ['a load that gave way to another', [['did-fail-load', -3, '', '', true]], 0, 0],
  ['a frame that failed', [['did-fail-load', -106, '', '', false]], 0, 0],
  ['a crash from which the page has come back', [CRASH, ['did-navigate', '', 200]], 0, 0],
  ['a failure, and the notice of it', [OFFLINE, ['did-navigate', NOTICE, 200]], 1, 1],
  ['a notice that failed itself', [['did-fail-load', -2, '', NOTICE, true]], 0, 0],
])('after %s', (_, events, loads, notices) => {
  const { page, load, showUnreachable } = watchWindow()
  for (const [name, ...details] of events) {
    page.emit(String(name), {}, ...details)
    // A notice that is due waits for this event, so it follows each step, as it would when a real
    // load ends.
    page.emit('did-stop-loading')
  }
  vi.runAllTimers()
  expect([load.mock.calls.length, showUnreachable.mock.calls.length]).toEqual([loads, notices])
})

// The region decides between the two Chinese scripts, but German needs only its language; a
// language without texts gets English.
it.each([
  ['de-AT', 'de', 'Keine Verbindung'],
  ['zh-HK', 'zh-Hant', '無法連線'],
  ['zh-CN', 'zh', '无法连接'],
  ['sv', 'en', 'Can’t connect'],
])('gives the notice to a system in %s in "%s"', (locale, lang, title) => {
  const page = decodeURIComponent(unreachablePage('https://app.rovuze.example/', locale))
  expect(page).toContain(`<html lang="${lang}"><title>${title}</title>`)
})
