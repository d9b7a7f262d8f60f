/** What all parts of the guest's controller share. */
import { computed, ref, watch } from 'vue'
import type { CallLinkPublicInfo } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { createPhases } from '@/core/phases'
import { getCurrentRegion, type Region } from '@/core/region'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { createCallLinkRuntime } from '../runtime/runtime'
import { GUEST_PHASES, pageStateOf } from './phases'
import { callLinkGuestSecretKey, createGuestSeat } from './seat'

export interface GuestLink {
  callCode: string
  region: Region
}

export function createGuestState({ callCode, region }: GuestLink) {
  const runtime = createCallLinkRuntime({
    pauseUplinkWhilePeerAway: true,
    onDeviceError: (key) => toast.warning(t(key)),
  })
  const phases = createPhases('loading', GUEST_PHASES)
  const isJoining = (): boolean => phases.isAt('joining', 'settling')
  const pageState = computed(() => pageStateOf(phases.phase.value))
  /** A join changes it in place; only a fresh look at the call replaces it. */
  const invitation = ref<CallLinkPublicInfo | null>(null)
  const seat = createGuestSeat(
    callLinkGuestSecretKey(callCode, region, getCurrentRegion()),
    () => invitation.value,
  )

  function currentSeat() {
    const own = seat.readGuestSeat()
    return own?.epoch === invitation.value?.guestEpoch ? own : null
  }

  /** So that the clock goes on after a reload. */
  function restoreCallStart(): void {
    const isRunning = invitation.value?.status === 'active' && invitation.value.seatTaken
    if (isRunning) runtime.callStartedAt ??= currentSeat()?.startedAt ?? null
  }

  watch(
    () => runtime.callStartedAt,
    (startedAt) => {
      const own = currentSeat()
      if (startedAt && own && own.startedAt !== startedAt) seat.writeGuestSeat({ ...own, startedAt })
    },
    { flush: 'sync' },
  )

  return {
    callCode,
    region,
    isCrossRegion: region !== getCurrentRegion(),
    runtime,
    ...phases,
    pageState,
    invitation,
    seat,
    errorKey: ref<MessageKey | ''>(''),
    /** Of the host's language. Empty for the default, like the microphone. */
    voiceKey: ref(''),
    microphoneId: ref(''),
    joining: computed(isJoining),
    showConsent: ref(false),
    /** Cancelled when the guest leaves a call or is somebody else: what began before has no effect any more. */
    steps: createLatest(),
    /** Also on the form, for a guest who holds the seat of a running call. */
    isInCall: computed(
      () =>
        pageState.value === 'call' || (pageState.value === 'entry' && invitation.value?.status === 'active'),
    ),
    resolve: () => callLinkApi.resolvePublic(callCode, region),
    restoreCallStart,
  }
}

export type GuestState = ReturnType<typeof createGuestState>
