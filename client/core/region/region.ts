/** The one notion of the current region: chosen at the start, changed only with a full page load. */
import { getCurrentLocale, type Locale, storeLocaleChoice } from '@/locales'
import { readLocalText } from '../platform/localText'
import { getNativePlatform } from '../platform/native'
import { isAndroidApp, isApp, PHONE_PLUGIN, phonePlugin } from '../platform/plugins'
import { withinTime } from '@shared/util/time'
import { parseUrl } from '@shared/util/url'
import { isSupportedRegion, type Region } from './endpoints'
import { regionSwitchPort } from './ports'

const REGION_KEY = 'app_region'
const DEFAULT_REGION: Region = 'global'
const DEVICE_LOCALE_TIMEOUT_MS = 1000
const LOCALE_OF_REGION: Record<Region, Locale> = { cn: 'zh-CN', global: 'en-US' }

interface LocalePlugin {
  getLocale(): Promise<{ locale?: string }>
}

let currentRegion: Region | null = null
let deviceRegion = ''
let initialised = false
let wasRegionStored = false

const storedRegion = (): Region | null => {
  const stored = readLocalText(REGION_KEY)
  return isSupportedRegion(stored) ? stored : null
}

export function getCurrentRegion(): Region {
  currentRegion ??= storedRegion()
  return currentRegion ?? DEFAULT_REGION
}

/**
 * The IANA name of the time zone where the computer is now. `Intl` first loads all that it knows of dates, which
 * holds up the start longer than anything else.
 */
export function getTimeZone(): string {
  const { Temporal } = globalThis as { Temporal?: { Now: { timeZoneId(): string } } }
  return Temporal?.Now.timeZoneId() ?? Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** No region has parts; the answer is kept for callers that ask. */
export const getSubRegion = (): string => ''

/** The country that the phone reports, as it reports it; empty elsewhere. */
export const getDeviceRegion = (): string => deviceRegion

/** A region that could not be stored would be another one after the page load, so it isn't taken up. */
function setRegion(region: Region, resetLocale = false): void {
  localStorage.setItem(REGION_KEY, region)
  currentRegion = region
  if (resetLocale) storeLocaleChoice(LOCALE_OF_REGION[region])
}

async function askDeviceRegion(): Promise<string> {
  try {
    const plugin = phonePlugin<LocalePlugin>(PHONE_PLUGIN.rovaraDir)
    if (!plugin) throw new Error('plugin missing')
    return (await withinTime(DEVICE_LOCALE_TIMEOUT_MS, plugin.getLocale())).locale ?? ''
  } catch (error) {
    console.warn('[region] The device named no country:', error)
    return ''
  }
}

async function chooseRegion(): Promise<Region> {
  // The Google Play build belongs to the global region, whatever was stored before.
  if (isAndroidApp() && (await getNativePlatform()) === 'google') return 'global'
  const stored = storedRegion()
  if (stored) return stored
  if (deviceRegion) return deviceRegion === 'CN' ? 'cn' : 'global'
  return getCurrentLocale() === 'zh-CN' ? 'cn' : 'global'
}

/**
 * All windows share the stored region. One that stayed at its old address would switch back with its next
 * reload, and sign the user out everywhere.
 */
function followStoredRegion(): void {
  const stored = storedRegion()
  if (!stored || stored === currentRegion || regionSwitchPort.isPageOfAnyRegion()) return
  window.location.replace(buildRegionEntryPath(stored))
}

function followOtherWindows(): void {
  window.addEventListener('storage', ({ key }) => key === REGION_KEY && followStoredRegion())
  // A page that the Back button brings out of the browser's cache has heard nothing meanwhile.
  window.addEventListener('pageshow', ({ persisted }) => persisted && followStoredRegion())
}

/** The page was reloaded, or brought back from the history or with a sleeping tab: nobody followed a link. */
function isPageRevisited(): boolean {
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const { wasDiscarded } = document as { wasDiscarded?: boolean }
  return wasDiscarded === true || navigation?.type === 'reload' || navigation?.type === 'back_forward'
}

/** Whether the region in the address that this page was loaded at is one that the user has left since. */
export function isRegionLeftBehind(region: unknown): boolean {
  return wasRegionStored && isSupportedRegion(region) && region !== getCurrentRegion() && isPageRevisited()
}

/** Decides the region once; the first step of the client's start. */
export async function initRegion(): Promise<void> {
  if (initialised) {
    console.info('[region] Already initialised')
    return
  }
  if (isApp()) deviceRegion = await askDeviceRegion()
  wasRegionStored = storedRegion() !== null
  setRegion(await chooseRegion())
  initialised = true
  followOtherWindows()
  console.info('[region] Region:', currentRegion)
}

/** The address to load after a switch: the wanted page if it lies in the region, else its entry. */
export function buildRegionEntryPath(region: Region, replacePath?: string): string {
  const prefix = `/${region}`
  const target = replacePath?.trim() ? parseUrl(replacePath, window.location.origin) : null
  if (!target) return prefix
  const inRegion = target.pathname === prefix || target.pathname.startsWith(`${prefix}/`)
  if (target.origin !== window.location.origin || !inRegion) return prefix
  return target.pathname + target.search + target.hash
}

export interface RegionSwitchOptions {
  preserveLocale?: boolean
  replacePath?: string
}

/** Signs out, stores the region and loads the page anew under it. False when nothing was switched. */
export async function switchRegion(region: string, options: RegionSwitchOptions = {}): Promise<boolean> {
  const target = region.toLowerCase()
  if (!isSupportedRegion(target)) {
    console.warn('[region] Not a region:', region)
    return false
  }
  if (target === getCurrentRegion()) return true
  try {
    await regionSwitchPort.signOut('region_switch')
    setRegion(target, !options.preserveLocale)
    regionSwitchPort.reinitializeClient()
    window.location.replace(buildRegionEntryPath(target, options.replacePath))
    return true
  } catch (error) {
    console.error('[region] The region was not switched:', error)
    return false
  }
}
