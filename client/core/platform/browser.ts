/** What the browser says about itself and about the device it runs on. */
import { isDesktop } from './desktop'
import { isApp } from './plugins'

/** The parts of the browser's `navigator` that tell phones, tablets and computers apart. */
export interface BrowserDescription {
  userAgent: string
  maxTouchPoints?: number
  userAgentData?: { mobile?: boolean; platform?: string }
}

const MOBILE = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini|Mobile|CriOS|Windows Phone/i
const PHONE = /Android.*Mobile|webOS|iPhone|iPod|BlackBerry|IEMobile|Opera Mini|Mobile|CriOS|Windows Phone/i
const TABLET = /iPad|Tab/i
const MOBILE_WIDTH_PX = 768

const thisBrowser = (): BrowserDescription =>
  typeof navigator === 'undefined' ? { userAgent: '' } : (navigator as BrowserDescription)

const userAgent = thisBrowser().userAgent
const hasEvent = (name: 'ontouchstart' | 'onmousemove'): boolean =>
  typeof window !== 'undefined' && name in window

export const isAndroidUserAgent = (browser: BrowserDescription = thisBrowser()): boolean =>
  /android/i.test(browser.userAgent) || browser.userAgentData?.platform?.toLowerCase() === 'android'

/** Recent iPads call themselves a Macintosh; a real one has no touch screen. */
export const isIosUserAgent = (browser: BrowserDescription = thisBrowser()): boolean =>
  !isAndroidUserAgent(browser) &&
  (/iPhone|iPad|iPod/i.test(browser.userAgent) ||
    (browser.userAgent.includes('Macintosh') && (browser.maxTouchPoints ?? 0) > 1))

export const isBrowser = (): boolean => !isDesktop() && !isApp()

export const isMobile = (): boolean =>
  MOBILE.test(userAgent) || (typeof window !== 'undefined' && window.innerWidth < MOBILE_WIDTH_PX)

/** An iPad may call itself a Mac with a touch screen; an iPhone names the Mac too, but is no tablet. */
export const isTablet = (): boolean =>
  TABLET.test(userAgent) ||
  (/macintosh|mac os/i.test(userAgent) && !/iPhone|iPod/i.test(userAgent) && hasEvent('ontouchstart'))

export const isPhoneBrowser = (): boolean =>
  isBrowser() && (thisBrowser().userAgentData?.mobile ?? (PHONE.test(userAgent) && !isTablet()))

export const isIosBrowser = (): boolean => isBrowser() && isIosUserAgent()

export function isDesktopBrowser(): boolean {
  if (!isBrowser() || !hasEvent('onmousemove')) return false
  return /windows nt|macintosh|linux/i.test(userAgent) || !hasEvent('ontouchstart')
}

export const shouldUseTaskMobileMode = (): boolean => isApp() || isPhoneBrowser()

export type DesktopOS = 'windows' | 'mac' | 'linux' | 'unknown'

export function getDesktopOS(): DesktopOS {
  const named = (['win', 'mac', 'linux'] as const).find((name) => userAgent.toLowerCase().includes(name))
  return named === 'win' ? 'windows' : (named ?? 'unknown')
}

export type BrowserName = 'edge' | 'chrome' | 'firefox' | 'safari' | 'unknown'

export function getBrowser(): BrowserName {
  const agent = userAgent.toLowerCase()
  // Edge also calls itself Chrome, and Chrome also calls itself Safari.
  if (agent.includes('edg')) return 'edge'
  return (['chrome', 'firefox', 'safari'] as const).find((name) => agent.includes(name)) ?? 'unknown'
}
