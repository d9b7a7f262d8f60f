/** What the card of the virtual microphone says and does. */
import { computed, ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import { useUserConfigStore } from '@/core/deviceSettings'
import { desktopApi, isDesktop } from '@/core/platform'
import { t } from '@/locales'
import { reportVirtualMicTutorialOpened, type TutorialSource } from '../virtualMic/reports'
import { useVirtualMicSection } from '../virtualMic/section/useVirtualMicSection'
import { repeat } from './useDeviceRefresh'

const GUIDE_REFRESH_MS = 1500

const isWindowsShell = (): boolean => isDesktop() && desktopApi()?.platform === 'win32'

export function useVirtualMicCard(close: () => void) {
  const section = useVirtualMicSection(useUserConfigStore(), t)
  const {
    isMacSystemVirtualMicSection: isMac,
    isWindowsSystemVirtualMicSection: isWindows,
    isWindowsSystemVirtualMicEnabled: isWindowsOn,
    windowsVirtualMicInstalling: isInstalling,
    windowsVirtualMicFallbackReason: fallback,
    refreshVirtualMicSection: refresh,
  } = section
  const isGuideOpen = ref(false)

  // On a Mac the switched-on setting isn't enough: the native helper must be ready as well.
  // Elsewhere the running relay decides, so a Windows microphone can be enabled without being
  // activated.
  const isActivated = computed(() =>
    isMac.value
      ? section.isMacSystemVirtualMicEnabled.value && section.macVirtualMicStatus.value.nativeHelperReady
      : section.isWindowsVirtualMicRelayActive.value,
  )
  /** Only somebody else's virtual cable helps on this machine. */
  const isTutorial = computed(() => isWindowsShell() && (!isWindows.value || fallback.value !== null))

  const actionLabel = computed(() => {
    // This goes before the tutorial, so a microphone that is on can still be turned off after a
    // fallback reason has appeared.
    if (isWindowsOn.value) return t('audioSource.virtualMicTurnOff')
    if (isTutorial.value) return t('common.view')
    if (isMac.value) {
      return t(
        isActivated.value ? 'audioSource.virtualMicSetupActivated' : 'audioSource.virtualMicSetupActive',
      )
    }
    if (isInstalling.value) return t('audioSource.virtualMicWinInstalling')
    // Installing is offered only where the machine supports the driver and lacks it. An
    // unsupported one reads "turn on", and activateWindows then explains the problem and opens the
    // guide.
    const mustInstall =
      section.windowsVirtualMicSupportReady.value && !section.windowsVirtualMicDriverReady.value
    return t(mustInstall ? 'audioSource.virtualMicWinInstallAction' : 'audioSource.virtualMicTurnOn')
  })

  async function openGuide(source?: TutorialSource): Promise<void> {
    // The reason reported below is read from the refreshed state. If the refresh fails, nothing is
    // reported and the dialog stays open.
    await refresh()
    if (isWindowsShell()) {
      // A fallback reason wins over the rest: with one it is native_fallback, without one
      // manual_entry where the Windows section exists, and otherwise legacy_shell. A source given
      // by the caller replaces all three.
      const reason = fallback.value ? 'native_fallback' : isWindows.value ? 'manual_entry' : 'legacy_shell'
      reportVirtualMicTutorialOpened(source ?? reason, fallback.value)
    }
    close()
    isGuideOpen.value = true
  }

  async function activateMac(): Promise<void> {
    await refresh()
    if (!section.macVirtualMicSupportReady.value) {
      toast.warning(t('audioSource.virtualMicMacToggleBlocked'))
      await openGuide()
    } else if (!isActivated.value) {
      await section.handleMacSystemVirtualMicToggle(true)
    }
  }

  async function activateWindows(): Promise<void> {
    await refresh()
    if (!section.windowsVirtualMicSupportReady.value) {
      const build = section.windowsVirtualMicStatus.value.minimumOsBuild
      toast.warning(t('audioSource.virtualMicWinUnsupportedDescription', { build }))
      await openGuide()
    } else if (!isActivated.value) {
      // A driver that is there skips the install. Otherwise the install's result decides, and a
      // failed one leaves the switch alone.
      const isReady =
        section.windowsVirtualMicDriverReady.value || (await section.handleWindowsVirtualMicInstall())
      if (isReady) await section.handleWindowsSystemVirtualMicToggle(true)
    }
  }

  async function takeAction(): Promise<void> {
    // Turning off has to go before the next check, which would end the action for an active
    // microphone.
    if (isWindowsOn.value) return await section.handleWindowsSystemVirtualMicToggle(false)
    if (isActivated.value) return
    if (isMac.value) {
      await activateMac()
      await refresh()
      // Success leads on to the guide. Where activateMac found no support it has opened the guide
      // itself, and isActivated is then normally false, so it isn't opened twice.
      if (isActivated.value) await openGuide()
    } else if (isWindows.value && !fallback.value) {
      // A running install is not started again by another press.
      if (isInstalling.value) return
      await activateWindows()
      await refresh()
    } else {
      await openGuide()
    }
  }

  // A second press during the first is dropped, not queued. Being no ref, the flag doesn't change
  // what the card shows.
  let isActing = false
  async function act(): Promise<void> {
    if (isActing) return
    isActing = true
    try {
      await takeAction()
    } finally {
      isActing = false
    }
  }

  async function confirmGuide(): Promise<void> {
    await refresh()
    // On a Mac, confirming tries the activation once more and keeps the guide open if it didn't
    // work. Elsewhere confirming just closes it.
    if (isMac.value && !isActivated.value) {
      await activateMac()
      await refresh()
      if (!isActivated.value) return
    }
    isGuideOpen.value = false
  }

  watch(isGuideOpen, (isOpen, _before, onCleanup) => {
    // The status is read at once and then every 1.5 s while the guide is open; closing it or
    // stopping the scope ends this.
    if (isOpen) onCleanup(repeat(refresh, GUIDE_REFRESH_MS))
  })

  return {
    isShown: section.showVirtualMicSection,
    isGuideOpen,
    isActivated,
    isInstalling,
    /** Where the action can do nothing more, its label only tells the state. */
    hasAction: computed(() => isWindowsOn.value || !isActivated.value),
    actionLabel,
    description: computed(
      () => section.windowsVirtualMicFallbackMessage.value || t('audioSource.virtualMicSetupDescription'),
    ),
    /** The other way stays open beside our own. */
    offersCable: computed(() => isWindows.value && !fallback.value),
    refresh,
    act,
    // A press acts directly only on Windows, and there when the microphone is on or no fallback
    // stands in the way. Elsewhere it opens the guide, which activates a Mac when confirmed.
    press: (): Promise<void> =>
      isWindows.value && (isWindowsOn.value || !fallback.value) ? act() : openGuide(),
    openGuide,
    confirmGuide,
  }
}

export type VirtualMicCard = ReturnType<typeof useVirtualMicCard>
