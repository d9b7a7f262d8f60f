/*
 * Builds the table of routes under which tests and developers inspect and steer the running
 * service. Routes from other areas are spread in first, and those written out here follow. They
 * all close over the one `world`, so a fault, a setting or a reset made here acts on the same
 * state that the service's own calls use. Bad input is answered with a refusal before anything is
 * changed.
 */
import * as v from 'valibot'
import { describeIssues } from '../../src/shared/service/contract'
import { applyFaults, type Faults, isFault } from './faults'
import { type Refusal, type Routes, text } from './http'
import { tellKeyword } from './live/sendResults'
import { orderControlRoutes } from './orders/control'
import { seatControlRoutes } from './organisation/control'
import { logoStorageRoutes } from './organisation/logoStorage'
import { sampleRecordRoutes } from './records/samples'
import { settingsChange } from './settings'
import { wavFile } from './sound'
import { sampleUsageRoutes } from './usage/samples'
import type { World } from './world'

/**
 * The 400 stands both in the answer's code and in its HTTP status.
 */
const refuse = (msg: string): Refusal => ({ code: 400, msg, status: 400 })

/** What tests and developers ask of the service beside its own calls. */
export function controlRoutes(world: World): Routes {
  // In an object literal later keys win, so a route written out below would replace a spread one
  // of the same name.
  return {
    ...logoStorageRoutes(world),
    ...seatControlRoutes(world),
    ...sampleRecordRoutes(world),
    ...sampleUsageRoutes(world),
    ...orderControlRoutes(world),
    'GET /_local/tasks': () => ({
      data: [...world.tasks.values()].map((task) => ({
        id: task.id,
        state: task.state,
        connected: task.connection !== null,
        audioMs: task.audioMs,
        strayAudioMs: task.strayAudioMs,
        start: task.start,
        messages: task.messages,
      })),
    }),
    'GET /_local/tasks/{id}/audio.wav': (call) => {
      // Path parameters are text while tasks are keyed by number. An id such as "abc" becomes NaN,
      // finds nothing and ends in the 404.
      const task = world.tasks.get(Number(call.params.id))
      return task
        ? { plain: wavFile(task.audio), type: 'audio/wav' }
        : { code: 404, msg: 'No such task', status: 404 }
    },
    // The conversation has a word to learn too, but only after half a minute.
    'POST /_local/tasks/{id}/keyword': (call) => {
      const task = world.tasks.get(Number(call.params.id))
      if (!task) return { code: 404, msg: 'No such task', status: 404 }
      const { hotWord, targetWord } = call.body
      // An empty target word is turned into undefined, so it counts as not given.
      tellKeyword(world, task, { hotWord: text(hotWord), targetWord: text(targetWord) || undefined })
      return {}
    },
    'POST /_local/faults': (call) => {
      // All names are checked before any fault is applied, so one misspelt name leaves the world
      // untouched.
      const unknown = Object.keys(call.body).find((name) => !isFault(name))
      if (unknown) return refuse(`No such fault: ${unknown}`)
      applyFaults(world, call.body as Faults)
      return {}
    },
    'GET /_local/settings': () => ({ data: world.settings }),
    'POST /_local/settings': (call) => {
      if (Object.keys(call.body).length === 0) return refuse('Name a setting, and send it as JSON')
      const { success, output, issues } = v.safeParse(settingsChange, call.body)
      if (!success) return refuse(describeIssues(issues))
      // Merged into the existing object, so settings that the output doesn't name keep their
      // values, and holders of `world.settings` see the change.
      Object.assign(world.settings, output)
      return { data: world.settings }
    },
    'POST /_local/reset': () => {
      world.reset()
      return {}
    },
  }
}
