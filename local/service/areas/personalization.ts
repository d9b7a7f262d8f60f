import * as calls from '../../../src/shared/service/personalization'
import { signedIn } from '../access'
import { serve, type DataFor } from '../contract'
import type { AnyCall, Routes } from '../http'
import type { World } from '../world'

interface Memory {
  enabled: boolean
  includeInContext: boolean
  /** Tasks that ended before are forgotten. */
  forgottenAt: number
}

const SUMMARY = '## Background\n\nWorks on **site installations** and often talks about deliveries.'

/** What the service remembers of a user from the tasks that have ended. */
export function personalizationRoutes(world: World): Routes {
  const memoryOf = (userId: string): Memory =>
    world.area(`memory of ${userId}`, () => ({ enabled: true, includeInContext: true, forgottenAt: 0 }))

  const answering = <Given extends AnyCall>(change: (memory: Memory, body: Given['body']) => void) =>
    signedIn<Given, DataFor<typeof calls.getPersonalization>>(world, (call, user) => {
      const memory = memoryOf(user.id)
      change(memory, call.body)
      const ended = [...world.tasks.values()].filter((task) => task.owner.userId === user.id && task.endedAt)
      const isEmpty = ended.every((task) => task.endedAt <= memory.forgottenAt)
      return {
        data: {
          enabled: memory.enabled,
          includeInContext: memory.includeInContext,
          capabilities: { pauseKeepsHistory: true },
          learningEventVersion: ended.length,
          displaySeconds: 5,
          summaryMarkdown: isEmpty ? '' : SUMMARY,
        },
      }
    })

  const forget = (memory: Memory): void => void (memory.forgottenAt = Date.now())

  return serve(calls, {
    'GET /user/personalization': answering(() => {}),
    'PATCH /user/personalization': answering((memory, { enabled, includeInContext }) => {
      if (typeof enabled === 'boolean') memory.enabled = enabled
      if (typeof includeInContext === 'boolean') memory.includeInContext = includeInContext
    }),
    'POST /user/personalization/clear': answering(forget),
    'POST /user/personalization/disable-and-clear': answering((memory) => {
      memory.enabled = false
      forget(memory)
    }),
  })
}
