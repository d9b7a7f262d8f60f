/** Switches the cloned voice on and off in the running task, and takes the service's answer. */
import { WsAction } from '@shared/service/socketActions'
import { fieldsOf } from '@shared/util/record'
import type { PanelIndex, VoiceCloneProvider } from '@/core/deviceSettings'
import { normalizeVoiceCloneConfig } from '@/realtime/speech'
import type { VoiceCloneActionResult, VoiceCloneContext } from '@/realtime/task'
import type { CloneScope, CloneSwitches, ModeScope } from './cloneSwitches'
import type { CloneWait, PendingEnable } from './cloneWait'
import { planVoiceCloneModeToggle, planVoiceClonePanelToggle, type TogglePlan } from './togglePlan'

/**
 * How long the notice of a failed enable stays, in ms; the warning for an enable that couldn't be
 * sent sets no time of its own.
 */
const ENABLE_FAILED_NOTICE_MS = 1500

/**
 * An enable runs in two halves. sendEnable records it in wait, and later handleVoiceCloneResult or
 * handlePendingVoiceCloneEnableFailure settles it. The two flags below carry over from the first
 * half to the second.
 */
export function createCloneEnabling(context: VoiceCloneContext, switches: CloneSwitches, wait: CloneWait) {
  const { wsStore, translate, serverTtsOwnerActive } = context
  // True while the last enable came from startVoiceCloneForCurrentMode and not from a switch; a
  // good answer then shows no toast.
  let isAutomatic = false
  // Replaced at each enable by a check captured at that moment, so an answer that comes too late
  // for its notice stays silent. Before the first enable every notice passes.
  let isNoticeValid = (): boolean => true

  const isRunning = (): boolean => context.taskStatus.value === 'running'
  const canSync = (): boolean => wsStore.isConnected.value && isRunning()
  const showEnabled = (): void => context.showSuccess(translate('voiceClone.enabledToast'))

  // Nothing is changed until the socket has taken the message, so false means that the flags and
  // an earlier wait are as they were. isAutomatic falls back to false here, which is why an
  // automatic start sets it only afterwards.
  function sendEnable(enable: PendingEnable): boolean {
    const { provider } = switches.clone()
    if (!wsStore.isConnected.value || !wsStore.send(WsAction.ENABLE_VOICE_CLONE, { provider })) return false
    isAutomatic = false
    isNoticeValid = context.captureNoticeValidity()
    wait.beginEnable(enable)
    return true
  }

  /** False when the socket refused. */
  function carryOut(plan: TogglePlan, enable: PendingEnable): boolean {
    if (plan.syncAction === 'enable') return sendEnable(enable)
    if (plan.syncAction === 'disable') return wsStore.send(WsAction.DISABLE_VOICE_CLONE)
    if (plan.shouldShowEnabledToast) showEnabled()
    return true
  }

  // Eligibility is read on both sides of the write, because the plan depends on the change. With a
  // clone held and a task running, the first eligible panel turns isReady from false to true and
  // sends an enable; a second panel finds it true already and sends nothing. If the socket
  // refuses, the switch goes back to wasOn, and end() also clears a wait from before.
  function setVoiceCloneEnabled(panel: PanelIndex, enabled: boolean): VoiceCloneActionResult {
    const wasOn = switches.read().panels[panel]
    const before = switches.eligibility('panel')
    switches.setPanel(panel, enabled)
    const after = switches.eligibility('panel')
    const { hasClone } = switches.clone()
    const plan = planVoiceClonePanelToggle({ enabled, hasClone, before, after, shouldSyncNow: canSync() })
    if (carryOut(plan, { scope: 'panel', panel })) return plan.result
    switches.setPanel(panel, wasOn)
    wait.end()
    return 'action_failed'
  }

  // Works like the panel toggle, but eligibility is that of the current scope, and a switch of a
  // mode that isn't current is saved without telling the service. Its plan then has the result
  // 'deferred'.
  function setModeEnabled(scope: ModeScope, enabled: boolean): VoiceCloneActionResult {
    const wasOn = switches.read()[scope]
    const before = switches.eligibility()
    switches.setMode(scope, enabled)
    const after = switches.eligibility()
    const { hasClone } = switches.clone()
    const shouldSyncNow = canSync() && scope === switches.currentScope()
    const plan = planVoiceCloneModeToggle({ enabled, hasClone, before, after, shouldSyncNow })
    if (!carryOut(plan, { scope, panel: null })) {
      switches.setMode(scope, wasOn)
      wait.end()
      return 'action_failed'
    }
    // After an enable the voices go out when the service has answered.
    if (shouldSyncNow && serverTtsOwnerActive.value && plan.syncAction !== 'enable') {
      // Reached after a disable or when nothing had to be sent, since no answer will come that
      // could set off this sync.
      context.syncAllTtsConfigToServer(false)
    }
    return plan.result
  }

  function warnNotSent(log: string): void {
    console.warn(log)
    context.showWarning(translate('voiceClone.enableFailedToast'))
  }

  // Turning a panel's speech on can make the clone ready without its own switch being touched.
  // While serverTtsOwnerActive holds, a sync of the whole configuration takes the place of an
  // enable.
  function handlePanelTtsEnabledChange(panel: PanelIndex, wasOn: boolean, isOn: boolean): void {
    if (wasOn === isOn || !isRunning()) return
    if (serverTtsOwnerActive.value) return context.syncAllTtsConfigToServer(false)
    // Both states are assumed and not read from the saved switch. Ready without this panel means
    // that the other one already uses the clone; not ready with it means that an enable would be
    // no use. Only the step from false to true sends one.
    const isReadyWith = (enabled: boolean) => switches.eligibility('panel', { panel, enabled }).isReady
    if (!isOn || isReadyWith(false) || !isReadyWith(true)) return
    if (!sendEnable({ scope: 'panel', panel })) warnNotSent('[TransRecord] Voice clone enable was not sent')
  }

  // Sends an enable for the mode in use without touching a switch. 'deferred' means that nothing
  // was sent, because local playback is suppressed or the clone isn't ready.
  function startVoiceCloneForCurrentMode(failureLog: string): VoiceCloneActionResult {
    if (context.isLocalPlaybackSuppressed() || !switches.eligibility().isReady) return 'deferred'
    const scope = switches.currentScope()
    if (!sendEnable({ scope, panel: scope === 'panel' ? (switches.firstEligiblePanel() ?? null) : null })) {
      warnNotSent(failureLog)
      return 'action_failed'
    }
    // Must follow sendEnable, which sets the flag to false.
    isAutomatic = true
    return 'action_success'
  }

  // For 'panel' this turns off both panels, not only the one that asked. The switches and the wait
  // are put right even when the notice is no longer valid.
  function fail(scope: CloneScope): void {
    switches.turnOff(scope)
    wait.end()
    if (!isNoticeValid()) return
    context.showPlainMessage(translate('voiceClone.enableFailedToast'), ENABLE_FAILED_NOTICE_MS)
  }

  function handlePendingVoiceCloneEnableFailure(): boolean {
    // Kept in a local, because fail() empties wait.pending and the return value must still tell
    // that an enable was waiting.
    const pending = wait.pending.value
    if (pending) fail(pending.scope)
    return pending !== null
  }

  // The data is unknown, so only a literal true counts for success and hasClone. The clone is
  // stored before anything else, as the sync and the eligibility check below read it.
  function handleVoiceCloneResult(data: unknown): void {
    const answer = fieldsOf(data)
    const { provider, hasClone } = normalizeVoiceCloneConfig({
      provider: answer.provider as VoiceCloneProvider,
      hasClone: answer.hasClone === true,
    })
    // Success without a clone counts as a failure too. With no enable pending, the panel switches
    // are the ones turned off.
    if (answer.success !== true || !hasClone) return fail(wait.pending.value?.scope ?? 'panel')
    switches.setClone({ provider, hasClone })
    wait.end()
    if (context.isLocalMultiTargetMode.value) context.applyLocalMultiTargetTtsOptions()
    if (context.speechShareModeEnabled.value && serverTtsOwnerActive.value) {
      context.syncAllTtsConfigToServer(false)
    }
    // Eligibility is asked again, since the user may have turned the switch off while the answer
    // was on its way.
    if (!isAutomatic && isNoticeValid() && switches.eligibility().isReady) showEnabled()
  }

  return {
    setVoiceCloneEnabled,
    setSpeechShareVoiceCloneEnabled: (enabled: boolean) => setModeEnabled('speech_share', enabled),
    setLocalMultiTargetVoiceCloneEnabled: (enabled: boolean) => setModeEnabled('local_multi_target', enabled),
    handlePanelTtsEnabledChange,
    startVoiceCloneForCurrentMode,
    handlePendingVoiceCloneEnableFailure,
    handleVoiceCloneResult,
  }
}
