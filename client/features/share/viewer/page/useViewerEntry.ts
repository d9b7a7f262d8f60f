/** The way into a share: signing in, a look at it, the choice of a language. */
import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, type Ref, ref, watch } from 'vue'
import { useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import { loadOnReturn } from '@/core/http'
import { useUiStore } from '@/core/ui'
import { useVersionStore } from '@/core/versions'
import { usePhoneModeStore } from '@/features/call'
import { registerBrowserAppHandoffHandler } from '@/kit/appHandoff'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { SPEECH_SHARE_CODE_PATTERN } from '../../join/shareCode'
import type { SpeechShareViewer } from '../useSpeechShareViewer'
import { findReaderLanguage } from './readerLanguage'

const JOIN_LOADING_MAX_MS = 30_000

export interface ViewerEntryOptions {
  viewer: SpeechShareViewer
  shareCode: Readonly<Ref<string>>
  goHome(): void
}

/** A shell that doesn't say what it can do costs its own player and small picture, not the presentation. */
const learnShell = (): Promise<void> =>
  useVersionStore()
    .initVersionInfo()
    .catch((error: unknown) => console.warn('[SpeechShareViewer] The shell is unknown:', error))

export function useViewerEntry({ viewer, shareCode, goHome }: ViewerEntryOptions) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const audio = useAudioStreamStore()
  const task = useTransRecordStore()
  const phoneMode = usePhoneModeStore()
  const phase = ref<'loading' | 'choosing' | 'failed' | 'decided'>('loading')
  const overlay = useTimeoutFn(() => (phase.value = 'failed'), JOIN_LOADING_MAX_MS, { immediate: false })
  let generation = 0

  async function start(): Promise<void> {
    const own = ++generation
    overlay.stop()
    viewer.reset()
    phase.value = 'decided'
    if (!shareCode.value) return
    if (task.taskStatus !== 'idle' || phoneMode.isBusy) {
      toast.warning(t(phoneMode.isBusy ? 'callLink.modeLockedTip' : 'speechShare.modeLockedTip'))
      return goHome()
    }
    if (!SPEECH_SHARE_CODE_PATTERN.test(shareCode.value)) return viewer.markInvalid()
    if (!auth.isAuthenticated) return
    phase.value = 'loading'
    overlay.start()
    const [isFound] = await Promise.all([viewer.loadPublicSession(shareCode.value), learnShell()])
    if (own !== generation) return
    overlay.stop()
    const language = findReaderLanguage(viewer.availableTargetLangs.value)
    if (language) viewer.setSelectedTargetLang(language)
    phase.value = isFound ? 'choosing' : 'failed'
  }

  function enter(): void {
    phase.value = 'decided'
    void viewer.connect(shareCode.value)
  }

  /** Whoever comes back from the app to this page finds the way in again. */
  function leaveForApp(): void {
    viewer.disconnect()
    if (phase.value === 'decided' && viewer.session.value) phase.value = 'choosing'
  }

  /** Whose session has expired reads on, and follows the presentation again once they have signed in. */
  function follow([code, owner]: unknown[], [codeBefore, ownerBefore]: unknown[]): void {
    const isSameReader = code === codeBefore && owner !== null && owner === ownerBefore
    if (!isSameReader || !viewer.hasText.value) void start()
    else if (auth.isAuthenticated) enter()
    else {
      phase.value = 'decided'
      viewer.disconnect()
    }
  }

  watch([shareCode, () => auth.ownerKey, () => auth.identityKey], follow, { immediate: true })
  loadOnReturn(() => phase.value === 'failed' && !viewer.invalidShare.value, start)
  onScopeDispose(registerBrowserAppHandoffHandler(leaveForApp))
  // The page only plays sound, and has no use for the microphone.
  void audio.setIdleMicrophoneRecoveryBlocked(true)
  onScopeDispose(() => void audio.setIdleMicrophoneRecoveryBlocked(false))

  return {
    phase,
    /** Comes back when the sign-in dialog is closed without a sign-in. */
    asksForSignIn: computed(() => !auth.isAuthenticated && !viewer.hasText.value && !ui.showLoginModal),
    /** Said beside the text, which a dialog would cover. */
    hasExpired: computed(() => !auth.isAuthenticated && viewer.hasText.value),
    signIn: (): void => void (ui.showLoginModal = true),
    start,
    enter,
  }
}
