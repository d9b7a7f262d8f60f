/*
 * Learns which client the page runs in and derives the distribution channel and the version texts
 * from it. The init calls find the platform first, gather the facts of the phone app or desktop
 * shell, and publish the platform after them. The web version values stay null until
 * distributionChannelReady is set at the very end. checkUpdate passes the gathered facts to the
 * update check, which is loaded only then.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { getWebBuildVersion, getWebVersion, getWebVersionCode } from '../platform/build'
import { desktopApi, getDesktopSystemInfo, isDesktop } from '../platform/desktop'
import {
  getNativeAppVersion,
  getNativeBuildNumber,
  getNativeCapabilities,
  getNativePlatform,
  getPlatform,
} from '../platform/native'
import { isApp } from '../platform/plugins'
import { type InstallFacts, resolveDistributionChannel, resolveInstallChannelRaw } from './channels'
import { notifyLiveUpdateReady } from './liveUpdate'
import { once } from './once'
import { readShellStatus } from './shellBridge'

const PLATFORM_TAGS: Record<string, string> = { ios: 'iOS', android: 'Android', mac: 'm', windows: 'w' }

async function findPlatform(): Promise<string> {
  const platform = await getPlatform()
  // A shell that failed to answer may do so at the next call.
  if (!platform) throw new Error('platform_unknown')
  return platform
}

/** Which client runs here: platform, shell, versions, and how the application was installed. */
export const useVersionManagerStore = defineStore('version', () => {
  const platform = ref<string | null>(null)
  const appPlatform = ref<string | null>(null)
  const appVersionCode = ref<number | null>(null)
  const appVersionName = ref<string | null>(null)
  const nativeCapabilities = ref<Record<string, boolean>>({})
  const shellChannel = ref<string | null>(null)
  /** Set when all of the above is known. */
  const distributionChannelReady = ref(false)

  const install = computed<InstallFacts>(() => ({
    platform: platform.value,
    appPlatform: appPlatform.value,
    shellChannel: shellChannel.value,
    isMacStoreBuild: desktopApi()?.masFileAccessCapabilities !== undefined,
  }))
  const distributionChannel = computed(() => resolveDistributionChannel(install.value))
  const installChannelRaw = computed(() => resolveInstallChannelRaw(install.value))

  const webVersionCode = computed(() => (distributionChannelReady.value ? getWebVersionCode() : null))
  const versionStr = computed(() => (distributionChannelReady.value ? `v${getWebVersion()}` : null))
  const versionStrFull = computed(() => {
    if (versionStr.value === null) return null
    const tag = PLATFORM_TAGS[platform.value ?? '']
    // 'windows' with version 1.0.0 adds '-w1.0.0'. Without a tag or a version name the brackets
    // hold the build alone.
    const app = tag && appVersionName.value ? `-${tag}${appVersionName.value}` : ''
    return `${versionStr.value} (Build${getWebBuildVersion()}${app})`
  })

  // Requests name the client from the moment that its platform is known, so the platform comes last.

  const initNativeCapabilities = once(async () => {
    const found = await findPlatform()
    if (isApp()) {
      // Nothing is assigned before all three have answered, so one rejection leaves the refs as
      // they were.
      const [buildNumber, capabilities, channel] = await Promise.all([
        getNativeBuildNumber(),
        getNativeCapabilities(),
        getNativePlatform(),
      ])
      appVersionCode.value = buildNumber
      nativeCapabilities.value = capabilities
      appPlatform.value = channel
    }
    platform.value = found
  })

  async function learnPhoneApp(): Promise<void> {
    // On a phone this publishes the platform before the app's version name is known; only
    // distributionChannelReady tells that everything is there.
    await initNativeCapabilities()
    appVersionName.value = await getNativeAppVersion()
    // The live-update plugin returns to the earlier bundle when a new one does not confirm itself
    // in time.
    await notifyLiveUpdateReady()
  }

  async function learnDesktopShell(): Promise<void> {
    const shell = await getDesktopSystemInfo()
    // The distribution channel is derived from this, so it has to be filled in before the platform
    // is published.
    shellChannel.value = (await readShellStatus(desktopApi()?.shellUpdate))?.channel ?? null
    // A shell that names no version code leaves null, and the update check then skips its question
    // about the application itself.
    appVersionCode.value = shell?.appVersionCode ?? null
    appVersionName.value = shell?.appVersion ?? null
    nativeCapabilities.value = shell?.nativeCapabilities ?? {}
  }

  const initVersionInfo = once(async () => {
    // Rejects before any ref has changed when the platform can't be found.
    const found = await findPlatform()
    if (isApp()) await learnPhoneApp()
    else if (isDesktop()) await learnDesktopShell()
    platform.value = found
    // Releases the version texts, so it has to come before the log below, which would print null
    // for the version.
    distributionChannelReady.value = true
    console.log('[update] running client', {
      ...install.value,
      version: versionStrFull.value,
      channel: distributionChannel.value,
    })
  })

  /** Asks for an update and opens at most one way to take it. */
  async function checkUpdate(): Promise<void> {
    // Before the start-up has found a platform there is nothing to ask for.
    if (!platform.value) return
    // With the shell's updater behind it, which the first screen can do without.
    const { checkForUpdate } = await import('./updateCheck')
    // A failed question is caught and logged in there, so it does not reject this call.
    await checkForUpdate({
      platform: platform.value,
      distributionChannel: distributionChannel.value,
      appVersionCode: appVersionCode.value,
      appVersionName: appVersionName.value,
    })
  }

  return {
    platform,
    appPlatform,
    appVersionCode,
    appVersionName,
    nativeCapabilities,
    distributionChannel,
    distributionChannelReady,
    installChannelRaw,
    webVersionCode,
    versionStr,
    versionStrFull,
    initNativeCapabilities,
    initVersionInfo,
    checkUpdate,
  }
})
