/** One page of a window. */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { HandlerDetails, WebContents as ElectronPage, WindowOpenHandlerResponse } from 'electron'
import {
  BRIDGE_WORLD,
  decode,
  encode,
  FROM_SHELL,
  type PageMessage,
  type ShellMessage,
  TO_SHELL,
} from '../page/wire'
import { type Browser, SHELL_WINDOW, type Target } from './browser'
import { browserProcessId } from './host'
import { type Frame, ipcMain } from './ipc'
import { nativeTheme } from './nativeTheme'
import type { Events, Protocol } from './protocol'
import { screen } from './screen'
import { defaultSession } from './session'
import type { Members } from './settings'

export interface Place {
  browser: Browser
  target: Target
}

/**
 * Moves such as a changed hash or `history.pushState` keep the document, its scripts and its
 * bridge.
 */
const isSameDocument = (type: Protocol.Page.frameStartedNavigatingPayload['navigationType']): boolean =>
  type === 'sameDocument' || type === 'historySameDocument'

/**
 * The browser runs a script for new documents in embedded frames as well; this test leaves those
 * without it.
 */
const inTopFrame = (script: string): string => `if (window === window.top) {\n${script}\n}`

/** What a bridge script may know of the process. */
const processForPages = (): string => {
  // Just this variable of the environment is handed on. When it is unset, `env` is an empty
  // object, so that reading from it still works.
  const env = process.env.ROVUZE_PLATFORM ? { ROVUZE_PLATFORM: process.env.ROVUZE_PLATFORM } : {}
  return `const process = ${JSON.stringify({ platform: process.platform, arch: process.arch, env })};`
}

const ABORTED = 'net::ERR_ABORTED'

let lastId = 0

/**
 * Turns the debugging protocol's events for one page into Electron's. Commands wait for `place`,
 * which `prepare` completes by listening, switching on the browser's reports and installing the
 * bridge. From then on `followFrames` keeps addresses and script contexts up to date, while
 * `followPage` passes on the bridge's messages, dialogs and openings. `end` closes it for good.
 */
export class WebContents
  extends EventEmitter
  implements
    Members<
      ElectronPage,
      'getURL' | 'getOSProcessId' | 'send' | 'isDestroyed' | 'openDevTools' | 'setWindowOpenHandler'
    >
{
  readonly id = ++lastId
  readonly session = defaultSession
  readonly mainFrame: Frame = { url: '' }
  /** Asked before the window goes; false keeps it. */
  mayClose: () => boolean = () => true

  /**
   * Resolves after `prepare`, so no command of `command` can overtake the page's setup.
   */
  private readonly place: Promise<Place>
  /**
   * By the browser's frame id. The main frame's entry is `mainFrame` itself, so a new address
   * written here shows in `getURL`.
   */
  private readonly frames = new Map<string, Frame>()
  /**
   * Windows that the page has opened and that `judge` hasn't decided about, oldest first.
   */
  private readonly openings: HandlerDetails[] = []
  private judgeOpening: (details: HandlerDetails) => WindowOpenHandlerResponse = () => ({ action: 'allow' })
  /**
   * The script context of the main frame's bridge. It is undefined before the first bridge and
   * between two documents.
   */
  private bridgeContext: number | undefined
  /**
   * Tells which frame a message of the bridge comes from, as the browser names just the context.
   */
  private contextFrames = new Map<number, Frame>()
  /**
   * Tells a page that is left for another address from one whose window closes; `beforeunload`
   * looks the same for both.
   */
  private isNavigating = false
  private hasEnded = false

  constructor(
    place: Promise<Place>,
    readonly preload?: string,
  ) {
    super()
    this.session.pages.add(this)
    this.place = place.then(async (found) => {
      await this.prepare(found)
      return found
    })
    // This only logs. Whoever awaits `place` still gets the rejection.
    this.place.catch((error: unknown) => console.error('[desktop] A page did not start:', error))
  }

  /** Sends a command to the page once it is there. */
  async command<Name extends keyof Protocol.CommandParameters & keyof Protocol.CommandReturnValues>(
    method: Name,
    params?: Protocol.CommandParameters[Name],
  ): Promise<Protocol.CommandReturnValues[Name]> {
    const { browser, target } = await this.place
    return browser.pipe.send(method, params, target.sessionId)
  }

  whenPlaced(): Promise<Place> {
    return this.place
  }

  getURL(): string {
    return this.mainFrame.url
  }

  getOSProcessId(): number {
    return browserProcessId()
  }

  isDestroyed(): boolean {
    return this.hasEnded
  }

  /**
   * Nothing is queued: what is sent while there is no bridge context is lost.
   */
  send(channel: string, ...args: unknown[]): void {
    this.tellBridge(this.bridgeContext, { kind: 'event', channel, args })
  }

  /** The browser's own tools stay closed until they are opened there. */
  openDevTools(): void {}

  setWindowOpenHandler(handler: (details: HandlerDetails) => WindowOpenHandlerResponse): void {
    this.judgeOpening = handler
  }

  /** Decides about a window that this page has opened. */
  judge(): WindowOpenHandlerResponse {
    // Openings are matched to windows by their order alone, so each window must be judged once.
    // With none recorded the answer is to deny.
    const details = this.openings.shift()
    return details ? this.judgeOpening(details) : { action: 'deny' }
  }

  async loadURL(url: string): Promise<void> {
    // Both must be done before the navigation starts, or the page's first scripts and requests
    // could run ahead of its permissions and held requests.
    await this.session.grantFor(url, this)
    await this.session.holdRequests(url, this)
    // Listening starts before the command is sent, because the page may have loaded by the time
    // its answer is read.
    const hasLoaded = new Promise((resolve) => {
      const settle = (): void => {
        this.off('did-finish-load', settle).off('destroyed', settle)
        // `end` sets `hasEnded` before it emits 'destroyed', so that way gives false and a
        // finished load gives true.
        resolve(!this.hasEnded)
      }
      this.on('did-finish-load', settle).on('destroyed', settle)
    })
    const { errorText } = await this.command('Page.navigate', { url })
    // Any other failure leaves the browser's page for it, and is told when that is there.
    if (errorText === ABORTED) this.emit('did-fail-load', {}, -3, errorText, url, true)
    // A failed navigation throws at once, without waiting for a load. A page that ends while
    // loading has no error text and is reported as aborted.
    if (errorText || !(await hasLoaded)) throw new Error(`${errorText || ABORTED} loading '${url}'`)
  }

  /** Runs an expression beside the page's own scripts, as if its user had asked for it. */
  async runBesidePage(expression: string): Promise<void> {
    // The browser refuses the clipboard to a page without focus, so the page is made to believe
    // that it has it while the expression runs.
    await this.command('Emulation.setFocusEmulationEnabled', { enabled: true })
    // Without a bridge context the expression runs among the page's own scripts. Its promise is
    // awaited, so the call returns once the work is done.
    const { exceptionDetails } = await this.command('Runtime.evaluate', {
      expression,
      ...(this.bridgeContext !== undefined && { contextId: this.bridgeContext }),
      awaitPromise: true,
      userGesture: true,
    })
    await this.command('Emulation.setFocusEmulationEnabled', { enabled: false })
    // A script that throws doesn't reject the command; it comes back as details. They are looked
    // at last, so that the pretended focus is taken away first.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  }

  end(): void {
    if (this.hasEnded) return
    // Set before the event, so that listeners find the page destroyed and a second call does
    // nothing.
    this.hasEnded = true
    this.session.pages.delete(this)
    this.emit('destroyed')
  }

  private tellBridge(contextId: number | undefined, message: ShellMessage): void {
    if (contextId === undefined || this.hasEnded) return
    // Encoded once for the wire and once more as a literal of the script that calls the bridge's
    // function.
    const expression = `${FROM_SHELL}(${JSON.stringify(encode(message))})`
    this.command('Runtime.evaluate', { contextId, expression }).catch(() => undefined) // the page has gone on
  }

  private async prepare({ browser, target }: Place): Promise<void> {
    const { preload } = this
    const { pipe } = browser
    const { sessionId } = target
    // Must come before any event of a frame; otherwise the main frame would get a second record,
    // and `mainFrame` would keep its empty address.
    this.frames.set(target.targetId, this.mainFrame)
    // The pipe carries the events of all pages, so those of other sessions are passed over.
    const on = <Name extends keyof Events>(name: Name, listener: (params: Events[Name]) => void): void =>
      pipe.on(name, (params, session) => {
        if (session === sessionId) listener(params)
      })
    // Listeners come before the `enable` commands below, since those make the browser report at
    // once, existing script contexts included.
    this.followFrames(on, target.targetId)
    this.followPage(on)

    // Sent straight to the pipe: `this.command` waits for `place`, which waits for this method, so
    // neither would ever finish.
    const send = browser.pipe.send.bind(browser.pipe)
    // The commands are written one after another without waiting for answers; the pipe keeps their
    // order.
    const steps: Promise<unknown>[] = [
      send('Page.enable', undefined, sessionId),
      send('Runtime.enable', undefined, sessionId),
    ]
    if (preload) {
      const pageScript = readFileSync(join(import.meta.dirname, 'pageWorld.js'), 'utf8')
      const bridgeScript = processForPages() + readFileSync(preload, 'utf8')
      // The binding is limited to the bridge's world, so the page's own scripts don't find it.
      steps.push(
        send('Runtime.addBinding', { name: TO_SHELL, executionContextName: BRIDGE_WORLD }, sessionId),
        // The page's side must listen before the bridge's side speaks; scripts run in this order.
        send('Page.addScriptToEvaluateOnNewDocument', { source: inTopFrame(pageScript) }, sessionId),
        send(
          'Page.addScriptToEvaluateOnNewDocument',
          { source: inTopFrame(bridgeScript), worldName: BRIDGE_WORLD },
          sessionId,
        ),
      )
    }
    const { userAgent } = this.session
    if (userAgent && userAgent !== browser.userAgent) {
      steps.push(send('Emulation.setUserAgentOverride', { userAgent }, sessionId))
    }
    await Promise.all(steps)
    const followTheme = (): void => {
      const { themeSource } = nativeTheme
      // An empty value lifts the override, and the page follows the system again; 'dark' or
      // 'light' is passed on as it is.
      const value = themeSource === 'system' ? '' : themeSource
      const features = [{ name: 'prefers-color-scheme', value }]
      send('Emulation.setEmulatedMedia', { features }, sessionId).catch(() => undefined) // the page has ended
    }
    nativeTheme.on('source', followTheme)
    this.once('destroyed', () => nativeTheme.off('source', followTheme))
    // The event tells of later changes; this applies what was chosen before the page was there.
    followTheme()
  }

  private followFrames(
    on: <Name extends keyof Events>(name: Name, listener: (params: Events[Name]) => void) => void,
    mainFrameId: string,
  ): void {
    // Gives the one record of a frame, made on first sight. It is changed in place, so whoever
    // holds it sees the new address.
    const frame = (id: string): Frame => {
      const known = this.frames.get(id) ?? { url: '' }
      this.frames.set(id, known)
      return known
    }
    // Comes before the page is asked to leave, so `beforeunload` already finds the mark.
    on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (frameId === mainFrameId) this.isNavigating = true
    })
    on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      const isMainFrame = frameId === mainFrameId
      const isWithin = isSameDocument(navigationType)
      if (isMainFrame && !isWithin) this.isNavigating = true
      // Not waited for, as the navigation goes on regardless. This also covers links and embedded
      // frames, which don't pass through `loadURL`.
      this.session.grantFor(url, this).catch(() => undefined) // the page has ended
      this.emit('did-start-navigation', { url, isMainFrame, isSameDocument: isWithin })
    })
    on('Page.frameNavigated', ({ frame: { id, url, unreachableUrl } }) => {
      // Written before the events below, so that their listeners already read the new address.
      frame(id).url = url
      if (id !== mainFrameId) return
      this.isNavigating = false
      // The browser's page for a failed load is no navigation to Electron.
      if (unreachableUrl) this.emit('did-fail-load', {}, -2, 'ERR_FAILED', unreachableUrl, true)
      else this.emit('did-navigate', {}, url)
    })
    on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      frame(frameId).url = url
      if (frameId === mainFrameId) this.emit('did-navigate-in-page', {}, url, true)
    })
    on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== mainFrameId) return
      // A navigation may also stop without a new document. The mark must go then too, or the next
      // close would pass without asking `mayClose`.
      this.isNavigating = false
      this.emit('did-stop-loading')
    })
    on('Page.frameDetached', ({ frameId }) => this.frames.delete(frameId))
    // Contexts of embedded frames are recorded as well, but `send` speaks to the main frame's
    // alone.
    on('Runtime.executionContextCreated', ({ context: { id, name, auxData } }) => {
      const { frameId } = auxData as { frameId: string }
      if (name !== BRIDGE_WORLD) return
      this.contextFrames.set(id, frame(frameId))
      if (frameId === mainFrameId) this.bridgeContext = id
    })
    // The old ids are void now. Until the next bridge context is reported, `send` drops its
    // messages.
    on('Runtime.executionContextsCleared', () => {
      this.contextFrames.clear()
      this.bridgeContext = undefined
    })
  }

  private followPage(
    on: <Name extends keyof Events>(name: Name, listener: (params: Events[Name]) => void) => void,
  ): void {
    // Theme, screen, focus and pointer are mere reports. A wish to capture the display and
    // whatever `ipcMain` hears may be answered, and the answer goes to the context that asked, not
    // to the current `bridgeContext`.
    on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== TO_SHELL) return
      const message = decode(payload) as PageMessage
      if (message.kind === 'theme') return nativeTheme.hearSystem(message.isDark)
      if (message.kind === 'screen') return screen.hearWorkArea(message.workArea)
      if (message.kind === 'focus') return void this.emit(message.isFocused ? 'focus' : 'blur')
      if (message.kind === 'pointer') return void this.emit('pointer', message.isInside)
      const answer = (reply: ShellMessage): void => this.tellBridge(executionContextId, reply)
      if (message.kind === 'display') {
        const { id } = message
        const judged = this.session.judgeDisplayCapture(new URL(this.getURL()).origin)
        return void judged.then((value) => answer({ kind: 'answer', id, value }))
      }
      // A context that isn't known any more gives a null frame, so handlers must reckon with that.
      const caller = { sender: this, senderFrame: this.contextFrames.get(executionContextId) ?? null }
      void ipcMain.hear(caller, message, answer)
    })
    // The expression does nothing; its pretended gesture counts. Without it the browser could skip
    // the `beforeunload` dialog, and with it the question to `mayClose`.
    on('Page.domContentEventFired', () => {
      // A page may object to its end only after someone has used it.
      this.command('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined)
    })
    on('Page.loadEventFired', () => {
      // The window's initial document loads too. Telling of that would settle a waiting `loadURL`
      // before its own page is there.
      if (this.getURL() && this.getURL() !== SHELL_WINDOW) this.emit('did-finish-load')
    })
    on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      // To accept is to let the page go. During a navigation `mayClose` isn't asked; otherwise its
      // false keeps the page. The mark is then cleared, so a later close is asked about again.
      const accept = this.isNavigating || this.mayClose()
      this.isNavigating = false
      this.command('Page.handleJavaScriptDialog', { accept }).catch(() => undefined) // answered by someone else
    })
    // A held request waits until it is continued or answered, so each one is handed on.
    on('Fetch.requestPaused', (request) => this.session.continueRequest(this, request))
    on('Inspector.targetCrashed', () =>
      this.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 1 }),
    )
    on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      // The shell's own windows aren't openings of the page; recorded, they would shift the order
      // that `judge` relies on.
      if (url === SHELL_WINDOW) return
      // Links name the parts of a browser window; pop-ups leave them out.
      const isPopup = !windowFeatures.includes('toolbar')
      // A link to `_blank` lists 'toolbar' and becomes a 'foreground-tab' with empty name and
      // features. A pop-up with `width=400` becomes a 'new-window' that keeps its features, joined
      // by commas.
      this.openings.push({
        url,
        frameName: windowName === '_blank' ? '' : windowName,
        features: isPopup ? windowFeatures.join(',') : '',
        disposition: isPopup ? 'new-window' : 'foreground-tab',
        referrer: { url: this.getURL(), policy: 'default' },
      })
    })
  }
}
