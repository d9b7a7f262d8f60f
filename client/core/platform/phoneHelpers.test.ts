/*
 * Runs the haptics, the iOS status bar repairs, file sharing and the Android foreground watch
 * against a fake phone shell. A test sets up the shell with `phone`, loads the platform modules
 * with `open`, and then checks which plugin calls were made and what became of the page. The fake
 * clock moves both the haptic intervals and the animation frames, so waiting has to be done by
 * advancing it. Globals, page content and root classes are put back after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
// Compiled here once, so that no test's time has to pay for it.
import '.'

type AppState = { isActive: boolean }

function phone(platform: 'ios' | 'android', capabilities: Record<string, boolean> = {}) {
  const appListeners = new Set<(state: AppState) => void>()
  const plugins = {
    Haptics: {
      vibrate: vi.fn<(options: object) => Promise<void>>(),
      impact: vi.fn<(options: object) => Promise<void>>(),
    },
    StatusBar: { setOverlaysWebView: vi.fn<(options: object) => Promise<void>>() },
    RovaraDir: {
      getNativeCapabilities: () => Promise.resolve(capabilities),
      shareFile: vi.fn<(file: object) => Promise<object>>().mockResolvedValue({ shared: true }),
      restoreHostWindow: vi.fn<() => Promise<void>>(),
    },
    App: {
      getState: (): Promise<AppState> => Promise.resolve({ isActive: true }),
      addListener: (_event: string, listener: (state: AppState) => void) => {
        // Kept in a set so that `setActive` can reach the listeners, and so that its size shows
        // whether a watcher has let go of the shell.
        appListeners.add(listener)
        return Promise.resolve({ remove: () => void appListeners.delete(listener) })
      },
    },
  }
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, getPlatform: () => platform, Plugins: plugins })
  const setActive = (isActive: boolean): void => appListeners.forEach((listener) => listener({ isActive }))
  return { ...plugins, appListeners, setActive }
}

/**
 * Flags such as `installed` and `broken`, the cached capabilities and the foreground state live in
 * the modules. A fresh import keeps one test's state out of the next.
 */
const open = (): Promise<typeof import('.')> => {
  vi.resetModules()
  return import('.')
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  document.body.innerHTML = ''
  document.documentElement.className = ''
})

describe('haptics', () => {
  /** Events of a script are not trusted; a finger's are. */
  function tap(selector: string): void {
    const event = new Event('pointerup', { bubbles: true })
    Object.defineProperty(event, 'isTrusted', { value: true })
    document.querySelector(selector)?.dispatchEvent(event)
  }

  it('answer enabled controls, once for a tap', async () => {
    const { Haptics } = phone('android')
    const { installButtonHaptics, triggerSnapHaptic } = await open()
    installButtonHaptics()
    // The second call returns at the `installed` flag and adds no more listeners.
    installButtonHaptics()
    document.body.innerHTML = `
      <button id="plain"><svg><path id="shape"/></svg></button>
      <button id="off" disabled><i id="inOff"></i></button>
      <p id="text"></p>
      <div data-haptic-ignore="true"><button id="silent"></button></div>`
    const played = (selector: string): number => {
      // 100 ms clear the 60 ms interval left by the selector before. The second tap comes only 50
      // ms after the first and is dropped, so an enabled control counts one.
      vi.advanceTimersByTime(100)
      const before = Haptics.vibrate.mock.calls.length
      tap(selector)
      vi.advanceTimersByTime(50)
      tap(selector)
      return Haptics.vibrate.mock.calls.length - before
    }
    // `#shape` climbs from the SVG to its button. `#inOff` ends at a disabled button, `#text`
    // finds no control, and `#silent` lies inside an ignored area.
    expect(['#plain', '#shape', '#inOff', '#text', '#silent'].map(played)).toEqual([1, 1, 0, 0, 0])
    expect(Haptics.vibrate).toHaveBeenCalledWith({ duration: 8 })
    triggerSnapHaptic()
    triggerSnapHaptic()
    // The snap has its own interval, so an earlier button tap doesn't hold it back; the second
    // snap comes at the same instant and is dropped.
    expect(
      Haptics.vibrate.mock.calls.filter(([options]) => 'duration' in options && options.duration === 32),
    ).toHaveLength(1)
  })

  it('stay off after the first failure', async () => {
    vi.spyOn(console, 'debug').mockImplementation(() => undefined)
    const { Haptics } = phone('ios')
    Haptics.impact.mockRejectedValue(new Error('no motor'))
    const { installButtonHaptics, triggerSnapHaptic } = await open()
    installButtonHaptics()
    document.body.innerHTML = '<button></button>'
    tap('button')
    // Lets the rejection reach the handler that switches haptics off. It also outlasts the
    // interval, so the silence that follows can only come from the failure.
    await vi.advanceTimersByTimeAsync(100)
    tap('button')
    triggerSnapHaptic()
    expect(Haptics.impact.mock.calls).toEqual([[{ style: 'LIGHT' }]])
  })
})

describe('the iOS status bar', () => {
  it('is repaired by old shells only, whenever the app comes back', async () => {
    const old = phone('ios')
    const { applyIosSafeAreaContainerMode, watchIosStatusBarLayout, repairIosStatusBarLayout } = await open()
    expect(await applyIosSafeAreaContainerMode()).toBe(false)
    const handle = await watchIosStatusBarLayout()
    old.setActive(false)
    old.setActive(true)
    // The repair begun by `setActive(true)` is still waiting for its frames. This call joins it,
    // which is why the overlay is set only once below.
    void repairIosStatusBarLayout()
    // The repair waits two frames before it calls the plugin, and frames pass only when the fake
    // clock moves.
    await vi.advanceTimersByTimeAsync(200)
    expect(old.StatusBar.setOverlaysWebView.mock.calls).toEqual([[{ overlay: false }]])
    await handle?.remove()
    expect(old.appListeners.size).toBe(0)
  })

  it('is left to new shells', async () => {
    const { RovaraDir } = phone('ios', {
      ios_webview_safe_area_container: true,
      ios_host_window_recovery: true,
    })
    const { applyIosSafeAreaContainerMode, watchIosStatusBarLayout, restoreIosHostWindow } = await open()
    // With the container offered, the page gets its class and the watcher declines with null, so
    // no listener is added.
    expect([await applyIosSafeAreaContainerMode(), await watchIosStatusBarLayout()]).toEqual([true, null])
    expect(document.documentElement.className).toBe('native-ios-safe-area-container')
    await restoreIosHostWindow()
    expect(RovaraDir.restoreHostWindow).toHaveBeenCalledOnce()
  })
})

it('hands files over whole, whatever their size', async () => {
  const { RovaraDir } = phone('ios')
  const { copyImageNatively, shareFileNatively } = await open()
  // The length is one more than a multiple of three, so the base64 text ends in padding. The
  // repeating 251 values would show a piece lost or moved on the way.
  const bytes = Uint8Array.from({ length: 100_003 }, (_, index) => index % 251)
  expect(await shareFileNatively(new Blob([bytes]), 'a.bin')).toBe('shared')
  expect(RovaraDir.shareFile).toHaveBeenCalledExactlyOnceWith({
    base64Data: Buffer.from(bytes).toString('base64'),
    filename: 'a.bin',
    mimeType: 'application/octet-stream',
  })
  const copyImageToClipboard = vi.fn<(image: string) => Promise<boolean>>().mockResolvedValue(false)
  // Added after the modules were loaded, so the desktop shell has to be noticed at the time of the
  // call.
  vi.stubGlobal('desktopAPI', { copyImageToClipboard })
  // The shell's own refusal is handed on as the result.
  expect(await copyImageNatively(new Blob(['x']), 'a.png')).toBe(false)
  expect(copyImageToClipboard).toHaveBeenCalledExactlyOnceWith('eA==')
})

it('rests while an Android app is behind others', async () => {
  const app = phone('android')
  const { freezeWhileBackground, isUiForeground, watchAndroidUiForeground } = await open()
  // Imported after the modules were reset, so this ref and the frozen value come from the same
  // copy of vue.
  const { ref } = await import('vue')
  const level = ref(1)
  const shown = freezeWhileBackground(() => level.value)
  // The first read gives the frozen value something to keep. Without it, the getter would still
  // run once in the background.
  expect(shown.value).toBe(1)
  const paused = (): boolean => document.documentElement.classList.contains('android-ui-paused')

  const stop = watchAndroidUiForeground()
  // Lets the listener be added and the first `getState` answer arrive before the state changes.
  await vi.advanceTimersByTimeAsync(0)
  app.setActive(false)
  level.value = 2
  expect([isUiForeground.value, shown.value, paused()]).toEqual([false, 1, true])
  app.setActive(true)
  // The flag and the value return at once, but the class stays until two frames have been drawn.
  expect([isUiForeground.value, shown.value, paused()]).toEqual([true, 2, true])
  await vi.advanceTimersByTimeAsync(100)
  expect(paused()).toBe(false)

  // Stopping while paused must not leave the page at rest, so the flag, the class and the listener
  // are all undone.
  app.setActive(false)
  stop()
  expect([isUiForeground.value, paused(), app.appListeners.size]).toEqual([true, false, 0])
})
