import * as calls from '../../../src/shared/service/personalization'
import { signedIn } from '../access'
import { serve, type DataFor } from '../contract'
import type { AnyCall, Routes } from '../http'
import type { World } from '../world'

interface Memory {
  enabled: boolean
  includeInContext: boolean
  /** Tasks that have ended, whether or not they were learned from. */
  seenTasks: Set<number>
  /** Tasks learned from: ever, and since the memory was last cleared. */
  version: number
  remembered: number
}

/** Each task adds the next. */
const TOPICS = [
  '## Background\n\nCoordinates **site installations** of warehouse equipment with a supplier in Ningbo, and leads the meetings on deliveries, customs and handover dates.',
  '## Recent topics\n\nThe first forty units, two weeks of testing before the handover, and the training of the people on site.',
  '## Preferences\n\nSpeaks in short, polite sentences, and wants *dates and quantities* translated exactly.',
]

/** What the service remembers of a user from the tasks that have ended. */
export function personalizationRoutes(world: World): Routes {
  /** Catches up before a switch is changed, so that a task counts by the switch as it stood at its end. */
  function memoryOf(userId: string): Memory {
    const memory = world.area<Memory>(`memory of ${userId}`, () => ({
      enabled: true,
      includeInContext: true,
      seenTasks: new Set(),
      version: 0,
      remembered: 0,
    }))
    for (const { id, owner, endedAt } of world.tasks.values()) {
      if (owner.userId !== userId || !endedAt || memory.seenTasks.has(id)) continue
      memory.seenTasks.add(id)
      if (!memory.enabled) continue
      memory.version += 1
      memory.remembered += 1
    }
    return memory
  }

  const answering = <Given extends AnyCall>(change: (memory: Memory, body: Given['body']) => void) =>
    signedIn<Given, DataFor<typeof calls.getPersonalization>>(world, (call, user) => {
      const memory = memoryOf(user.id)
      change(memory, call.body)
      return {
        data: {
          enabled: memory.enabled,
          includeInContext: memory.includeInContext,
          capabilities: { pauseKeepsHistory: true },
          learningEventVersion: memory.version,
          displaySeconds: 5,
          summaryMarkdown: TOPICS.slice(0, memory.remembered).join('\n\n'),
        },
      }
    })

  const forget = (memory: Memory): void => void (memory.remembered = 0)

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
