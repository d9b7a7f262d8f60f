import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  desktopApi,
  getDesktopSystemInfo,
  getNativeAppVersion,
  getNativeBuildNumber,
  getNativeCapabilities,
  getNativePlatform,
  getPlatform,
  getWebBuildVersion,
  getWebVersion,
  getWebVersionCode,
  isApp,
  isDesktop,
} from '@/core/platform'
import {
  type DistributionChannel,
  type InstallFacts,
  resolveDistributionChannel,
  resolveInstallChannelRaw,
} from './channels'
import { notifyLiveUpdateReady } from './liveUpdate'
import { once } from './once'
import { checkForUpdate } from './updateCheck'

const PLATFORM_TAGS: Record<string, string> = { ios: 'iOS', android: 'Android', mac: 'm', windows: 'w' }

async function readShellChannel(): Promise<string | null> {
  try {
    return (await desktopApi()?.shellUpdate?.getStatus())?.channel ?? null
  } catch (error) {
    console.warn('[update] the shell did not name its update channel', error)
    return null
  }
}

/** Which client runs here: platform, shell, versions, and how the application was installed. */
export const useVersionManagerStore = defineStore('version', () => {
  const platform = ref<string | null>(null)
  const appPlatform = ref<string | null>(null)
  const appVersionCode = ref<number | null>(null)
  const appVersionName = ref<string | null>(null)
  const nativeCapabilities = ref<Record<string, boolean>>({})
  const distributionChannel = ref<DistributionChannel>('official')
  const distributionChannelReady = ref(false)
  const installChannelRaw = ref('unknown')
  const webVersionCode = ref<number | null>(null)

  const versionStr = computed(() => (webVersionCode.value === null ? null : `v${getWebVersion()}`))
  const versionStrFull = computed(() => {
    if (versionStr.value === null) return null
    const tag = PLATFORM_TAGS[platform.value ?? '']
    const app = tag && appVersionName.value ? `-${tag}${appVersionName.value}` : ''
    return `${versionStr.value} (Build${getWebBuildVersion()}${app})`
  })

  async function learnPlatform(): Promise<void> {
    const found = await getPlatform()
    // A shell that failed to answer may do so at the next call.
    if (!found) throw new Error('platform_unknown')
    platform.value = found
  }

  const initNativeCapabilities = once(async () => {
    await learnPlatform()
    if (!isApp()) return
    const [buildNumber, capabilities] = await Promise.all([getNativeBuildNumber(), getNativeCapabilities()])
    appVersionCode.value = buildNumber
    nativeCapabilities.value = capabilities
  })

  async function learnPhoneApp(): Promise<void> {
    await initNativeCapabilities()
    appVersionName.value = await getNativeAppVersion()
    appPlatform.value = await getNativePlatform()
    await notifyLiveUpdateReady()
  }

  async function learnDesktopShell(): Promise<void> {
    const shell = await getDesktopSystemInfo()
    appPlatform.value = null
    appVersionCode.value = shell?.appVersionCode ?? null
    appVersionName.value = shell?.appVersion ?? null
    nativeCapabilities.value = shell?.nativeCapabilities ?? {}
  }

  const initVersionInfo = once(async () => {
    await learnPlatform()
    if (isApp()) await learnPhoneApp()
    else if (isDesktop()) await learnDesktopShell()

    const install: InstallFacts = {
      platform: platform.value,
      appPlatform: appPlatform.value,
      shellChannel: await readShellChannel(),
      isMacStoreBuild: desktopApi()?.masFileAccessCapabilities !== undefined,
    }
    installChannelRaw.value = resolveInstallChannelRaw(install)
    distributionChannel.value = resolveDistributionChannel(install)
    distributionChannelReady.value = true
    webVersionCode.value = getWebVersionCode()
    console.log('[update] running client', {
      ...install,
      version: versionStrFull.value,
      channel: distributionChannel.value,
    })
  })

  /** Asks for an update and opens at most one way to take it. */
  async function checkUpdate(): Promise<void> {
    if (!platform.value) return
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
