/** A phone's screen stays on while a task runs. */
import { reconcile } from '@shared/util/reconcile'
import { withinTime } from '@shared/util/time'
import { phonePlugin } from '@/core/platform'
import type { TaskStatus } from '../status'

interface KeepAwakePlugin {
  isSupported(): Promise<{ isSupported: boolean }>
  isKeptAwake(): Promise<{ isKeptAwake: boolean }>
  keepAwake(): Promise<unknown>
  allowSleep(): Promise<unknown>
}

/** A request that the phone never answers must not hold up the next. */
const ANSWER_WITHIN_MS = 5000

export const needsScreen = (status: TaskStatus): boolean => status !== 'idle' && status !== 'paused'

export function createKeepAwake(findPlugin = () => phonePlugin<KeepAwakePlugin>('KeepAwake')) {
  let isSupported: boolean | null = null
  /** Null while nobody knows it: before the first question, and after a request that may have failed. */
  let isAwake: boolean | null = null

  async function change(plugin: KeepAwakePlugin, wanted: boolean, signal: AbortSignal): Promise<void> {
    isSupported ??= (await withinTime(ANSWER_WITHIN_MS, plugin.isSupported())).isSupported
    if (!isSupported || signal.aborted) return
    isAwake ??= (await withinTime(ANSWER_WITHIN_MS, plugin.isKeptAwake())).isKeptAwake
    if (isAwake === wanted || signal.aborted) return
    isAwake = null
    await withinTime(ANSWER_WITHIN_MS, wanted ? plugin.keepAwake() : plugin.allowSleep())
    isAwake = wanted
  }

  const wishes = reconcile(async (wanted: boolean, signal) => {
    const plugin = findPlugin()
    if (plugin) await change(plugin, wanted, signal)
  })

  return function setKeptAwake(wanted: boolean): void {
    wishes.wish(wanted).catch((error: unknown) => console.warn('[KeepAwake]', error))
  }
}
