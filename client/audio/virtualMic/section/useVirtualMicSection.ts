/** State, texts and operations of the virtual microphone, for whoever shows them. */
import { computed, ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import { desktopApi, isDesktop, NATIVE_FEATURE } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import type { t as lookUp } from '@/locales'
import { isMacVirtualMicAvailable } from '../macConnection'
import { reportWindowsVirtualMicFallback } from '../reports'
import { isWindowsVirtualMicRemotelyDisabled, supportsWindowsSystemVirtualMic } from '../windowsRelay'
import { createChoice, type VirtualMicConfig } from './choice'
import { describeVirtualMic, installStateOf, type VirtualMicFacts } from './facts'
import { createMacRoute } from './macRoute'
import { createSystemPages } from './systemPages'
import { createWindowsRoute } from './windowsRoute'

/**
 * Finding either key among the shell's capabilities is enough, whatever its value:
 * isCapabilityKnown asks whether the shell reports them, not whether it has them.
 */
const CAPABILITIES = [NATIVE_FEATURE.DESKTOP_MAC_VIRTUAL_MIC, NATIVE_FEATURE.DESKTOP_WINDOWS_VIRTUAL_MIC]

/** Whoever uses it refreshes it: the section has no clock of its own. */
export function useVirtualMicSection(userConfig: VirtualMicConfig, t: typeof lookUp) {
  const versions = useVersionStore()
  const showVirtualMicGuide = ref(false)
  // Both routes get this one object, so they and syncVirtualMicSelection work on the same
  // selection.
  const choice = createChoice(userConfig)
  const mac = createMacRoute({ choice, userConfig, t, isGuideShown: showVirtualMicGuide })
  const windows = createWindowsRoute({
    choice,
    userConfig,
    t,
    // Evaluated only when the Windows route calls it, because texts is declared further down and
    // is itself built from windows. Reading it while the route is being created would throw a
    // ReferenceError.
    fallbackMessage: () => texts.value.fallback,
  })

  const isMacSystemVirtualMicSection = computed(isMacVirtualMicAvailable)
  const isWindowsSystemVirtualMicSection = computed(supportsWindowsSystemVirtualMic)
  // On Windows the section also shows when the route is unsupported, for instance with the
  // service's switch off. The route in facts can therefore be null while the section is visible.
  const showVirtualMicSection = computed(
    () => isMacSystemVirtualMicSection.value || (isDesktop() && desktopApi()?.platform === 'win32'),
  )

  // Texts, install state and selection all start from this snapshot, so they agree on the route.
  // The Mac route wins if both checks hold. Without a route, isEnabled is taken from windows and
  // is false, since that flag demands a supported route.
  const facts = computed<VirtualMicFacts>(() => {
    const isMac = isMacSystemVirtualMicSection.value
    return {
      route: isMac ? 'mac' : isWindowsSystemVirtualMicSection.value ? 'windows' : null,
      mac: mac.status.value,
      windows: windows.status.value,
      isEnabled: (isMac ? mac : windows).isEnabled.value,
      isInstalling: windows.isInstalling.value,
      isRebootPending: windows.isRebootPending.value,
      fallback: windows.fallback.value,
    }
  })
  const texts = computed(() => describeVirtualMic(facts.value, t))
  const virtualMicInstallState = computed(() => installStateOf(facts.value))

  /** Older shells don't say what they can: their user's choice is left alone. */
  const isCapabilityKnown = (): boolean =>
    !isDesktop() || CAPABILITIES.some((key) => Object.hasOwn(versions.nativeCapabilities, key))

  /** Takes back a choice for a route that this machine doesn't have. */
  function syncVirtualMicSelection(): void {
    // A selection that belongs to the other system is switched off. With route 'mac' and an
    // enabled 'windows-system' choice, isOwn is false and switchOff runs; if that choice is
    // already off, the method returns and leaves the output device alone. A choice that fits the
    // route stays as it is.
    const { route } = facts.value
    if (route) {
      const isOwn = choice.isFor(route === 'mac' ? 'macos-system' : 'windows-system')
      if (!isOwn && !choice.isEnabled.value) return
      if (!isOwn) choice.switchOff()
    } else if (choice.isEnabled.value && isCapabilityKnown()) {
      // What the service has taken out of use may come back.
      const isSuspended = choice.isFor('windows-system') && isWindowsVirtualMicRemotelyDisabled()
      // With no route, an enabled choice goes only if the shell reports capabilities and the
      // service's switch isn't the cause. Otherwise a temporary stop by the service would erase
      // what the user picked.
      if (!isSuspended) choice.switchOff()
    }
    choice.forgetOutputDevice()
  }

  async function refreshVirtualMicSection(): Promise<void> {
    await mac.refresh()
    await windows.refresh()
    // Has to come after both reads: it goes by facts, which they update, and windows.refresh may
    // already have switched the choice off.
    syncVirtualMicSelection()
  }

  async function handleDetectVirtualMic(): Promise<void> {
    const miss = (text: string): void => {
      toast.warning(text)
      showVirtualMicGuide.value = true
    }
    const { route } = facts.value
    if (route === null) return miss(t('audioSource.virtualMicNotDetected'))
    // Both routes offer the same pair, so one path serves them. The status is a ref, which is why
    // reading it after the refresh gives the new answer.
    const { status, refresh } = route === 'mac' ? mac : windows
    await refresh()
    if (!status.value.supported) return miss(texts.value.description)
    // Supported but without a usable driver, which only the Windows route can be here. This warns
    // without opening the guide, unlike miss.
    if (route === 'windows' && !windows.isReady.value) {
      toast.warning(t('audioSource.virtualMicWinStatusNotInstalled'))
    } else {
      toast.success(t('audioSource.virtualMicDetected'))
    }
  }

  // Runs on changes, not for the value present at the start. Going from null to
  // 'driver-load-failed' is reported, the way back to null isn't, and a later return to the same
  // reason is reported again.
  watch(windows.fallback, (reason) => {
    if (reason) reportWindowsVirtualMicFallback(reason, windows.status.value)
  })

  const pages = createSystemPages(t)
  // In this object virtualMicEnabled is the bare choice, whereas isWindowsSystemVirtualMicEnabled
  // also demands the right mode and a supported route. Use the latter to learn whether the Windows
  // route is in force.
  return {
    showVirtualMicGuide,
    macVirtualMicStatus: mac.status,
    windowsVirtualMicStatus: windows.status,
    windowsVirtualMicInstalling: windows.isInstalling,
    windowsVirtualMicRebootPending: windows.isRebootPending,

    showVirtualMicSection,
    isMacSystemVirtualMicSection,
    isWindowsSystemVirtualMicSection,
    virtualMicEnabled: choice.isEnabled,
    isMacSystemVirtualMicEnabled: mac.isEnabled,
    isWindowsSystemVirtualMicEnabled: windows.isEnabled,
    isWindowsVirtualMicRelayActive: computed(
      () => windows.isEnabled.value && windows.status.value.relayRunning,
    ),
    macVirtualMicSupportReady: computed(() => mac.status.value.supported),
    windowsVirtualMicSupportReady: computed(() => windows.status.value.supported),
    windowsVirtualMicDriverReady: windows.isReady,
    windowsVirtualMicFallbackReason: windows.fallback,
    macVirtualMicKeepLocalPlayback: computed(() => true),
    virtualMicInstallState,

    virtualMicStatusLabel: computed(() => texts.value.status),
    virtualMicStatusClass: computed(() => `virtual-mic-status--${virtualMicInstallState.value}`),
    virtualMicDescription: computed(() => texts.value.description),
    windowsVirtualMicFallbackMessage: computed(() => texts.value.fallback),
    virtualMicGuideTitle: computed(() => texts.value.guideTitle),
    virtualMicGuideToggleLabel: computed(() =>
      t(showVirtualMicGuide.value ? 'audioSource.virtualMicGuideHide' : 'audioSource.virtualMicGuideShow'),
    ),
    virtualMicMeetingInputLabel: computed(() => texts.value.meetingInput),
    macVirtualMicVersionLabel: computed(() => texts.value.macVersion),
    macVirtualMicHelperLabel: computed(() => texts.value.macHelper),
    macVirtualMicLocalPlaybackLabel: computed(() => t('audioSource.virtualMicMacLocalPlaybackToggle')),

    toggleVirtualMicGuide: (): void => void (showVirtualMicGuide.value = !showVirtualMicGuide.value),
    setVirtualMicGuideVisibleForCurrentState: (): void => {
      // On a Mac the guide opens while the route is off. Elsewhere, also without a route, it opens
      // in each install state but 'active'.
      showVirtualMicGuide.value = isMacSystemVirtualMicSection.value
        ? !mac.isEnabled.value
        : virtualMicInstallState.value !== 'active'
    },
    syncVirtualMicSelection,
    refreshVirtualMicSection,
    handleMacSystemVirtualMicToggle: mac.toggle,
    handleMacVirtualMicKeepLocalPlaybackToggle: mac.toggleLocalPlayback,
    handleWindowsVirtualMicInstall: windows.install,
    handleWindowsSystemVirtualMicToggle: windows.toggle,
    handleDetectVirtualMic,
    ...pages,
    // Must stay below the spread of pages: it replaces the handler of the same name there and does
    // nothing outside the Mac section. Placed above, it would be overwritten by the unguarded one.
    handleOpenMacAudioMidiSetup: async (): Promise<void> => {
      if (isMacSystemVirtualMicSection.value) await pages.handleOpenMacAudioMidiSetup()
    },
  }
}

export type VirtualMicSection = ReturnType<typeof useVirtualMicSection>
