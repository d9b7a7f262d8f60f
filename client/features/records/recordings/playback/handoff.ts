/** Playback gives the audio up before a task or the recorder of a voice sample takes it. */
import { ref, watch } from 'vue'
import type { BusyKind } from '@shared/phoneRecordings'
import { recordingStorageBridge } from '../bridge/bridge'
import { warnOnly } from '../bridge/log'
import type { NativePlayback } from '../bridge/types'
import type { RecordingOwner } from '../library/owner'
import { createPlayer } from './player'

/** Newer phone shells stop their player themselves when they are told that the audio is taken. */
const stopsByItself = (): boolean => recordingStorageBridge()?.newCaptureOperation !== undefined

export function createPlaybackWithHandoff(owner: RecordingOwner) {
  const capturing = ref(false)
  let isCloning = false
  let handoff: Promise<unknown> = Promise.resolve()
  const player = createPlayer(owner, () => capturing.value || isCloning)
  const isOpen = (): boolean => player.exposed.currentId.value !== null

  /** The player stays on the screen for as long as the phone may still be playing. */
  async function closeWhenSilent(native: NativePlayback, told: Promise<void>): Promise<void> {
    const isLatest = player.hold()
    try {
      await told.catch(() => (isLatest() ? native.stopOutput() : undefined))
      if (isLatest()) player.reset()
    } catch (error) {
      warnOnly('stopping the player')(error)
      await player.catchUp()
    }
  }

  async function setBusy(kind: BusyKind, busy: boolean): Promise<void> {
    const native = recordingStorageBridge()?.nativePlayback
    if (!native) return
    const told = native.setBusy(kind, busy)
    if (busy && stopsByItself() && isOpen()) void closeWhenSilent(native, told)
    await told
  }

  function beginHandoff(work: Promise<unknown>): void {
    handoff = work
    // Only a start or a resume waits for it.
    work.catch(warnOnly('the audio hand-off'))
  }

  watch(
    owner.available,
    () => beginHandoff(Promise.all([setBusy('translation', capturing.value), setBusy('clone', isCloning)])),
    { immediate: true, flush: 'sync' },
  )

  function setCapturing(isCapturing: boolean): void {
    if (isCapturing !== capturing.value) beginHandoff(setBusy('translation', isCapturing))
    capturing.value = isCapturing
    if (isCapturing && isOpen() && !stopsByItself()) void player.exposed.stop()
  }

  async function claimClone(): Promise<void> {
    isCloning = true
    await setBusy('clone', true)
    if (isCloning && isOpen() && !stopsByItself()) await player.exposed.stop()
  }

  function releaseClone(): void {
    isCloning = false
    setBusy('clone', false).catch(warnOnly('freeing the audio'))
  }

  return {
    player,
    setCapturing,
    exposed: { capturing, claimClone, releaseClone, waitForRecordingHandoff: () => handoff },
  }
}
