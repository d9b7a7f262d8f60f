/** The signed-in devices of an account: one page after another, and one change at a time. */
import { computed, type MaybeRefOrGetter, onScopeDispose, ref, shallowRef, toValue, watch } from 'vue'
import {
  type DeviceSession,
  type DeviceSessionAuth,
  deviceSessionApi,
  type DeviceSessionPage,
} from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { describeFailure } from '@/core/http'
import { type MessageKey, t } from '@/locales'

const DEFAULT_WAIT_SECONDS = 30
const TOO_MANY_REQUESTS = 429
const LIMIT_BELOW_ACTIVE = 1011

type Transform = (sessions: DeviceSession[]) => DeviceSession[]
export type DeviceOperation<Auth extends DeviceSessionAuth = DeviceSessionAuth> = (
  auth: Auth,
) => Promise<Partial<DeviceSessionPage>>

/** A refreshed token of the same session keeps the list; anything else starts it anew. */
function identityOf(auth: DeviceSessionAuth | null): string {
  if (!auth) return ''
  // These tokens are compared whole, so a renewed one starts the list anew.
  if ('managementToken' in auth) return auth.managementToken
  const { region, userId, token } = auth.credential
  // Falls back to the whole token when it yields no session id. JSON keeps the parts apart, so
  // that different triples can't run together into one string.
  return JSON.stringify([region, userId, (token && tokenIdentity(token).sessionId) || token])
}

/** Sessions that two pages name stand once, where they came first, as they were told last. */
function mergeSessions(sessions: readonly DeviceSession[]): DeviceSession[] {
  return [...new Map(sessions.map((session) => [session.sessionId, session])).values()]
}

/**
 * A first page without the caller's own session is refused, so refresh leaves the former page in
 * place. A management token belongs to a sign-in that isn't finished, so there is no own session
 * to look for.
 */
function assertHasCurrent(auth: DeviceSessionAuth, page: DeviceSessionPage): void {
  if ('managementToken' in auth) return
  const own = page.sessions.find(({ sessionId }) => sessionId === page.currentSessionId)
  if (!own?.isCurrent) throw new Error('current_session_missing')
}

export function useDeviceSessions(source: MaybeRefOrGetter<DeviceSessionAuth | null>) {
  const auth = computed(() => toValue(source))
  const identity = computed(() => identityOf(auth.value))
  const page = shallowRef<DeviceSessionPage | null>(null)
  const loading = ref(false)
  const busy = ref(false)
  const error = ref('')
  const operationError = ref('')
  const success = ref('')
  const expired = ref(false)
  const retryUntil = ref(0)
  const now = ref(Date.now())
  /** Raised when the list belongs to somebody else, so that late answers find no home. */
  let generation = 0
  /** Raised by every request: only the newest list counts. */
  let request = 0

  // Moves the countdown: retrySeconds follows now, and plain Date.now() wouldn't make it compute
  // again.
  const clock = setInterval(() => (now.value = Date.now()), 1000)
  const retrySeconds = computed(() => Math.max(0, Math.ceil((retryUntil.value - now.value) / 1000)))
  const disabled = computed(() => busy.value || loading.value || expired.value || retrySeconds.value > 0)

  /** The words for a failure. Being asked to wait, or an expired permission, holds the next requests. */
  function message(failure: unknown): string {
    const { businessCode, responseData, status } = describeFailure(failure)
    if (status === 401 && auth.value && 'managementToken' in auth.value) {
      expired.value = true
      return t('settingsSecurity.expired')
    }
    if (status === TOO_MANY_REQUESTS || businessCode === TOO_MANY_REQUESTS) {
      const asked = (responseData as { retryAfterSeconds?: unknown } | null | undefined)?.retryAfterSeconds
      const seconds = typeof asked === 'number' && Number.isFinite(asked) ? asked : DEFAULT_WAIT_SECONDS
      // The ticking value may be nearly a second old, which would make a wait of 3 seconds end too
      // early. A wait of 0 is raised to 1.
      now.value = Date.now()
      retryUntil.value = now.value + Math.max(1, seconds) * 1000
      return t('settingsSecurity.rateLimited')
    }
    return t(status === 403 ? 'settingsSecurity.unavailable' : 'settingsSecurity.requestFailed')
  }

  async function refresh(more = false, silent = false): Promise<void> {
    const asker = auth.value
    const cursor = more ? page.value?.nextCursor : null
    // A further page gives way to a running load, but a plain reload doesn't: it takes a newer
    // number and so overtakes.
    if (!asker || expired.value || retrySeconds.value > 0 || (more && (!cursor || loading.value))) return
    const asked = { generation, request: (request += 1) }
    const isCurrent = (): boolean => asked.generation === generation && asked.request === request
    // A silent reload touches neither loading nor error at the start; the page simply changes when
    // it succeeds.
    if (!silent) {
      loading.value = true
      error.value = ''
    }
    try {
      const answer = await deviceSessionApi.list(asker, cursor)
      if (!isCurrent()) return
      // The own session need not be on a later page.
      if (!more) assertHasCurrent(asker, answer)
      const known = more ? (page.value?.sessions ?? []) : []
      page.value = { ...answer, sessions: mergeSessions([...known, ...answer.sessions]) }
    } catch (failure) {
      if (!silent && isCurrent()) error.value = message(failure)
    }
    // An overtaken request leaves the flag to the newer one, which may still be loading.
    if (isCurrent()) loading.value = false
  }

  function adopt(answer: Partial<DeviceSessionPage> | null | undefined, transform?: Transform): void {
    if (!page.value) return
    const { sessions } = page.value
    page.value = { ...page.value, ...answer, sessions: transform ? transform(sessions) : sessions }
  }

  async function explain(failure: unknown): Promise<void> {
    const { businessCode, responseData, status } = describeFailure(failure)
    const isBelowActive = businessCode === LIMIT_BELOW_ACTIVE
    const facts = (responseData ?? {}) as Record<string, number>
    // The service's three numbers fill the sentence; other failures go through message, which may
    // also start a wait or mark the expiry.
    operationError.value = isBelowActive
      ? t('settingsSecurity.lowerError', {
          count: facts.activeCount,
          required: facts.requiredRevocations,
          limit: facts.requestedMaxDevices,
        })
      : message(failure)
    if (isBelowActive || status === 403) await refresh()
  }

  /** Runs one change and lays its answer over the page. Without a transform the list is asked for again. */
  async function mutate(
    operation: DeviceOperation,
    successKey: MessageKey,
    transform?: Transform,
  ): Promise<boolean> {
    const asker = auth.value
    if (!asker || disabled.value) return false
    const asked = generation
    const isCurrent = (): boolean => asked === generation
    // A list asked for before the change could show the old state, so its answer is dropped.
    request += 1
    busy.value = true
    operationError.value = ''
    success.value = ''
    let isDone = false
    try {
      const answer = await operation(asker)
      if (!isCurrent()) return false
      // Again, because refresh doesn't look at busy and may have sent a request during the change.
      // That request now counts as overtaken and won't lower loading, so the next line does.
      request += 1
      loading.value = false
      adopt(answer, transform)
      success.value = t(successKey)
      if (!transform) void refresh(false, true)
      isDone = true
    } catch (failure) {
      if (isCurrent()) await explain(failure)
    }
    // After a change of identity the watcher has already lowered busy, and by now it may belong to
    // a new change.
    if (isCurrent()) busy.value = false
    return isDone
  }

  // Sync, so that the old page is gone before other code can work with the new identity.
  watch(
    identity,
    () => {
      // Both counters rise first, so answers for the old identity are dropped. The expiry and the
      // wait must be cleared before refresh, which would otherwise return without asking.
      generation += 1
      request += 1
      page.value = null
      for (const flag of [loading, busy, expired]) flag.value = false
      for (const text of [error, operationError, success]) text.value = ''
      retryUntil.value = 0
      void refresh()
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => {
    // Answers that arrive after the scope has ended carry an older generation and change nothing.
    generation += 1
    clearInterval(clock)
  })

  return {
    identity,
    page,
    loading,
    busy,
    error,
    operationError,
    success,
    retrySeconds,
    disabled,
    expired,
    refresh,
    mutate,
    message,
  }
}
