import { applyFaults, type Faults } from './faults'
import type { Routes } from './http'
import { sampleRecordRoutes } from './records/samples'
import { wavFile } from './sound'
import type { World } from './world'

/** What tests and developers ask of the service beside its own calls. */
export function controlRoutes(world: World): Routes {
  return {
    ...sampleRecordRoutes(world),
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
      const task = world.tasks.get(Number(call.params.id))
      return task
        ? { plain: wavFile(task.audio), type: 'audio/wav' }
        : { code: 404, msg: 'No such task', status: 404 }
    },
    'POST /_local/faults': (call) => {
      applyFaults(world, call.body as Faults)
      return {}
    },
    'GET /_local/settings': () => ({ data: world.settings }),
    'POST /_local/settings': (call) => {
      Object.assign(world.settings, call.body)
      return { data: world.settings }
    },
    'POST /_local/reset': () => {
      world.reset()
      return {}
    },
  }
}
