/** What all parts of the host's store share. */
import { computed, ref, shallowRef } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { createPhases } from '@/core/phases'
import { toast } from '@/kit/toast'
import { type MessageKey, nameInText, t } from '@/locales'
import { useTaskChineseScriptOverride } from '@/realtime/selection'
import { createCallLinkRuntime } from '../runtime/runtime'
import { HOST_PHASES, stageOf } from './phases'
import { useCallPreferences } from './preferences'

export const MAX_FAILED_STARTS = 5

export function createHostState() {
  const account = useAccountContextStore()
  const runtime = createCallLinkRuntime({ onDeviceError: (key) => toast.warning(t(key)) })
  const phases = createPhases('setup', HOST_PHASES)
  const session = shallowRef<CallLinkSession | null>(null)
  const workspace = computed(() => (account.isEnterpriseContext ? account.currentEnterpriseAccountId : null))

  return {
    runtime,
    preferences: useCallPreferences(),
    ...phases,
    stage: computed(() => stageOf(phases.phase.value)),
    session,
    guestName: computed(() => nameInText(session.value?.guestName ?? '') || t('callLink.speakerPeer')),
    inviteVisible: ref(false),
    errorKey: ref<MessageKey | ''>(''),
    /**
     * The host's call that keeps another from beginning. Its creation was never answered, a reload has left it
     * behind, or it runs in another tab or on another device.
     */
    callInTheWay: shallowRef<CallLinkSession | null>(null),
    /** A host who waits for a guest hears nothing from the service. */
    isOutOfReach: ref(false),
    activeModelCode: ref(''),
    workspace,
    chineseScript: useTaskChineseScriptOverride(
      computed(() => runtime.taskId),
      workspace,
    ),
    /** Cancelled whenever the call stops. */
    actions: createLatest(),
    /** Of the current call. */
    starts: { failed: 0, wasSent: false },
    isBusy: computed(() => !phases.isAt('setup', 'ended')),
    isInCall: computed(() => ['starting', 'live'].includes(stageOf(phases.phase.value))),
  }
}

export type HostState = ReturnType<typeof createHostState>
