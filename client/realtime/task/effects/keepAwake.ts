/** A phone's screen stays on while a task runs. */
import { phonePlugin } from '@/core/platform'
import type { TaskStatus } from '../types'

/**
 * Turns a wish to keep the screen on into plugin calls, skipping those that would change nothing.
 * Whether the device supports it and whether the screen is held are asked once and remembered.
 * Calls may overlap, so each takes a number from a counter, and an older one stops at its next
 * check.
 */
interface KeepAwakePlugin {
  isSupported(): Promise<{ isSupported: boolean }>
  isKeptAwake(): Promise<{ isKeptAwake: boolean }>
  keepAwake(): Promise<unknown>
  allowSleep(): Promise<unknown>
}

export const needsScreen = (status: TaskStatus): boolean => status !== 'idle' && status !== 'paused'

export function createKeepAwake(findPlugin = () => phonePlugin<KeepAwakePlugin>('KeepAwake')) {
  let newest = 0
  let isSupported: boolean | null = null
  let isAwake: boolean | null = null

  async function read(question: Promise<boolean>): Promise<boolean> {
    // A question that fails counts as a no, so the caller needs no error path of its own.
    try {
      return await question
    } catch (error) {
      console.warn('[KeepAwake]', error)
      return false
    }
  }

  async function ask(plugin: KeepAwakePlugin, wanted: boolean, isNewest: () => boolean): Promise<void> {
    isSupported ??= await read(plugin.isSupported().then((answer) => answer.isSupported))
    if (!isSupported || !isNewest()) return
    isAwake ??= await read(plugin.isKeptAwake().then((answer) => answer.isKeptAwake))
    if (isAwake === wanted || !isNewest()) return
    await (wanted ? plugin.keepAwake() : plugin.allowSleep())
    // An overtaken call leaves the remembered state alone.
    if (isNewest()) isAwake = wanted
  }

  return function setKeptAwake(wanted: boolean): void {
    newest += 1
    const own = newest
    const plugin = findPlugin()
    if (!plugin) {
      // Without a plugin the state is unknown, so it is asked again once one is found.
      isAwake = null
      return
    }
    ask(plugin, wanted, () => own === newest).catch((error: unknown) => console.warn('[KeepAwake]', error))
  }
}
