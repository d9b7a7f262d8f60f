/*
 * Runs the composable in an effect scope with a faked task store, then sends events over the event
 * bus and the window. The tests look at which calls reach the task and whether the dialog about
 * the audio conflict opens.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useUiStore } from '@/core/ui'
import { type ConnectionRole, eventBus } from '@/core/events'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { createStores, settle } from '../testing/screen'
import { useLiveSessionEvents } from './useLiveSessionEvents'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))

let stores: ReturnType<typeof createStores>
let page: EffectScope
beforeEach(() => {
  resetTask()
  stores = createStores()
  page = effectScope()
  page.run(useLiveSessionEvents)
})
afterEach(() => {
  page.stop()
  stores.dispose()
})

it("reports the closes of the task's own connection, as long as the screen stands", () => {
  const event = { code: 1006, reason: '', wasClean: false }
  const authRecovery = Promise.resolve(true)
  const close = (role: ConnectionRole): void =>
    eventBus.emit('websocket:close', { event, role, url: null, authRecovery })
  // Of the three closes just the second may get through: the first belongs to another role, and
  // the third comes after the scope has stopped.
  close('speech-share-viewer')
  close('core-trans')
  page.stop()
  close('core-trans')
  expect(fakeTask.checkAutoPauseOnWebsocketClose.mock.calls).toEqual([[event, authRecovery]])
})

it('pauses for another application only a running task, and explains it once it has paused', async () => {
  const interrupt = async (reason: string): Promise<boolean> => {
    window.dispatchEvent(new CustomEvent('audioConflict', { detail: { reason } }))
    // The dialog is expected only after the pause has gone through, so pending work has to finish
    // before the store is read.
    await settle()
    return useUiStore().showAudioConflictModal
  }
  expect(await interrupt('audio_input_interrupted')).toBe(false)
  moveTo('running')
  fakeTask.isVoiceCloneActionAwaitingResponse = true
  expect(await interrupt('audio_input_interrupted')).toBe(false)
  expect(fakeTask.pauseTransTask).not.toHaveBeenCalled()

  // The task still waits for the voice clone's answer here. Just the reason has changed, and with
  // the timeout the pause is expected all the same.
  expect(await interrupt('audio_input_interrupted_timeout')).toBe(true)
  expect(fakeTask.pauseTransTask).toHaveBeenCalledWith({
    reason: 'audio_conflict_other_audio_app',
    properties: { audio_conflict_reason: 'audio_input_interrupted_timeout' },
  })
})
