/**
 * The onboarding experiment: this installation's assignment, and the milestones that count for it. The
 * code that delivers them is loaded with the first milestone.
 */
import type { DiagnosticFields } from '../diagnostics/types'
import { isHarnessMode } from '../platform/harness'
import {
  type ExperimentAssignment,
  experimentEvents,
  type OnboardingExperimentAssignment,
  parseAssignment,
  readAssignment,
  storeNewAssignment,
  updateAssignment,
} from './experimentRecord'

let replay = false

/** While true the user only looks at the onboarding again, and nothing counts. */
export function setExperimentReplay(value: boolean): void {
  replay = value
}

export const currentAssignment = (): OnboardingExperimentAssignment | null =>
  replay || isHarnessMode() ? null : readAssignment()

export const experimentCredential = (): string | undefined => currentAssignment()?.credential

export const describeAssignment = (
  assignment: ExperimentAssignment & { region: string },
): DiagnosticFields => ({
  experiment_id: 'onboarding',
  experiment_version: assignment.experimentVersion,
  assignment_id: assignment.assignmentId,
  experiment_group: assignment.group,
  layout: assignment.layout,
  node_profile: assignment.nodeProfile,
  client_version: assignment.clientVersion,
  app_region: assignment.region,
})

export function experimentProperties(): DiagnosticFields {
  const assignment = currentAssignment()
  return assignment ? describeAssignment(assignment) : {}
}

const delivery = () => import('./experimentDelivery')

/** Takes the rollout's `assign` answer; anything but a whole new assignment changes nothing. */
export function acceptExperiment(answer: unknown): void {
  const assignment = isHarnessMode() ? null : parseAssignment(answer)
  // Compared with the stored one: what it has sent must also survive an answer during a replay.
  if (!assignment || readAssignment()?.assignmentId === assignment.assignmentId) return
  storeNewAssignment(assignment)
}

const lost = (error: unknown): void => console.debug('[experiment] Nothing was delivered:', error)

/** Sends what is due, and again later what could not be sent. */
export async function flushExperiment(): Promise<void> {
  if (currentAssignment()) await delivery().then((part) => part.flushExperiment(), lost)
}

/** Each event counts once an assignment; names outside the experiment are ignored. */
export function recordExperiment(name: string): void {
  const assignment = currentAssignment()
  const event = experimentEvents.find((known) => known === name)
  if (!assignment || !event) return
  if (!assignment.pending.includes(event) && !assignment.sent.includes(event)) {
    updateAssignment({ ...assignment, pending: [...assignment.pending, event] })
  }
  void flushExperiment()
}

/** Tells the service which account the installation's assignment belongs to. */
export async function bindExperiment(token: string | null | undefined): Promise<void> {
  if (token && currentAssignment()) await delivery().then((part) => part.bindExperiment(token), lost)
}
