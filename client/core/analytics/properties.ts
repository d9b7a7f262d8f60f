/** Properties that several analytics events share. */
import { isDesktop } from '../platform/desktop'
import { getPlatform } from '../platform/native'
import { versionPort } from '../platform/ports'
import type { AnalyticsProperties } from './events'

/** Answers at once when the version store knows the platform, so that events keep their order. */
export async function readPlatform(): Promise<string> {
  const known = versionPort.running().platform
  if (known) return known
  try {
    return await getPlatform()
  } catch {
    // The shell did not answer: callers have a word of their own for that.
    return ''
  }
}

export async function analyticsPlatformLabel(): Promise<string> {
  const platform = await readPlatform()
  if (isDesktop() && (platform === 'mac' || platform === 'windows')) return `desktop_${platform}`
  return platform || 'web'
}

/** One code or a list, as one text: "en_us,zh". */
export const normalizeLanguageList = (languages: string | readonly string[] | null | undefined): string =>
  [languages ?? []]
    .flat()
    .map((code) => code.trim().replaceAll('-', '_'))
    .filter(Boolean)
    .join(',')

export interface AnalyticsDeviceInfo {
  model?: string | null
  osVersion?: string | null
  isVirtual?: boolean | null
}

export const buildDeviceAnalyticsProperties = (device?: AnalyticsDeviceInfo | null): AnalyticsProperties => ({
  device_model: device?.model?.slice(0, 100) || 'unknown',
  device_os_version: device?.osVersion?.slice(0, 40) || 'unknown',
  device_is_simulator: device?.isVirtual ?? 'unknown',
})

export const buildViewportAnalyticsProperties = (
  width: number,
  height: number,
  duoSidebarActive: boolean | string,
): AnalyticsProperties => ({
  viewport_width: Math.round(width),
  viewport_height: Math.round(height),
  viewport_orientation: width > height ? 'landscape' : 'portrait',
  duo_sidebar_active: duoSidebarActive,
})
