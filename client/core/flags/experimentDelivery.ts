/**
 * Reports each milestone of the onboarding experiment once to the service's rollout endpoint and once to
 * the analytics platform of the region.
 */
import { sleep } from '@shared/util/time'
import { capturePostHogEvent, ensurePostHogInitialized } from '../analytics/productAnalytics'
import { readCredentials } from '../credentials/record'
import { ensureArmsInitialized, trackArmsCustomEvent } from '../diagnostics/monitoring/monitoring'
import { getCurrentRegion } from '../region/region'
import { currentAssignment, describeAssignment } from './experiment'
import {
  type ExperimentEvent,
  experimentEvents,
  type OnboardingExperimentAssignment,
  removeAssignment,
  updateAssignment,
} from './experimentRecord'
import { postRollout } from './rollout'

/**
 * The wait grows by one step with each failure in a row: 5, 10, then 15 seconds. A fourth failure
 * schedules nothing more.
 */
const RETRY_STEP_MS = 5000
const MAX_RETRIES = 3
/**
 * The wait before each try. If answers come at once, the tries fall at 0, 1 and 3 seconds.
 */
const BIND_WAITS_MS = [0, 1000, 2000]
const ASSIGNMENT_ENDED: readonly number[] = [401, 410]
/**
 * These answers end only the attempts to bind; the assignment itself stays stored, unlike after an
 * event answered with 401 or 410.
 */
const BINDING_ENDED: readonly number[] = [401, 403, 410]

/**
 * Lets one round run at a time; two at once would both find the same event pending and post it
 * twice.
 */
let flushing = false
/** Failed tries in a row, and whose. */
let retries = { assignmentId: '', count: 0 }
let retryTimer: ReturnType<typeof setTimeout> | null = null
const binding = new Set<string>()

/** The assignment as it is stored now, unless another one or none has taken its place. */
function latest({ assignmentId }: OnboardingExperimentAssignment): OnboardingExperimentAssignment | null {
  const current = currentAssignment()
  return current?.assignmentId === assignmentId ? current : null
}

async function preparePlatform(): Promise<void> {
  if (getCurrentRegion() === 'cn') {
    ensureArmsInitialized()
    return
  }
  const { userId, region } = readCredentials()
  // A user id from another region is not passed on; the platform then starts without one.
  const signedIn = region === getCurrentRegion() ? userId : null
  await ensurePostHogInitialized(signedIn, null, null, { onboarding: true })
}

/**
 * Tells whether the platform took the event. The id is the same at every try, such as
 * `as-1:signup_viewed`, so PostHog can recognise a repeat.
 */
function sendToPlatform(assignment: OnboardingExperimentAssignment, event: ExperimentEvent): boolean {
  const name = `onboarding_experiment_${event}`
  const eventId = `${assignment.assignmentId}:${event}`
  const properties = { ...describeAssignment(assignment), event_id: eventId, environment: 'production' }
  return assignment.region === 'cn'
    ? trackArmsCustomEvent(name, properties, { type: 'onboarding_experiment', group: 'onboarding' })
    : capturePostHogEvent(name, { ...properties, $insert_id: eventId })
}

/** Sends what is due of one event; false once the service has ended the assignment. */
async function sendEvent(record: OnboardingExperimentAssignment, event: ExperimentEvent): Promise<boolean> {
  // Stored before the post is tried: if that fails, the next round posts again without repeating
  // the platform event.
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
  // Any other failure ends the round and leaves the event pending, for `flushExperiment` to count
  // and try again.
  if (!ok) throw new Error(`The rollout endpoint answered ${status}`)
  updateAssignment({ ...record, sent: [...record.sent, event] })
  return true
}

async function sendDueEvents(assignment: OnboardingExperimentAssignment): Promise<void> {
  await preparePlatform()
  for (const event of experimentEvents) {
    // Read again for each event, because the previous one has changed the stored record and
    // awaiting left time for the assignment to end or be replaced.
    const record = latest(assignment)
    if (!record) return
    // Sent events are visited too, since the platform may have refused them earlier.
    const isDue = record.pending.includes(event) || record.sent.includes(event)
    if (isDue && !(await sendEvent(record, event))) return
  }
}

function scheduleRetry(): void {
  // With no failures there can still be pending events, such as one recorded while a round was
  // running. They wait one step, as the count is raised to at least 1.
  const isOpen = retries.count > 0 || (currentAssignment()?.pending.length ?? 0) > 0
  if (retryTimer !== null || retries.count > MAX_RETRIES || !isOpen) return
  retryTimer = setTimeout(
    () => {
      retryTimer = null
      void flushExperiment()
    },
    RETRY_STEP_MS * Math.max(1, retries.count),
  )
}

export async function flushExperiment(): Promise<void> {
  const assignment = currentAssignment()
  if (flushing || !assignment) return
  const { assignmentId } = assignment
  // Failures belong to one assignment; a new one starts with all its retries.
  if (retries.assignmentId !== assignmentId) retries = { assignmentId, count: 0 }
  flushing = true
  try {
    await sendDueEvents(assignment)
    const current = currentAssignment()
    // A refusal by the platform throws nothing, so it is found by comparing the lists. It counts
    // as a failure even though the service took everything.
    const isPlatformBehind = current?.sent.some((event) => !current.platformSent.includes(event))
    retries.count = isPlatformBehind ? retries.count + 1 : 0
  } catch (error) {
    retries.count += 1
    console.debug('[experiment] Events wait for another try:', error)
  } finally {
    flushing = false
  }
  scheduleRetry()
}

async function tryToBind(assignment: OnboardingExperimentAssignment, token: string): Promise<void> {
  // Success or a final answer ends the loop; another status or a network error moves on to the
  // next wait. After the third try it gives up without throwing.
  for (const wait of BIND_WAITS_MS) {
    if (wait > 0) await sleep(wait)
    if (!latest(assignment)) return
    try {
      const { ok, status } = await postRollout('bind', { credential: assignment.credential, token })
      if (ok || BINDING_ENDED.includes(status)) return
    } catch (error) {
      console.debug('[experiment] The service was not reached:', error)
    }
  }
}

export async function bindExperiment(token: string): Promise<void> {
  const assignment = currentAssignment()
  if (!assignment || binding.has(assignment.assignmentId)) return
  // Held by assignment id, so a second call for the same one returns at once while another
  // assignment can still be bound.
  binding.add(assignment.assignmentId)
  await tryToBind(assignment, token)
  binding.delete(assignment.assignmentId)
  // Runs however the binding ended, because events are posted with the credential alone.
  await flushExperiment()
}
