/*
 * Tells the client which features, notices and updates apply to it, and runs the onboarding
 * experiment. Switches, notices and updates are read from the world's settings at each call. In
 * the experiment a device first asks for an assignment and receives a credential; later calls send
 * that credential in a header, and enrolled uses it to find the assignment again. Assignments live
 * in an area of the world, keyed by device.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import * as calls from '../../../src/shared/service/product'
import { serve, type CallTo, type DataFor } from '../contract'
import { text, type Answer, type AnyCall, type Routes } from '../http'
import type { World } from '../world'

/**
 * Thirty days in milliseconds: 30 × 86,400,000 = 2,592,000,000.
 */
const ASSIGNMENT_MS = 30 * 86_400_000
/**
 * Used both as the code in the answer and as its status.
 */
const UNAUTHORIZED = 401

/**
 * The credential is what later calls present as proof; events holds the reported names in order of
 * arrival.
 */
interface Assignment {
  credential: string
  assignmentId: string
  events: string[]
}

/** What the service decides about the client itself: switches, updates, notices and the first run. */
export function productRoutes(world: World): Routes {
  // A function and not a stored value, so that settings replaced after the routes were built still
  // take effect.
  const settings = () => world.settings

  /** One place in the experiment for each installation. */
  const assignments = (): Map<string, Assignment> => world.area('onboarding', () => new Map())

  // Repeating the call for a device keeps its credential and assignment id, but the expiry is
  // counted anew from now. The group is taken from the current setting and is not stored, so it
  // follows a change of the setting.
  function assign(call: CallTo<typeof calls.assignRollout>): Answer<DataFor<typeof calls.assignRollout>> {
    const { onboarding } = settings()
    // With the experiment off no assignment is made, and the client gets no credential.
    if (onboarding === 'off')
      return { data: { featureEnabled: false, showOnboarding: false, enrolled: false } }
    const device = text(call.body.deviceInstanceId)
    const assignment = assignments().get(device) ?? {
      credential: `${randomUUID()}.${randomBytes(32).toString('base64url')}`,
      assignmentId: randomUUID(),
      events: [],
    }
    assignments().set(device, assignment)
    return {
      data: {
        featureEnabled: true,
        showOnboarding: onboarding === 'treatment',
        enrolled: true,
        credential: assignment.credential,
        assignmentId: assignment.assignmentId,
        group: onboarding,
        layout: call.body.layout,
        experimentVersion: 1,
        expiresAt: Date.now() + ASSIGNMENT_MS,
        nodeProfile: 'local',
        clientVersion: call.body.clientVersion,
      },
    }
  }

  /** For calls that carry the credential of an assignment. */
  const enrolled =
    <Given extends AnyCall>(act: (assignment: Assignment, call: Given) => void) =>
    (call: Given): Answer => {
      const credential = text(call.headers['x-onboarding-experiment'])
      // The map is keyed by device while the call carries only a credential, so all assignments
      // are searched.
      const assignment = [...assignments().values()].find((one) => one.credential === credential)
      if (!assignment) return { code: UNAUTHORIZED, msg: 'No such assignment', status: UNAUTHORIZED }
      act(assignment, call)
      return {}
    }

  // Binding needs both a valid sign-in, checked first, and a known credential; it records nothing.
  // The other rollout calls need no sign-in.
  return serve(calls, {
    'GET /client_feature_flags': () => ({ data: settings().flags }),
    'GET /notification/active': (call) => {
      // Turns '3,7' into the texts '3' and '7', which is why notice ids are compared as text
      // below. A notice that names no platforms is shown on all of them.
      const excluded = (call.query.get('excludeIds') ?? '').split(',')
      const platform = text(call.query.get('platform'))
      return {
        data: settings().notices.filter(
          ({ id, platforms }) => !excluded.includes(String(id)) && (platforms?.includes(platform) ?? true),
        ),
      }
    },
    'POST /appVersion/checkUpdate': ({ body }) => ({
      data: settings().updates.find(
        ({ platform, versionCode }) => platform === body.platform && versionCode > body.versionCode,
      ),
    }),

    'GET /onboarding/rollout/status': () => ({ data: { featureEnabled: settings().onboarding !== 'off' } }),
    'POST /onboarding/rollout/assign': assign,
    'POST /onboarding/rollout/event': enrolled(({ events }, { body }) => void events.push(text(body.event))),
    'POST /onboarding/rollout/bind': (call) =>
      world.claims(call.headers.authorization)
        ? enrolled(() => {})(call)
        : { code: UNAUTHORIZED, msg: 'Please sign in first', status: UNAUTHORIZED },
  })
}
