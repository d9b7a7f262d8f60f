import { computed, type ComputedRef, type Ref, watch } from 'vue'
import { useDismissable } from '@/kit/floating'
import { useAudioStreamStore } from '@/audio'
import { useUiStore } from '@/core/ui'
import { isIosApp } from '@/core/platform'
import { usePhoneModeStore } from '@/features/call'
import { t } from '@/locales'

/** The panel itself, and the mode controls beside it: none of them closes it. */
const STAYS_OPEN =
  '.header-audio-panel, [data-desktop-mode-switcher], [data-mobile-mode-switcher], [data-meeting-mode-control]'

export interface SourceTrigger {
  label: ComputedRef<string>
  /** What the button is called: before a call it is simply the microphone's. */
  name: ComputedRef<string>
  isOpen: ComputedRef<boolean>
  toggle(): void
  setOpen(open: boolean): void
  /** Before a call the microphone is chosen for that call. */
  isForNextCall: ComputedRef<boolean>
  chooseForNextCall(deviceId: string): void
}

/** The button that names the audio source and opens the choice of another. */
export function useSourceTrigger(trigger: Readonly<Ref<HTMLElement | null>>): SourceTrigger {
  const audio = useAudioStreamStore()
  const ui = useUiStore()
  const phoneMode = usePhoneModeStore()

  const isBetweenCalls = computed(() => phoneMode.enabled && !phoneMode.isBusy)
  /** A call that has ended has nothing to choose any more. */
  const isSuppressed = computed(() => isBetweenCalls.value && phoneMode.host?.stage !== 'setup')
  const isForNextCall = computed(() => isBetweenCalls.value && !isSuppressed.value)
  const isOpen = computed(() => ui.showAudioSourceDialog && !isSuppressed.value)

  const label = computed(() => {
    const { microphoneEnabled, systemEnabled } = audio.getAudioSourceState
    if (phoneMode.enabled) return t('audioControl.microphone')
    if (isIosApp() && systemEnabled) return t('audioControl.phoneInternalAudio')
    if (microphoneEnabled && systemEnabled) return t('audioControl.mixedAudio')
    if (microphoneEnabled) return t('audioControl.microphone')
    return t(systemEnabled ? 'audioControl.computerAudio' : 'audioControl.audioSource')
  })

  function setOpen(open: boolean): void {
    ui.showAudioSourceDialog = open && !isSuppressed.value
  }

  function chooseForNextCall(deviceId: string): void {
    if (!isForNextCall.value || !phoneMode.host) return
    phoneMode.host.setupMicrophoneId = deviceId
    setOpen(false)
  }

  watch([() => phoneMode.isBusy, isSuppressed], () => setOpen(false))
  // While it is open the dialog asks for the devices itself.
  watch(isForNextCall, (isNow) => isNow && !isOpen.value && phoneMode.host?.loadSetupDevices(), {
    immediate: true,
  })
  useDismissable({
    open: isOpen,
    contains(target) {
      const element = target instanceof Element ? target : target.parentElement
      return trigger.value?.contains(target) === true || Boolean(element?.closest(STAYS_OPEN))
    },
    close(reason) {
      setOpen(false)
      if (reason === 'escape') trigger.value?.focus()
    },
  })

  return {
    label,
    name: computed(() => (isForNextCall.value ? label.value : `${label.value} · ${t('audioSource.title')}`)),
    isOpen,
    toggle: () => setOpen(!isOpen.value),
    setOpen,
    isForNextCall,
    chooseForNextCall,
  }
}
