/**
 * The onboarding experiment: each milestone is reported once to the service's rollout endpoint and once
 * to the analytics platform of the region.
 */
import { capturePostHogEvent, ensurePostHogInitialized } from '@/core/analytics'
import { readCredentials } from '@/core/credentials'
import { type DiagnosticFields, ensureArmsInitialized, trackArmsCustomEvent } from '@/core/diagnostics'
import { isHarnessMode } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import {
  EXPERIMENT_EVENTS,
  type ExperimentEvent,
  type OnboardingExperimentAssignment,
  parseAssignment,
  readAssignment,
  removeAssignment,
  storeNewAssignment,
  updateAssignment,
} from './experimentRecord'
import { postRollout } from './rollout'

const RETRY_STEP_MS = 5000
const MAX_RETRIES = 3
const BIND_WAITS_MS = [0, 1000, 2000]
const ASSIGNMENT_ENDED: readonly number[] = [401, 410]
const BINDING_ENDED: readonly number[] = [401, 403, 410]

let replay = false
let flushing = false
let retryCount = 0
let retryTimer: ReturnType<typeof setTimeout> | null = null
const binding = new Set<string>()

const currentAssignment = (): OnboardingExperimentAssignment | null =>
  replay || isHarnessMode() ? null : readAssignment()

/** The assignment as it is stored now, unless another one or none has taken its place. */
function latest(assignment: OnboardingExperimentAssignment): OnboardingExperimentAssignment | null {
  const current = currentAssignment()
  return current?.assignmentId === assignment.assignmentId ? current : null
}

/** While true the user only looks at the onboarding again, and nothing counts. */
export function setExperimentReplay(value: boolean): void {
  replay = value
}

export const experimentCredential = (): string | undefined => currentAssignment()?.credential

export function experimentProperties(): DiagnosticFields {
  const assignment = currentAssignment()
  if (!assignment) return {}
  return {
    experiment_id: 'onboarding',
    experiment_version: assignment.experimentVersion,
    assignment_id: assignment.assignmentId,
    experiment_group: assignment.group,
    layout: assignment.layout,
    node_profile: assignment.nodeProfile,
    client_version: assignment.clientVersion,
    app_region: assignment.region,
  }
}

/** Takes the rollout's `assign` answer; anything but a whole new assignment changes nothing. */
export function acceptExperiment(answer: unknown): void {
  const assignment = isHarnessMode() ? null : parseAssignment(answer)
  if (!assignment || currentAssignment()?.assignmentId === assignment.assignmentId) return
  storeNewAssignment(assignment)
  retryCount = 0
}

async function preparePlatform(): Promise<void> {
  if (getCurrentRegion() === 'cn') {
    ensureArmsInitialized()
    return
  }
  const { userId, region } = readCredentials()
  const signedIn = region === getCurrentRegion() ? userId : null
  await ensurePostHogInitialized(signedIn, null, null, { onboarding: true })
}

function sendToPlatform(
  { assignmentId, region }: OnboardingExperimentAssignment,
  event: ExperimentEvent,
): boolean {
  const name = `onboarding_experiment_${event}`
  const eventId = `${assignmentId}:${event}`
  const properties = { ...experimentProperties(), event_id: eventId, environment: 'production' }
  return region === 'cn'
    ? trackArmsCustomEvent(name, properties, { type: 'onboarding_experiment', group: 'onboarding' })
    : capturePostHogEvent(name, { ...properties, $insert_id: eventId })
}

/** Sends what is due of one event; false once the service has ended the assignment. */
async function sendEvent(record: OnboardingExperimentAssignment, event: ExperimentEvent): Promise<boolean> {
  if (!record.platformSent.includes(event) && sendToPlatform(record, event)) {
    record = { ...record, platformSent: [...record.platformSent, event] }
    updateAssignment(record)
  }
  if (!record.pending.includes(event)) return true
  const { ok, status } = await postRollout('event', { credential: record.credential, body: { event } })
  if (ASSIGNMENT_ENDED.includes(status)) {
    removeAssignment(record)
    return false
  }
  if (!ok) throw new Error(`The rollout endpoint answered ${status}`)
  updateAssignment({ ...record, sent: [...record.sent, event] })
  return true
}

async function sendDueEvents(assignment: OnboardingExperimentAssignment): Promise<void> {
  await preparePlatform()
  for (const event of EXPERIMENT_EVENTS) {
    const record = latest(assignment)
    if (!record) return
    const isDue = record.pending.includes(event) || record.sent.includes(event)
    if (isDue && !(await sendEvent(record, event))) return
  }
}

function scheduleRetry(): void {
  const isOpen = retryCount > 0 || (currentAssignment()?.pending.length ?? 0) > 0
  if (retryTimer !== null || retryCount > MAX_RETRIES || !isOpen) return
  retryTimer = setTimeout(
    () => {
      retryTimer = null
      void flushExperiment()
    },
    RETRY_STEP_MS * Math.max(1, retryCount),
  )
}

export async function flushExperiment(): Promise<void> {
  const assignment = currentAssignment()
  if (flushing || !assignment) return
  flushing = true
  try {
    await sendDueEvents(assignment)
    const current = currentAssignment()
    const isPlatformBehind = current?.sent.some((event) => !current.platformSent.includes(event))
    retryCount = isPlatformBehind ? retryCount + 1 : 0
  } catch (error) {
    retryCount += 1
    console.debug('[experiment] Events wait for another try:', error)
  } finally {
    flushing = false
  }
  scheduleRetry()
}

/** Each event counts once an assignment; names outside the experiment are ignored. */
export function recordExperiment(name: string): void {
  const assignment = currentAssignment()
  const event = EXPERIMENT_EVENTS.find((known) => known === name)
  if (!assignment || !event) return
  if (!assignment.pending.includes(event) && !assignment.sent.includes(event)) {
    updateAssignment({ ...assignment, pending: [...assignment.pending, event] })
  }
  void flushExperiment()
}

async function tryToBind(assignment: OnboardingExperimentAssignment, token: string): Promise<void> {
  for (const wait of BIND_WAITS_MS) {
    if (wait > 0) await new Promise((resolve) => setTimeout(resolve, wait))
    if (!latest(assignment)) return
    try {
      const { ok, status } = await postRollout('bind', { credential: assignment.credential, token })
      if (ok || BINDING_ENDED.includes(status)) return
    } catch (error) {
      console.debug('[experiment] The service was not reached:', error)
    }
  }
}

/** Tells the service which account the installation's assignment belongs to. */
export async function bindExperiment(token: string | null | undefined): Promise<void> {
  const assignment = currentAssignment()
  if (!assignment || !token || binding.has(assignment.assignmentId)) return
  binding.add(assignment.assignmentId)
  await tryToBind(assignment, token)
  binding.delete(assignment.assignmentId)
  await flushExperiment()
}
