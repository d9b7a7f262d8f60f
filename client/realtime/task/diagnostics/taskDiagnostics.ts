/** What monitoring learns of the task: its context, and how long each start and stop took. */
import { onScopeDispose, watch } from 'vue'
import { phoneAudioPort } from '@/audio'
import { getPostHogSessionId } from '@/core/analytics'
import {
  encodeDiagnosticParts,
  getArmsSessionId,
  realtimeObservation,
  trackArmsCustomEvent,
  type DiagnosticFields,
  type ObservationContext,
} from '@/core/diagnostics'
import { getWebBuildVersion, getWebVersion, isAndroidApp, isUiForeground } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { useVersionStore } from '@/core/versions'
import { createTaskLifecycleObserver } from './lifecycleObserver'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'

/**
 * Feeds monitoring from two sides: the shared realtimeObservation gets a context builder and a
 * sender here, and a lifecycle observer times the task's operations. Both send through
 * trackArmsCustomEvent, after encodeDiagnosticParts has turned the record into fields. The
 * observer's hooks also write each begin and finish into realtimeObservation, so the two streams
 * describe the same operations. A change of owner clears what both have gathered. It has to be
 * called inside a Vue scope, because the watcher and the pagehide listener end with that scope.
 */
export function createTaskDiagnostics({ session, choice, connection, sound }: TaskParts) {
  const { task, account, audio } = session
  const { selection } = choice
  const versions = useVersionStore()
  let startAttempt: string | undefined

  // Without system sound the answer is 'microphone', even when the microphone is off too;
  // capture_expected in the observation context tells those cases apart. Both on gives 'mixed',
  // system sound alone gives 'system'.
  function audioSource(): string {
    const { microphoneEnabled, systemEnabled } = audio.getAudioState
    if (!systemEnabled) return 'microphone'
    return microphoneEnabled ? 'mixed' : 'system'
  }

  const isMultilingual = (): boolean =>
    selection.speechShareModeEnabled.value || selection.isLocalMultiTargetMode.value

  // Joins region, user and workspace into one string, so the watcher below fires when any of the
  // three changes. Nobody signed in and no workspace, in a region 'eu', gives
  // 'eu/anonymous/personal'.
  const owner = (): string =>
    [getCurrentRegion(), account.userId() ?? 'anonymous', account.workspace.accountId() ?? 'personal'].join(
      '/',
    )

  // Handed over as a function, not as a value, so each call reads the state of that moment. While
  // the phone port is active the socket's connection id is left out and the pipeline owner is
  // 'extension'.
  function observationContext(): ObservationContext {
    const { microphoneEnabled, systemEnabled } = audio.getAudioState
    return {
      owner: owner(),
      region: getCurrentRegion(),
      platform: versions.platform,
      product_version: getWebVersion(),
      web_build: getWebBuildVersion(),
      native_build: String(versions.appVersionCode ?? ''),
      task_id: task.currentTaskId.value,
      client_connection_id: phone.isActive() ? undefined : connection.socket.clientConnectionId.value,
      arms_session_id: getArmsSessionId(),
      posthog_session_id: getPostHogSessionId(),
      task_status: task.taskStatus.value,
      audio_source: audioSource(),
      pipeline_owner: phone.isActive() ? 'extension' : sound.pipelineName(),
      capture_expected: task.taskStatus.value === 'running' && (microphoneEnabled || systemEnabled),
      page_hidden: document.hidden,
      is_online: navigator.onLine,
    }
  }

  realtimeObservation.configure(observationContext, (record) => {
    trackArmsCustomEvent('realtime_asr_diagnostic', encodeDiagnosticParts(record), {
      type: 'audio_diagnostic',
      group: 'audio',
    })
  })

  // The order of keys matters: region and platform stand before the spread, so the observation's
  // own values replace them, while the keys after the spread replace whatever the observation
  // holds under the same name.
  const lifecycleContext = (): DiagnosticFields => ({
    region: getCurrentRegion(),
    platform: versions.platform,
    ...realtimeObservation.context(),
    page_hidden: document.hidden,
    is_online: navigator.onLine,
    app_version: versions.appVersionName,
    app_version_code: versions.appVersionCode,
    web_version: getWebVersion(),
    web_build_version: getWebBuildVersion(),
    requested_model: isMultilingual() ? selection.speechShareModelCode.value : selection.selectedModel.value,
    resolved_model: selection.activeModelCode.value,
    audio_source: audioSource(),
    audio_pipeline: sound.pipelineName(),
    mode: selection.speechShareModeEnabled.value ? 'speech_share' : selection.localTranslationMode.value,
    account_type: account.isInOrganisation() ? 'enterprise' : 'personal',
  })

  /** Why a start takes so long: only Android's own audio can hold it up for that long. */
  const describeStartWait = (): string =>
    JSON.stringify({
      schema: 1,
      device_state: audio.getDeviceState,
      recording_state: audio.getRecordingState,
      ui_foreground: isUiForeground.value,
      ...phoneAudioPort.getMobileAudioSession()?.getPendingOperationDiagnostic(),
    })

  const lifecycle = createTaskLifecycleObserver({
    getStatus: () => task.taskStatus.value,
    getContext: lifecycleContext,
    // Off Android the answer is null, and the phone's audio session is not asked at all.
    getStartWaitDiagnostic: () => (isAndroidApp() ? describeStartWait() : null),
    onBegin(operation) {
      // Only a start opens an attempt. Its handle is kept in startAttempt until onFinish closes
      // it; other operations leave plain notes and need no handle.
      if (operation === 'start') startAttempt = realtimeObservation.begin(operation)
      else realtimeObservation.note(operation, 'begin', 'user')
    },
    onFinish(operation, outcome) {
      if (operation === 'start') realtimeObservation.finish(startAttempt, outcome)
      else realtimeObservation.note(operation, outcome, 'system')
    },
    // The named fields are sent as they are beside the encoded record. The encoded parts are
    // spread last, so they win if a name occurs in both.
    report(record) {
      const { operation, outcome, duration_ms, terminal_stage, task_id, platform } = record
      trackArmsCustomEvent(
        'task_lifecycle_timing',
        {
          operation,
          outcome,
          duration_ms,
          terminal_stage,
          task_id,
          platform,
          ...encodeDiagnosticParts({ ...record, event: 'lifecycle_result' }),
        },
        { type: 'task_lifecycle', group: 'task_lifecycle' },
      )
    },
  })

  // What was observed for one person or workspace never appears under another.
  watch(
    owner,
    () => {
      // Runs synchronously with the change of owner, so nothing recorded afterwards can mix with
      // the former owner's observations, audio operations or unfinished timings.
      realtimeObservation.reset()
      phoneAudioPort.resetAudioOperationRecorders()
      lifecycle.discard()
    },
    { flush: 'sync' },
  )
  // A page that is closed or left may never dispose its scope, so operations still open are given
  // up here. Removal below needs this same function reference.
  window.addEventListener('pagehide', lifecycle.abandon)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', lifecycle.abandon)
    lifecycle.dispose()
  })

  return lifecycle
}
