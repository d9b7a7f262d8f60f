/** What all parts of the host's store share. Timers follow the stage, so leaving a stage stops them. */
import { computed, ref, shallowRef, watch } from 'vue'
import type { CallLinkSession } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { useTaskChineseScriptOverride } from '@/realtime/launch'
import { createCallLinkRuntime } from '../runtime/runtime'
import { useCallPreferences } from './preferences'

export type CallLinkStage = 'setup' | 'waiting' | 'incoming' | 'starting' | 'live' | 'ended'

export const MAX_FAILED_STARTS = 5

export function createHostState() {
  const account = useAccountContextStore()
  const runtime = createCallLinkRuntime({ onDeviceError: (key) => toast.warning(t(key)) })
  const stage = ref<CallLinkStage>('setup')
  /** An action is talking to the service. */
  const busyAction = ref(false)
  const workspace = computed(() => (account.isEnterpriseContext ? account.currentEnterpriseAccountId : null))
  const isAt = (...stages: CallLinkStage[]): boolean => stages.includes(stage.value)

  return {
    runtime,
    preferences: useCallPreferences(),
    stage,
    session: shallowRef<CallLinkSession | null>(null),
    inviteVisible: ref(false),
    busyAction,
    errorKey: ref<MessageKey | ''>(''),
    activeModelCode: ref(''),
    workspace,
    chineseScript: useTaskChineseScriptOverride(
      computed(() => runtime.taskId),
      workspace,
    ),
    /** Cancelled whenever the call stops. */
    actions: createLatest(),
    starts: { failed: 0, wasSent: false },
    isAt,
    isBusy: computed(() => busyAction.value || !isAt('setup', 'ended')),
    isInCall: computed(() => isAt('starting', 'live')),

    /** Runs `begin` whenever the call comes to these stages, and what that returned when it leaves them. */
    during(stages: CallLinkStage[], begin: () => () => void): void {
      watch(
        () => isAt(...stages),
        (isNow, _before, onCleanup) => isNow && onCleanup(begin()),
        { flush: 'sync' },
      )
    },
  }
}

export type HostState = ReturnType<typeof createHostState>
