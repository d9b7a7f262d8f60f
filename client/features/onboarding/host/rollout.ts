/** Whether the onboarding is switched on, and whether this device is to see it. Without an answer nobody does. */
import { nextTick, ref } from 'vue'
import { assignRollout, getRolloutStatus } from '@shared/service/product'
import { createLatest } from '@shared/util/latest'
import { fieldsOf } from '@shared/util/record'
import type { OnboardingLayout } from '@/core/analytics'
import { getClientInstanceId } from '@/core/credentials'
import { acceptExperiment, experimentProperties, recordExperiment } from '@/core/flags'
import { getCurrentApiBaseUrl, getCurrentRegion } from '@/core/region'

const TIMEOUT_MS = 3000
const TIMEOUT_STEP_MS = 250
/** The version of the onboarding that the service assigns by, not the client's own. */
const CLIENT_VERSION = '3.0.0'

export interface RolloutResult {
  featureEnabled: boolean
  showOnboarding: boolean
  enrolled: boolean
  unavailable?: true
}

const DISABLED: RolloutResult = { featureEnabled: false, showOnboarding: false, enrolled: false }
const UNAVAILABLE: RolloutResult = { ...DISABLED, unavailable: true }

async function ask(layout: OnboardingLayout | null, signal: AbortSignal): Promise<RolloutResult> {
  const region = getCurrentRegion()
  const [method, path] = (layout ? assignRollout : getRolloutStatus).route.split(' ')
  const response = await fetch(`${getCurrentApiBaseUrl()}/api${path}`, {
    method,
    signal,
    credentials: 'omit',
    cache: 'no-store',
    ...(layout && {
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({
        deviceInstanceId: getClientInstanceId(),
        layout,
        clientVersion: CLIENT_VERSION,
      }),
    }),
  })
  const { success, data } = fieldsOf(response.ok && (await response.json()))
  const { featureEnabled, showOnboarding, enrolled } = fieldsOf(data)
  if (region !== getCurrentRegion() || success !== true || typeof featureEnabled !== 'boolean')
    return UNAVAILABLE
  if (!featureEnabled || !layout) return { ...DISABLED, featureEnabled }
  if (typeof showOnboarding !== 'boolean') return UNAVAILABLE
  acceptExperiment(data)
  return { featureEnabled, showOnboarding, enrolled: enrolled === true }
}

/**
 * Fires when the service has had its time. Counted in steps, of which a page that is busy with its first
 * screen takes only one, however long that lasts: an answer that waits to be read is not a late one.
 */
function createTimeout(): { signal: AbortSignal; clear(): void } {
  const controller = new AbortController()
  let stepsLeft = TIMEOUT_MS / TIMEOUT_STEP_MS
  const timer = setInterval(() => {
    stepsLeft -= 1
    if (stepsLeft === 0) controller.abort()
  }, TIMEOUT_STEP_MS)
  return { signal: controller.signal, clear: () => clearInterval(timer) }
}

/** With a layout it asks for a place in the experiment, without one only for the switch. Never fails. */
export function onboardingRolloutRequest(layout: OnboardingLayout | null): Promise<RolloutResult> {
  const timeout = createTimeout()
  return ask(layout, timeout.signal)
    .catch(() => UNAVAILABLE)
    .finally(timeout.clear)
}

function recordExposure({ enrolled, showOnboarding, unavailable }: RolloutResult): void {
  if (enrolled) recordExperiment(showOnboarding ? 'exposed_treatment' : 'exposed_control')
  else if (unavailable && experimentProperties().experiment_group === 'treatment')
    recordExperiment('entry_fallback')
}

export interface RolloutOptions {
  /** The device may still be enrolled. */
  eligible: () => boolean
  layout: OnboardingLayout
  onResolved: (showOnboarding: boolean, featureEnabled: boolean) => void
}

export function onboardingRollout({ eligible, layout, onResolved }: RolloutOptions) {
  const pending = ref(eligible())
  const initialized = ref(false)
  /** Undefined while the service can't be asked. */
  const featureEnabled = ref<boolean>()
  const resolutions = createLatest()
  let first: Promise<boolean | undefined> | undefined
  let refreshing: Promise<boolean | undefined> | undefined

  async function resolve(assign: boolean): Promise<boolean | undefined> {
    const isCurrent = resolutions.begin()
    const result = await onboardingRolloutRequest(assign ? layout : null)
    if (!isCurrent()) return undefined
    featureEnabled.value = result.unavailable ? undefined : result.featureEnabled
    if (assign && eligible()) {
      onResolved(result.showOnboarding, result.featureEnabled)
      pending.value = false
      await nextTick()
      if (eligible()) recordExposure(result)
    }
    return featureEnabled.value
  }

  const initialize = (): Promise<boolean | undefined> =>
    (first ??= resolve(pending.value && eligible()).finally(() => {
      pending.value = false
      initialized.value = true
    }))

  const refreshFeatureStatus = (): Promise<boolean | undefined> =>
    (refreshing ??= initialize()
      .then(() => resolve(false))
      .finally(() => (refreshing = undefined)))

  return { pending, initialized, featureEnabled, initialize, refreshFeatureStatus }
}
