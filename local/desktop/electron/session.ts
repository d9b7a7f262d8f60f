/** The one web profile: what its pages may use, and what is sent and kept for them. */
import type {
  BeforeSendResponse,
  ClearStorageDataOptions,
  OnBeforeSendHeadersListenerDetails,
  Session as ElectronSession,
  WebContents as ElectronPage,
} from 'electron'
import type { DisplayAnswer } from '../page/displayCapture'
import { currentBrowser } from './host'
import { aliasOf, privatePatterns, servedAddress } from './privateSchemes'
import type { Events, PageCommand, Protocol } from './protocol'
import type { Members } from './settings'

type PermissionHandler = NonNullable<Parameters<ElectronSession['setPermissionRequestHandler']>[0]>
type CheckHandler = NonNullable<Parameters<ElectronSession['setPermissionCheckHandler']>[0]>
type DisplayHandler = NonNullable<Parameters<ElectronSession['setDisplayMediaRequestHandler']>[0]>
type PermissionName = Parameters<PermissionHandler>[1]
type HeadersListener = (
  details: OnBeforeSendHeadersListenerDetails,
  answer: (response: BeforeSendResponse) => void,
) => void

/** What the profile needs of a page. */
interface Page {
  getURL(): string
  command: PageCommand
}

/**
 * The browser asks nobody when a page wants something; it must know before. So the shell's handler is asked
 * for each address that a page goes to, once for everything that can be wanted.
 */
const PERMISSIONS: [Protocol.Browser.PermissionType, PermissionName, ('audio' | 'video')?][] = [
  ['audioCapture', 'media', 'audio'],
  ['videoCapture', 'media', 'video'],
  ['displayCapture', 'display-capture'],
  ['clipboardSanitizedWrite', 'clipboard-sanitized-write'],
  ['clipboardReadWrite', 'clipboard-read'],
  ['geolocation', 'geolocation'],
  ['notifications', 'notifications'],
  ['wakeLockScreen', 'screen-wake-lock'],
]

const STORAGES: Record<string, string> = {
  cookies: 'cookies',
  filesystem: 'file_systems',
  indexdb: 'indexeddb',
  localstorage: 'local_storage',
  shadercache: 'shader_cache',
  serviceworkers: 'service_workers',
  cachestorage: 'cache_storage',
}

function originOf(address: string): string | null {
  const origin = URL.canParse(address) ? new URL(address).origin : 'null'
  return origin === 'null' ? null : origin
}

class Session implements Members<
  ElectronSession,
  | 'setPermissionRequestHandler'
  | 'setPermissionCheckHandler'
  | 'setDisplayMediaRequestHandler'
  | 'setUserAgent'
  | 'clearCache'
  | 'clearStorageData'
> {
  readonly pages = new Set<Page>()
  userAgent = ''
  private mayUse: PermissionHandler | null = null
  private isUsable: CheckHandler | null = null
  private answerDisplay: DisplayHandler | null = null
  private changeHeaders: HeadersListener | null = null

  readonly webRequest = {
    onBeforeSendHeaders: (listener: HeadersListener | null): void => void (this.changeHeaders = listener),
  }

  setUserAgent(userAgent: string): void {
    this.userAgent = userAgent
  }

  setPermissionRequestHandler(handler: PermissionHandler | null): void {
    this.mayUse = handler
  }

  setPermissionCheckHandler(handler: CheckHandler | null): void {
    this.isUsable = handler
  }

  setDisplayMediaRequestHandler(handler: DisplayHandler | null): void {
    this.answerDisplay = handler
  }

  /** What the shell makes of a page's wish to capture the screen. */
  judgeDisplayCapture(securityOrigin: string): Promise<DisplayAnswer> {
    return new Promise((resolve) => {
      if (!this.answerDisplay) return resolve('usual')
      const request = {
        frame: null,
        securityOrigin,
        videoRequested: true,
        audioRequested: true,
        userGesture: true,
      }
      this.answerDisplay(request, (streams) =>
        resolve(streams ? { withSound: streams.audio !== undefined } : 'refused'),
      )
    })
  }

  async clearCache(): Promise<void> {
    const [page] = this.pages
    await page?.command('Network.clearBrowserCache')
  }

  async clearStorageData({ origin = '*', storages }: ClearStorageDataOptions = {}): Promise<void> {
    const [page] = this.pages
    const storageTypes = storages?.map((name) => STORAGES[name]).join(',') ?? 'all'
    await page?.command('Storage.clearDataForOrigin', { origin, storageTypes })
  }

  /** Tells the browser what the shell lets an address use, before a page goes there. */
  async grantFor(address: string, page: Page): Promise<void> {
    const origin = originOf(address)
    if (!origin) return
    const granted = PERMISSIONS.filter(([, name, media]) => this.isGranted(address, page, name, media))
    const browser = await currentBrowser()
    await browser?.pipe.send('Browser.grantPermissions', {
      origin,
      permissions: granted.map(([name]) => name),
    })
  }

  /**
   * Has the browser hold a page's requests to private schemes, and those to its own origin when the shell
   * changes their headers. A foreign host would first be asked for leave if it were sent headers of ours.
   */
  async holdRequests(address: string, page: Page): Promise<void> {
    const origin = originOf(address)
    const held = [...privatePatterns(), ...(this.changeHeaders && origin ? [`${origin}/*`] : [])]
    if (held.length)
      await page.command('Fetch.enable', { patterns: held.map((urlPattern) => ({ urlPattern })) })
  }

  private isGranted(address: string, page: Page, name: PermissionName, media?: 'audio' | 'video') {
    let isGranted = this.mayUse === null
    const details = { requestingUrl: address, isMainFrame: true, ...(media && { mediaTypes: [media] }) }
    const asker = page as unknown as ElectronPage
    this.mayUse?.(asker, name, (answer) => (isGranted = answer), details)
    return isGranted && (this.isUsable?.(asker, name, new URL(address).origin, details) ?? true)
  }

  /** Sends on a request that the browser holds: to the shell's scheme, or with the headers that it wants. */
  continueRequest(page: Page, { requestId, request }: Events['Fetch.requestPaused']): void {
    const alias = aliasOf(request.url, page.getURL())
    const served = alias
      ? page.command('Fetch.fulfillRequest', {
          requestId,
          responseCode: 307,
          responseHeaders: [{ name: 'Location', value: alias }],
        })
      : servedAddress(request.url)?.then((url) => page.command('Fetch.continueRequest', { requestId, url }))
    if (served) return void served.catch(() => undefined) // the page has given it up
    const goOn = (headers: Record<string, string | string[]>): void => {
      const list = Object.entries(headers).map(([name, value]) => ({ name, value: String(value) }))
      // A request that the page has given up can't be continued, and needn't be.
      page.command('Fetch.continueRequest', { requestId, headers: list }).catch(() => undefined)
    }
    const { url, method, headers } = request
    const details = { url, method, requestHeaders: headers } as unknown as OnBeforeSendHeadersListenerDetails
    if (this.changeHeaders)
      this.changeHeaders(details, ({ requestHeaders }) => goOn(requestHeaders ?? headers))
    else goOn(headers)
  }
}

export const defaultSession = new Session()
/** The updater asks for a profile of its own, and only hands it on to `net`. */
export const session = { defaultSession, fromPartition: () => new Session() }
