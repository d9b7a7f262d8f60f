/** Takes in the addresses with which the phone's system opens the app, each of them once. */
import {
  isApp,
  PHONE_PLUGIN,
  type PhoneListenerHandle,
  phonePlugin,
  readTabText,
  writeTabMark,
} from '@/core/platform'
import { parseUrl } from '@shared/util/url'

const DUPLICATE_WINDOW_MS = 2000
const LAUNCH_READ_KEY = 'rovuze_launch_address_read'

interface UrlOpenEvent {
  url?: unknown
}

interface AppLinksPlugin {
  addListener?(event: 'appUrlOpen', listener: (event: UrlOpenEvent) => void): Promise<PhoneListenerHandle>
  getLaunchUrl?(): Promise<UrlOpenEvent | null | undefined>
}

export interface DeeplinkOptions {
  onReceive?(address: string): unknown
  onError?(error: unknown): void
}

/** `action`, and every parameter of the query. */
export type LegacyLink = Record<string, string | undefined>

function detectNativePlatform(): boolean {
  try {
    return isApp()
  } catch (error) {
    console.warn('[Deeplink] Failed to detect native platform:', error)
    return false
  }
}

/** An address may carry a sign-in's ticket, so the failure doesn't repeat it. */
const notAnAddress = (): Error => new Error('deeplink_invalid_address')

export class DeeplinkService {
  private static instance: DeeplinkService | undefined

  static getInstance(): DeeplinkService {
    return (DeeplinkService.instance ??= new DeeplinkService())
  }

  private readonly isNativePlatform = detectNativePlatform()
  private options: DeeplinkOptions = {}
  private starting: Promise<void> | undefined
  private isInitialized = false
  private lastHandledUrl = ''
  private lastHandledAt = 0

  /** Later calls only replace the callbacks. Never rejects. */
  init(options: DeeplinkOptions): Promise<void> {
    this.options = options
    return (this.starting ??= this.start())
  }

  isAvailable(): boolean {
    return this.isInitialized && this.isNativePlatform
  }

  getPlatformInfo(): { isNative: boolean; isInitialized: boolean } {
    return { isNative: this.isNativePlatform, isInitialized: this.isInitialized }
  }

  /** Every arrival starts the window anew. */
  isDuplicateUrl(address: string): boolean {
    const now = Date.now()
    const isDuplicate = address === this.lastHandledUrl && now - this.lastHandledAt <= DUPLICATE_WINDOW_MS
    this.lastHandledUrl = address
    this.lastHandledAt = now
    return isDuplicate
  }

  async handleUrlOpen(event: UrlOpenEvent | null | undefined): Promise<void> {
    const address = String(event?.url ?? '').trim()
    if (!address || this.isDuplicateUrl(address)) return
    try {
      if (!parseUrl(address)) throw notAnAddress()
      await this.options.onReceive?.(address)
    } catch (error) {
      console.error('[Deeplink] Failed to process URL open event:', error)
      this.options.onError?.(error)
    }
  }

  parseDeepLink(address: string): LegacyLink {
    const link: LegacyLink = Object.create(null)
    const url = parseUrl(address)
    if (!url) {
      console.error('[Deeplink] Failed to parse legacy deep link:', notAnAddress())
      return link
    }
    // Older Android web views know no host in a scheme of our own: their path is "//auth".
    const action = url.host || url.pathname.replace(/^\/+/, '')
    if (action) link.action = action
    for (const [name, value] of url.searchParams) link[name] = value
    return link
  }

  private async start(): Promise<void> {
    try {
      if (this.isNativePlatform) await this.listen()
    } catch (error) {
      console.error('[Deeplink] Initialization failed without blocking app startup:', error)
      this.options.onError?.(error)
    } finally {
      this.isInitialized = true
    }
  }

  private async listen(): Promise<void> {
    const app = phonePlugin<AppLinksPlugin>(PHONE_PLUGIN.app)
    if (!app?.addListener || !app.getLaunchUrl) throw new Error('deeplink_plugin_unavailable')
    await app.addListener('appUrlOpen', (event) => void this.handleUrlOpen(event))
    // The shell repeats its launch address after every reload of the page. Followed again, a link into
    // one region would undo the user's switch to the other.
    if (readTabText(LAUNCH_READ_KEY)) return
    const launch = await app.getLaunchUrl()
    writeTabMark(LAUNCH_READ_KEY, '1')
    await this.handleUrlOpen(launch)
  }
}
