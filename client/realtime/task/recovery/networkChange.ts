/** After a change of network the running task asks at once whether its connection still lives. */
import { onScopeDispose, watch } from 'vue'
import type { SocketCloseEvent } from '@/core/events'
import { createNetworkRecoveryProbe } from './networkRecovery'
import { watchNetworkStatus } from './networkStatus'
import { reportWebsocketDiagnostic } from '../../line'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'

/**
 * handleClose takes every code but the normal one for a broken line, so a running task that gets
 * this close goes on to the automatic reconnection instead of just pausing.
 */
const DEAD_CONNECTION: SocketCloseEvent = {
  code: 4004,
  reason: 'network_recovery_probe_timeout',
  wasClean: false,
}

export function followNetwork({ session: { task }, connection, sound }: TaskParts): void {
  const { socket } = connection

  // Null also during a recovery, because the line is being replaced then and a probe would only
  // disturb that. Task 7 on connection abc gives "7:abc"; a new connection gives another key,
  // which voids an answer still due for the old one.
  function activeKey(): string | null {
    const taskId = task.currentTaskId.value
    if (task.taskStatus.value !== 'running' || taskId === null || task.recovery.value) return null
    return `${taskId}:${phone.isActive() ? 'ios-app-audio' : socket.clientConnectionId.value}`
  }

  const probe = createNetworkRecoveryProbe({
    getActiveKey: activeKey,
    probe: (signal) => (phone.isActive() ? phone.probe(signal) : socket.probeConnection(signal)),
    recover() {
      if (!phone.isActive()) connection.close('network_recovery')
      sound.loss.note()
      connection.treatAsClosed(DEAD_CONNECTION)
    },
    report: (properties) =>
      reportWebsocketDiagnostic('websocket_network_recovery', {
        ...properties,
        task_id: task.currentTaskId.value,
      }),
  })
  // Sync, because handle ignores a change while an earlier probe is pending: an old probe
  // cancelled late could swallow the first change on the new connection.
  watch(activeKey, probe.cancel, { flush: 'sync' })
  const stopWatching = watchNetworkStatus(probe.handle)
  onScopeDispose(() => {
    probe.cancel()
    stopWatching()
  })
}
