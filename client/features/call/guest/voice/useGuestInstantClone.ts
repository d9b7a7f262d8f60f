/** A voice that the service clones from what the guest says in this call, with their consent. */
import { computed, ref, watch } from 'vue'
import { isLive } from '../../runtime/state'
import type { Notify, VoiceRuntime } from './types'

export interface InstantCloneOptions {
  available(): boolean
  runtime: VoiceRuntime
  notify: Notify
}

export function useGuestInstantClone({ available, runtime, notify }: InstantCloneOptions) {
  const supported = computed(available)
  const active = ref(false)
  const showConsent = ref(false)
  const wasReady = ref(false)
  /** What the service was told last. */
  let isConsentSent = false

  function sendConsent(enabled: boolean): void {
    if (runtime.send('call_clone_consent', { enabled })) isConsentSent = enabled
  }

  function switchOff(): void {
    active.value = wasReady.value = false
  }

  function withdraw(): void {
    switchOff()
    if (isConsentSent) sendConsent(false)
  }

  function followClone(state: string | null): void {
    if (!active.value) return
    if (state === 'ready' && !wasReady.value) {
      wasReady.value = true
      notify('callLink.instantCloneReadyToast', true)
    } else if (state === 'failed' || state === 'unavailable') {
      switchOff()
      notify(state === 'failed' ? 'callLink.instantCloneFailedToast' : 'callLink.guestCloneUnavailable')
    }
  }

  watch(() => runtime.guestCloneState, followClone, { flush: 'sync' })
  watch(supported, (isOffered) => !isOffered && active.value && withdraw())
  // What was decided without a connection, a withdrawal too, is said as soon as there is one.
  watch(
    () => isLive(runtime),
    (live) => live && (active.value || isConsentSent) && sendConsent(active.value),
    { flush: 'sync' },
  )

  return {
    supported,
    active,
    collecting: computed(() => active.value && (!wasReady.value || runtime.guestCloneState !== 'ready')),
    showConsent,
    toggle(): void {
      if (!supported.value) return
      if (!active.value) return void (showConsent.value = true)
      withdraw()
      notify('callLink.cloneDisabledToast', true)
    },
    accept(): void {
      showConsent.value = false
      if (!supported.value || active.value) return
      // The answer to this consent may be the same word as that to the last one.
      runtime.guestCloneState = null
      active.value = true
      if (isLive(runtime)) sendConsent(true)
      notify('callLink.instantCloneCollectingToast', true)
    },
    decline: (): void => void (showConsent.value = false),
  }
}
