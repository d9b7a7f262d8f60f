/** Whether the microphone may be used, kept true while the person visits the system's settings. */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, watch } from 'vue'
import { usePermissionStore } from '@/audio'
import { isAndroidApp } from '@/core/platform'
import { fieldsOf } from '@shared/util/record'

const ANDROID_PERMISSION = 'android.permission.RECORD_AUDIO'
/**
 * These error names mean that access was refused. Others, such as NotFoundError, count as an
 * unavailable microphone.
 */
const REFUSALS: readonly unknown[] = ['NotAllowedError', 'SecurityError']

export type MicrophoneProblem = 'denied' | 'unavailable'

/** The stream only proves the access: it is closed at once. */
async function probeMicrophone(): Promise<{ problem: MicrophoneProblem | null; error?: unknown }> {
  // Where mediaDevices is missing, reading getUserMedia throws inside this block and so becomes
  // "unavailable" too.
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
    // Must be read before the tracks are stopped, because stopping sets their state to "ended".
    const isLive = stream.getAudioTracks().some(({ readyState }) => readyState === 'live')
    for (const track of stream.getTracks()) track.stop()
    return { problem: isLive ? null : 'unavailable' }
  } catch (error) {
    return { problem: REFUSALS.includes(fieldsOf(error).name) ? 'denied' : 'unavailable', error }
  }
}

/**
 * Checks and requests write to the same microphoneReady. Each one aborts the one before it and
 * writes only while its own signal holds, so a slow, older answer can't overwrite a newer one.
 */
export function useOnboardingMicrophonePermission(
  isActive: () => boolean,
  onError: (kind: MicrophoneProblem, error: unknown) => void,
) {
  const microphoneReady = ref(false)
  const requestingMicrophone = ref(false)
  let latest = new AbortController()
  let isDisposed = false

  /** Ends the check or request before it, with its listener. */
  function supersede(): AbortSignal {
    latest.abort()
    latest = new AbortController()
    return latest.signal
  }
  // A request blocks checks while it runs. Otherwise a focus event in the meantime would abort it,
  // and its answer would be dropped.
  const mayAsk = (): boolean => !isDisposed && isActive() && !requestingMicrophone.value

  async function isGranted(signal: AbortSignal): Promise<boolean> {
    // This path adds no change listener, so a later grant is noticed only through the focus and
    // visibility events.
    if (isAndroidApp())
      return (await usePermissionStore().getPermissionStatus(ANDROID_PERMISSION)) === 'granted'
    const status = await navigator.permissions.query({ name: 'microphone' })
    // The signal removes this listener as soon as another check or request begins, so listeners
    // don't pile up.
    status.addEventListener('change', () => (microphoneReady.value = status.state === 'granted'), { signal })
    return status.state === 'granted'
  }

  async function check(): Promise<void> {
    if (!mayAsk()) return
    const signal = supersede()
    // Some browsers can't be asked; "Allow access" still works there.
    const isReady = await isGranted(signal).catch(() => false)
    if (!signal.aborted) microphoneReady.value = isReady
  }

  async function requestMicrophone(): Promise<void> {
    if (!mayAsk()) return
    const signal = supersede()
    requestingMicrophone.value = true
    microphoneReady.value = false
    const { problem, error } = await probeMicrophone()
    // Reset before the abort is looked at, or a request that was overtaken would block all later
    // ones.
    requestingMicrophone.value = false
    if (signal.aborted) return
    microphoneReady.value = problem === null
    if (problem) onError(problem, error)
  }

  // Runs on entering and on leaving. On leaving, the check does nothing, but whatever was under
  // way has been aborted. The synchronous flush makes this happen before a pending stream can be
  // taken as valid.
  watch(
    isActive,
    () => {
      supersede()
      void check()
    },
    { immediate: true, flush: 'sync' },
  )
  useEventListener(window, 'focus', check)
  useEventListener(document, 'visibilitychange', () => document.visibilityState === 'visible' && check())
  // A request may outlive its scope; the abort keeps it from reporting then.
  onScopeDispose(() => {
    isDisposed = true
    latest.abort()
  })

  return { microphoneReady, requestingMicrophone, requestMicrophone }
}
