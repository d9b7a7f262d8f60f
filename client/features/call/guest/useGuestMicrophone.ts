/*
 * Backs the guest's microphone picker. A choice shows at once in microphoneId, is carried out
 * through the runtime, and is then replaced by the device that the runtime reports. As long as
 * pending holds a choice, reports of the device in use do not overwrite it; settle ends that wait.
 */
import { computed, watch, type WritableComputedRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { logFailure } from '../api/failures'
import { DEFAULT_DEVICE } from '../runtime/state'
import type { GuestState } from './state'

/** Matches no row of the list. */
const UNAVAILABLE = '__unavailable__'

/** The value of the guest's picker. A choice made while the microphone is opening is applied afterwards. */
export function useGuestMicrophone({
  runtime,
  microphoneId,
  joining,
}: Pick<GuestState, 'runtime' | 'microphoneId' | 'joining'>): WritableComputedRef<string> {
  const switches = createLatest()
  let pending: string | null = null

  const inUse = (): string => (runtime.inputDeviceId === DEFAULT_DEVICE ? '' : runtime.inputDeviceId)

  function settle(): void {
    pending = null
    if (runtime.micActive) microphoneId.value = inUse()
  }

  async function switchTo(deviceId: string): Promise<void> {
    const isLatest = switches.begin()
    try {
      await runtime.switchMicrophone(deviceId || DEFAULT_DEVICE)
    } catch (error) {
      logFailure('The microphone was not switched', error)
      if (isLatest()) toast.warning(t('callLink.errorGeneric'))
    }
    // A switch that was overtaken must not settle: it would clear the pending choice that belongs
    // to the later one.
    if (isLatest()) settle()
  }

  watch(
    () => runtime.micActive,
    (isOpen) => {
      // If the microphone opens on 'a' while 'b' was chosen, the switch to 'b' starts now; an
      // equal choice needs only settling.
      if (isOpen && pending !== null && pending !== inUse()) return void switchTo(pending)
      switches.cancel()
      settle()
    },
    { flush: 'sync' },
  )
  watch(inUse, () => pending === null && settle())
  watch(joining, (isJoining) => !isJoining && !runtime.micActive && settle())

  return computed({
    get: () => (runtime.inputUnavailable ? UNAVAILABLE : microphoneId.value),
    set(deviceId) {
      microphoneId.value = deviceId
      if (joining.value || runtime.micActive) pending = deviceId
      if (runtime.micActive) void switchTo(deviceId)
    },
  })
}
