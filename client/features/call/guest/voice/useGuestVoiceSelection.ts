/** The stock voice in which the host hears the guest. During the call only the service's word changes it. */
import { computed, type ComputedRef, onScopeDispose, type Ref, watch } from 'vue'
import type { CallLinkPublicInfo } from '@shared/service/call'
import type { Region } from '@/core/region'
import { isLive } from '../../runtime/state'
import {
  type CallVoiceSettings,
  describeVoiceSide,
  presetVoiceConfig,
  resolveCallLinkVoice,
} from '../../voices/voices'
import type { VoiceRuntime } from './types'

const ANSWER_LIMIT_MS = 8000

/** Whichever kind of clone the guest is offered. */
export interface GuestClone {
  supported: boolean
  active: boolean
  collecting: boolean
  busy: boolean
  toggle(): void
  /** Only while there is one to delete. */
  askToReset?: () => void
}

export interface VoiceSelectionOptions {
  invitation: Readonly<Ref<Pick<CallLinkPublicInfo, 'hostLang' | 'guestLang'> | null>>
  voiceKey: Ref<string>
  runtime: VoiceRuntime
  clone: Readonly<Ref<GuestClone>>
  region: Region
  onError(): void
}

export function useGuestVoiceSelection(options: VoiceSelectionOptions): ComputedRef<CallVoiceSettings> {
  const { invitation, voiceKey, runtime, clone, region, onError } = options
  let requestId = 0
  // The one request that is out. A later choice overwrites queued, so only the last one is sent
  // after the answer.
  let pending: { key: string; queued?: string; timer: ReturnType<typeof setTimeout> } | null = null

  const isOverruled = (): boolean => clone.value.active || clone.value.busy

  function dropPending(): void {
    clearTimeout(pending?.timer)
    pending = null
  }

  function giveUp(): void {
    dropPending()
    onError()
  }

  // False means that nothing was sent and voiceKey is unchanged. On success the time limit starts,
  // and the answer is awaited under the number in requestId.
  function sendVoice(key: string): boolean {
    if (!invitation.value || !isLive(runtime)) return false
    const { hostLang, guestLang } = invitation.value
    const voice = resolveCallLinkVoice(hostLang, key, region)?.voice
    // The lookup may come back with a different voice or none for the host's language; a
    // substitute is not sent in place of what was chosen.
    if (voice?.key !== key) return false
    requestId += 1
    const config = presetVoiceConfig(guestLang, hostLang, voice, 'manual')
    if (!runtime.send('tts_config', { requestId, ...config })) return false
    dropPending()
    pending = { key, timer: setTimeout(giveUp, ANSWER_LIMIT_MS) }
    return true
  }

  // A choice is ignored while a clone is active or busy. Picking the current voice sends nothing,
  // unless a request is out: then it is queued, since that request may change the voice.
  function select(side: 'me' | 'peer', key: string): void {
    if (side !== 'me' || isOverruled()) return
    if (pending) pending.queued = key
    else if (key !== voiceKey.value && !sendVoice(key)) onError()
  }

  watch(
    () => runtime.guestVoiceResult,
    (result) => {
      // With request 2 out, an answer to request 1 is passed over, and so is one that comes after
      // the time limit, when pending is null.
      if (!pending || result?.requestId !== requestId) return
      const { key, queued } = pending
      // Cleared before select runs below, which would otherwise queue the choice again behind a
      // request that is already answered.
      dropPending()
      if (result.applied) voiceKey.value = key
      else onError()
      if (queued) select('me', queued)
    },
    { flush: 'sync' },
  )
  watch(
    () => isLive(runtime),
    (live) => {
      // Each new connection is told the chosen voice again. A clone still being asked for is busy
      // but not active, so the stock voice is sent then too.
      if (!live) dropPending()
      else if (voiceKey.value && !clone.value.active) sendVoice(voiceKey.value)
    },
    { flush: 'sync' },
  )
  onScopeDispose(dropPending)

  return computed(() => ({
    me: {
      ...describeVoiceSide(invitation.value?.hostLang ?? '', voiceKey.value, region),
      cloneAvailable: clone.value.supported,
      cloneActive: clone.value.active,
      cloneCollecting: clone.value.collecting,
    },
    // The host chooses what the guest hears.
    peer: { voices: [], current: '' },
    select,
    toggleClone: clone.value.toggle,
    resetClone: clone.value.askToReset,
  }))
}
