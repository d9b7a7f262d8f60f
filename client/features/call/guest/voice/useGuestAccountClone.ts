/** The cloned voice of a signed-in guest's account. It counts as active only once the service says so. */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey, readCredentials } from '@/core/credentials'
import { voiceCloneApi, type VoiceCloneStatus } from '@/realtime/speech'
import { logFailure } from '../../api/failures'
import { isLive } from '../../runtime/state'
import { isCallLinkCloneSupported } from '../../voices/voices'
import { type CloneOutcome, createCloneRequests } from './cloneRequests'
import type { Notify, VoiceRuntime } from './types'

export interface AccountCloneOptions {
  /** False in a call of the other region. */
  accountAllowed: boolean
  runtime: VoiceRuntime
  canActivate(): boolean
  canResetBeforeJoin(): Promise<boolean>
  /** The host's language. */
  targetLang(): string
  notify: Notify
}

export function useGuestAccountClone(options: AccountCloneOptions) {
  const { accountAllowed, runtime, canActivate, targetLang, notify } = options
  const auth = useAuthStore()
  const requests = createCloneRequests(runtime)
  // Two separate marks: operations covers a toggle, a reset or the load of a status, while
  // connections covers one stretch of the call being live.
  const operations = createLatest()
  const connections = createLatest()
  const status = shallowRef<VoiceCloneStatus | null>(null)
  const [wanted, active, toggling, resetting] = [ref(false), ref(false), ref(false), ref(false)]
  const [showFlow, showReset] = [ref(false), ref(false)]

  const live = computed(() => isLive(runtime))
  const identity = computed(() => (accountAllowed && auth.token ? credentialIdentityKey(auth.token) : null))
  const busy = computed(() => toggling.value || resetting.value)
  const supported = computed(
    () =>
      identity.value !== null &&
      targetLang() !== '' &&
      isCallLinkCloneSupported(targetLang(), status.value?.provider),
  )

  // Asks the service and keeps the flags in step with its answer. A cancelled request leaves them
  // alone, because a newer request, or whoever cancelled, has already set them; touching toggling
  // here would make the newer request look finished.
  async function request(enabled: boolean): Promise<CloneOutcome> {
    const answered = requests.ask(enabled)
    active.value = false
    toggling.value = true
    const outcome = await answered
    if (outcome === 'cancelled') return outcome
    toggling.value = false
    // A confirmed request to stop leaves the voice inactive, and so does a confirmed start whose
    // wish was dropped in the meantime.
    active.value = outcome === 'confirmed' && enabled && wanted.value
    if (outcome === 'failed') {
      wanted.value = false
      notify(resetting.value ? 'callLink.errorGeneric' : 'callLink.guestCloneUnavailable')
    }
    return outcome
  }

  /** Before the call there is nobody to ask; the wish is put to the service when the call begins. */
  async function want(enabled: boolean): Promise<void> {
    wanted.value = enabled
    if (live.value && (await request(enabled)) !== 'confirmed') return
    notify(enabled ? 'callLink.cloneEnabledToast' : 'callLink.cloneDisabledToast', true)
  }

  // The status is stored only while isCurrent holds, but is returned either way, so a caller has
  // to check for itself before it acts on it. Null means that loading failed, and the status known
  // before stays.
  async function loadStatus(isCurrent: IsCurrent): Promise<VoiceCloneStatus | null> {
    try {
      const loaded = await voiceCloneApi.status()
      if (isCurrent()) status.value = loaded
      return loaded
    } catch (error) {
      logFailure('The cloned voice is unknown', error)
      return null
    }
  }

  async function toggle(): Promise<void> {
    if (!supported.value || busy.value || !canActivate()) return
    const isCurrent = operations.begin()
    if (wanted.value) return want(false)
    // Marks the clone as busy while the status loads, so that a second press is refused.
    toggling.value = true
    const clone = await loadStatus(isCurrent)
    if (!isCurrent()) return
    toggling.value = false
    // Only an explicit false counts as elsewhere; a status that does not mention the region
    // passes.
    const isElsewhere = clone?.hasClone && clone.availableInCurrentRegion === false
    if (!clone || !supported.value || isElsewhere) notify('callLink.guestCloneUnavailable')
    else if (!clone.hasClone || clone.requiresReEnrollment) showFlow.value = true
    else await want(true)
  }

  /** No call may be speaking in the voice when it is deleted. */
  async function takeOutOfUse(isCurrent: IsCurrent): Promise<boolean> {
    // followCall cancels connections whenever the call goes live or drops. A permission obtained
    // on one side of such a change says nothing about the other, so it is not used.
    const isSameConnection = connections.hold()
    // Dropped before the wait, so that a line that returns meanwhile does not ask for the voice
    // again.
    if (live.value) wanted.value = false
    const outcome = live.value ? await request(false) : await options.canResetBeforeJoin()
    // A failed request has already told the guest, so nothing is added here. A cancelled one whose
    // reset is still current, as when the line drops, gets its notice below.
    if (!isCurrent() || outcome === 'failed') return false
    const isFree = (outcome === true || outcome === 'confirmed') && isSameConnection()
    if (!isFree) notify('callLink.errorGeneric')
    return isFree
  }

  async function deleteClone(isCurrent: IsCurrent): Promise<void> {
    // Read once, so that the credentials compared with the identity are the very ones that the
    // deletion is sent with.
    const credentials = readCredentials()
    // Another window may have signed somebody else in.
    if (!canActivate() || credentialIdentityKey(credentials.token) !== identity.value) {
      return notify('callLink.errorGeneric')
    }
    await voiceCloneApi.reset(status.value?.provider, credentials)
    if (!isCurrent()) return
    wanted.value = active.value = showReset.value = false
    status.value = null
  }

  async function reset(): Promise<void> {
    if (busy.value || identity.value === null) return
    if (!canActivate()) return notify('callLink.errorGeneric')
    const isCurrent = operations.begin()
    resetting.value = true
    try {
      if (await takeOutOfUse(isCurrent)) await deleteClone(isCurrent)
    } catch (error) {
      logFailure('The cloned voice was not deleted', error)
      if (isCurrent()) notify('voiceClone.resetFailedToast')
    }
    if (isCurrent()) resetting.value = false
  }

  function stop(): void {
    operations.cancel()
    requests.cancel()
  }

  // Back to the beginning for another account or language. The flags are reset by hand because a
  // cancelled request does not do it, and the service is told to stop without waiting for its
  // answer.
  function clear(): void {
    stop()
    if (accountAllowed && runtime.connectionState === 'live') requests.withdraw()
    for (const flag of [wanted, active, toggling, resetting, showFlow, showReset]) flag.value = false
    status.value = null
  }

  // A lost line ends active but not wanted, so the wish is put to the service again when the call
  // is back. That goes through request and not want, so no success is announced a second time.
  function followCall(isNowLive: boolean): void {
    connections.cancel()
    if (isNowLive) return void (wanted.value && request(true))
    requests.cancel()
    active.value = toggling.value = false
  }

  // The language arrives with the invitation, so the status is asked for again with it.
  watch(
    [identity, targetLang],
    ([who, language]) => {
      clear()
      if (who && language) void loadStatus(operations.hold())
    },
    { immediate: true },
  )
  // Runs at the change itself: a drop and return within one tick would look like no change to a
  // batched watcher, and the old request would stay pending.
  watch(live, followCall, { flush: 'sync' })
  onScopeDispose(stop)

  return {
    active,
    selected: computed(() => (live.value ? active.value : wanted.value)),
    busy,
    supported,
    hasClone: computed(() => status.value?.hasClone === true),
    showFlow,
    showReset,
    toggle,
    reset,
    // Repeats the press that opened the flow: the status is loaded afresh, and if it now reports a
    // usable clone, toggle goes on to switch it on.
    completed(): Promise<void> {
      showFlow.value = false
      return toggle()
    },
  }
}
