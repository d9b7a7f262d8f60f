import { watch } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import type { CaptureState } from '../state'
import { areIdsHidden } from './deviceLists'
import { normalizeDeviceLabel } from './labels'

type Inputs = readonly { deviceId: string; label: string }[]

/** The microphone that the person chose last. It stays their choice while it is away and another one serves. */
export interface MicrophoneChoice {
  /** Null is the system's default. */
  save(deviceId: string | null): void
  /** Its id among these microphones, or null while it is away. */
  find(inputs: Inputs): string | null
  /** What is to be open: the one in use while it is there, else the chosen one, else the default. */
  findWanted(inputs: Inputs): string | null
}

export function createMicrophoneChoice(state: CaptureState): MicrophoneChoice {
  /** How the chosen device is called, unless another one is called the same. */
  let known = { deviceId: '', label: '' }

  const savedId = (): string | null => useUserConfigStore().getCachedMicrophoneDeviceId()
  const has = (inputs: Inputs, id: string | null): boolean => inputs.some(({ deviceId }) => deviceId === id)
  const calledLike = (inputs: Inputs, label: string): Inputs =>
    inputs.filter((input) => normalizeDeviceLabel(input.label) === normalizeDeviceLabel(label))

  function learnLabel(): void {
    const id = savedId()
    const chosen = state.microphoneSources.find(({ deviceId }) => deviceId === id)
    if (!chosen) return
    const isAlone = calledLike(state.microphoneSources, chosen.label).length === 1
    known = { deviceId: chosen.deviceId, label: isAlone ? chosen.label : '' }
  }
  watch(() => state.microphoneSources, learnLabel, { flush: 'sync' })

  function save(deviceId: string | null): void {
    try {
      useUserConfigStore().saveMicrophoneDeviceId(deviceId)
      learnLabel()
    } catch (error) {
      console.error('[AudioStream] microphone choice was not saved:', error)
    }
  }

  /** At another port, or in a browser that forgets its ids, a device returns under a new one. */
  function findRenumbered(inputs: Inputs, id: string): string | null {
    if (known.deviceId !== id || !known.label) return null
    const [found, ...others] = calledLike(inputs, known.label)
    if (!found || others.length > 0) return null
    save(found.deviceId)
    return found.deviceId
  }

  function find(inputs: Inputs): string | null {
    const id = savedId()
    // Before the user allowed a microphone the list shows no ids, and the chosen one is not gone.
    return !id || has(inputs, id) || areIdsHidden(inputs) ? id : findRenumbered(inputs, id)
  }

  return {
    save,
    find,
    findWanted: (inputs) =>
      has(inputs, state.currentMicrophoneId) || areIdsHidden(inputs)
        ? state.currentMicrophoneId
        : find(inputs),
  }
}
