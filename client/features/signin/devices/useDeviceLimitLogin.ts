/**
 * Finishes a sign-in that the service holds back because the account is at its device limit: signs out
 * the chosen devices one by one, stops as soon as there is room, and completes the sign-in.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import {
  type DeviceSession,
  deviceSessionApi,
  type DeviceSessionPage,
  type LoginManagement,
  useAuthStore,
} from '@/core/account'
import { describeFailure } from '@/core/http'
import { t } from '@/locales'
import { nameOf } from '@/kit/devices'
import { useDeviceSessions } from './useDeviceSessions'

const DEVICE_LIMIT_REACHED = 1010
const MANAGEMENT_EXPIRED = 4006

/**
 * A run goes from idle or ready through revoking and completing to done. revokeFailed leaves the
 * choice open; completeFailed locks it, because there is room already and just the completion is
 * repeated. done and expired block both choice and submit.
 */
export type DeviceLimitPhase =
  | 'idle'
  | 'ready'
  | 'revoking'
  | 'completing'
  | 'revokeFailed'
  | 'completeFailed'
  | 'done'
  | 'expired'

export interface DeviceLimitCallbacks {
  /**
   * Called with true when a run starts, sign-outs included, and with false when it has ended,
   * however it went.
   */
  completing(isCompleting: boolean): void
  /** With the names of the devices that were signed out. */
  success(names: string[]): void
  expired(): void
}

/** How a run of `submit` ends early. */
class Expired extends Error {}

/**
 * Covers a deadline passed on this clock as well as the service's own refusals.
 */
const isExpiry = (failure: unknown): boolean => {
  const { businessCode, status } = describeFailure(failure)
  return (
    failure instanceof Expired ||
    status === 401 ||
    businessCode === MANAGEMENT_EXPIRED ||
    (failure instanceof Error && failure.message === 'login_management_expired')
  )
}

export function useDeviceLimitLogin(callbacks: DeviceLimitCallbacks) {
  const auth = useAuthStore()
  /** Outlives the store's record, so that the dialog keeps its content while it closes. */
  const held = shallowRef<LoginManagement | null>(auth.loginManagement)
  const phase = ref<DeviceLimitPhase>('idle')
  const chosen = ref<string[]>([])
  const revoked = ref<string[]>([])
  const notice = ref('')
  const signedOutNames: string[] = []
  let isAlive = true
  onScopeDispose(() => (isAlive = false))

  // Sync, so that the list sees the new token as soon as the store has it; a cleared record is
  // ignored.
  watch(
    () => auth.loginManagement,
    (record) => record && (held.value = record),
    { flush: 'sync' },
  )
  const list = useDeviceSessions(() => held.value && { managementToken: held.value.managementToken })
  const { page, loading, retrySeconds, refresh } = list
  // A new token brings a new list, so neither the choice nor the sign-outs of the old one apply.
  watch(list.identity, () => {
    chosen.value = []
    revoked.value = []
  })

  const canRevoke = ({ canRevoke: isOwn, isCurrent, sessionId }: DeviceSession): boolean =>
    isOwn && !isCurrent && !revoked.value.includes(sessionId)
  /** A device that has gone, by whatever way, is no longer selected. */
  const selected = computed(() => {
    // Without a page the Set is built from undefined and is empty, so nothing is selected.
    const revocable = new Set(page.value?.sessions.filter(canRevoke).map(({ sessionId }) => sessionId))
    return chosen.value.filter((id) => revocable.has(id))
  })

  const activeCount = computed(() => page.value?.activeCount ?? held.value?.activeCount ?? 0)
  const maxDevices = computed(() => page.value?.maxDevices ?? held.value?.maxDevices ?? 0)
  // One place more than the excess: 7 active of 5 require 3, 5 of 5 require 1, 4 of 5 require 0.
  const required = computed(() => Math.max(0, activeCount.value - maxDevices.value + 1))
  const busy = computed(
    () => phase.value === 'revoking' || phase.value === 'completing' || auth.finalLoginBusy,
  )
  const isOver = computed(() => phase.value === 'done' || phase.value === 'expired')
  const isWaiting = computed(() => busy.value || loading.value || retrySeconds.value > 0)
  const selectionDisabled = computed(
    () => isWaiting.value || isOver.value || required.value === 0 || phase.value === 'completeFailed',
  )
  const canSubmit = computed(
    () =>
      !isWaiting.value &&
      !isOver.value &&
      (phase.value === 'completeFailed' || selected.value.length >= required.value),
  )
  watch(required, (count) => {
    if (count === 0 && notice.value === t('deviceLimit.stillFull')) notice.value = ''
  })

  function settle(): void {
    notice.value = ''
    phase.value = selected.value.length >= required.value ? 'ready' : 'idle'
  }

  // When one device is enough, a new choice replaces the old; otherwise choosing a device again
  // takes it back. Building on selected rather than chosen leaves out devices that have gone
  // meanwhile.
  function choose(session: DeviceSession): void {
    if (selectionDisabled.value || !canRevoke(session)) return
    const { sessionId } = session
    if (required.value === 1) chosen.value = [sessionId]
    else if (selected.value.includes(sessionId)) {
      chosen.value = selected.value.filter((id) => id !== sessionId)
    } else chosen.value = [...selected.value, sessionId]
    settle()
  }

  // The phase is set first, so that a second call made by the callback or by cancelLogin ends at
  // the guard.
  function expire(): void {
    if (isOver.value) return
    phase.value = 'expired'
    notice.value = t('deviceLimit.expired')
    callbacks.expired()
    auth.cancelLogin()
  }
  watch(list.expired, (isExpired) => isExpired && expire())

  /** Loads the list anew and drops what this dialog has signed out. */
  async function reload(): Promise<void> {
    // Taken before the wait: if the store has another record afterwards, the page belongs to that
    // one and stays untouched.
    const record = auth.loginManagement
    await refresh()
    if (!isAlive || auth.loginManagement !== record || !page.value) return
    // The answer may still name them. Once they are off the page, the ids needn't be remembered.
    const gone = revoked.value
    page.value = {
      ...page.value,
      sessions: page.value.sessions.filter(({ sessionId }) => !gone.includes(sessionId)),
    }
    revoked.value = []
  }

  async function startOver(): Promise<void> {
    chosen.value = []
    phase.value = 'idle'
    notice.value = t('deviceLimit.stillFull')
    await reload()
    if (isAlive && required.value === 0) notice.value = ''
  }

  // Takes over the counts and leaves the loaded sessions as they are, even if the answer brings
  // some.
  const lay = (answer: Partial<DeviceSessionPage>): void => {
    if (page.value) page.value = { ...page.value, ...answer, sessions: page.value.sessions }
  }

  /** One run of the button; it stops without a word when another sign-in has taken its place. */
  function createRun(record: LoginManagement) {
    const isValid = (): boolean => isAlive && auth.loginManagement?.managementToken === record.managementToken
    /** The device that is being signed out. */
    let leaving: DeviceSession | undefined
    const checkTime = (): void => {
      if (record.managementExpiresAt <= Date.now()) throw new Expired()
    }

    /** False when the run is over. */
    async function signOut(sessionId: string): Promise<boolean> {
      if (!isValid()) return false
      checkTime()
      const session = page.value?.sessions.find((one) => one.sessionId === sessionId)
      if (!session || !session.canRevoke || session.isCurrent) throw new Error('device_unavailable')
      // Noted before the request, so that recover can check this device when no answer comes.
      leaving = session
      const answer = await deviceSessionApi.revoke({ managementToken: record.managementToken }, sessionId)
      if (!isValid()) return false
      signedOutNames.push(nameOf(session))
      revoked.value = [...revoked.value, sessionId]
      // Must happen before makeRoom goes on, which reads the counts to decide whether to stop.
      lay(answer)
      return true
    }

    /** True when there is room for this device. */
    async function makeRoom(): Promise<boolean> {
      // The loop keeps the array it began with; signOut shrinks selected, but as a new array, so
      // no id is skipped. With 7 of 5 and three chosen, an answer of 4 ends it after the first.
      for (const sessionId of selected.value) {
        if (!(await signOut(sessionId))) return false
        if (activeCount.value < maxDevices.value) break
      }
      if (activeCount.value < maxDevices.value) {
        chosen.value = []
        return true
      }
      await startOver()
      return false
    }

    async function complete(): Promise<void> {
      // Set before the request, since recover tells by the phase which half failed.
      phase.value = 'completing'
      checkTime()
      await auth.completeDeviceLogin()
      if (!isAlive) return
      phase.value = 'done'
      callbacks.success([...signedOutNames])
    }

    async function recover(failure: unknown): Promise<void> {
      if (!isAlive) return
      if (isExpiry(failure)) return expire()
      if (describeFailure(failure).businessCode === DEVICE_LIMIT_REACHED) {
        // The refusal may have brought a new token, which isValid would reject, so the attempt
        // number decides whether this is still the same sign-in.
        const next = auth.loginManagement
        if (next?.attempt !== record.attempt) return
        lay({ activeCount: next.activeCount ?? 0, maxDevices: next.maxDevices ?? 0 })
        return startOver()
      }
      if (!isValid()) return
      const hasRevokeFailed = phase.value !== 'completing'
      phase.value = hasRevokeFailed ? 'revokeFailed' : 'completeFailed'
      // Called for its effect alone: a request to wait starts the countdown that blocks the
      // button. Its words are replaced by the notice below.
      list.message(failure)
      notice.value = t(hasRevokeFailed ? 'deviceLimit.revokeFailed' : 'deviceLimit.completeFailed')
      if (!hasRevokeFailed) return
      await reload()
      // It may stand on a page that isn't loaded yet.
      const isListWhole = !page.value?.nextCursor
      if (!leaving || !isValid() || !isListWhole || selected.value.includes(leaving.sessionId)) return
      // It has gone: only the answer was lost.
      signedOutNames.push(nameOf(leaving))
      settle()
    }

    return { makeRoom, complete, recover }
  }

  async function submit(): Promise<void> {
    if (!canSubmit.value) return
    const record = auth.loginManagement
    if (!record || record.managementExpiresAt <= Date.now()) return expire()
    const run = createRun(record)
    const onlyCompletes = phase.value === 'completeFailed'
    notice.value = ''
    callbacks.completing(true)
    phase.value = onlyCompletes ? 'completing' : 'revoking'
    try {
      if (onlyCompletes || (await run.makeRoom())) await run.complete()
    } catch (failure) {
      await run.recover(failure)
    }
    // A run that stopped without an outcome leaves a busy phase behind, which would block the
    // dialog for good.
    if (isAlive && (phase.value === 'revoking' || phase.value === 'completing')) {
      phase.value = 'idle'
      chosen.value = []
    }
    callbacks.completing(false)
  }

  return {
    page,
    loading,
    error: list.error,
    retrySeconds,
    /** Also called when the line is back, which may be in the middle of a sign-out. */
    refresh: async (more = false): Promise<void> => {
      // A list that arrives during a run could swap the page under it; the run itself reloads
      // through the inner refresh.
      if (!busy.value) await refresh(more)
    },
    phase,
    selected,
    revoked,
    notice,
    activeCount,
    maxDevices,
    required,
    busy,
    selectionDisabled,
    canSubmit,
    canRevoke,
    choose,
    submit,
    cancel: (): void => {
      if (!busy.value) auth.cancelLogin()
    },
  }
}
