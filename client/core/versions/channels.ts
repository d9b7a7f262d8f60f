/** How the application reached the user, from what the shells say about themselves. */

export type DistributionChannel = 'official' | 'apple_app_store' | 'google_play' | 'microsoft_store'

export interface InstallFacts {
  platform: string | null
  /** The install channel that the phone app names. */
  appPlatform: string | null
  /** The update channel of the desktop shell: `direct`, `mas`, `msstore` or `unsupported`. */
  shellChannel: string | null
  /** The desktop shell says that it was built for the Mac App Store. */
  isMacStoreBuild: boolean
}

const plain = (text: string | null): string => (text ?? '').trim().toLowerCase()

export function resolveDistributionChannel(facts: InstallFacts): DistributionChannel {
  switch (facts.platform) {
    case 'ios':
      return 'apple_app_store'
    case 'android':
      return ['google', 'google_play'].includes(plain(facts.appPlatform)) ? 'google_play' : 'official'
    case 'mac':
      return facts.shellChannel === 'mas' || facts.isMacStoreBuild ? 'apple_app_store' : 'official'
    case 'windows':
      return facts.shellChannel === 'msstore' ? 'microsoft_store' : 'official'
    default:
      return 'official'
  }
}

/** The channel as the shell names it, for analytics. */
export function resolveInstallChannelRaw({ platform, appPlatform, shellChannel }: InstallFacts): string {
  if (platform === 'mac' || platform === 'windows') return shellChannel ?? 'unknown'
  const isPhone = platform === 'ios' || platform === 'android'
  return (isPhone && plain(appPlatform)) || plain(platform) || 'unknown'
}
