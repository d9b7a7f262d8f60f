/** One side of a call: socket, transcript, microphone and playback. Its owner decides when to connect. */
import { getCurrentScope, onScopeDispose } from 'vue'
import { createCallPlaybackDiagnostics } from './diagnostics'
import { createMessages } from './messages'
import { createMicrophone } from './microphone/microphone'
import { createPlayback } from './playback/playback'
import { createCallSocket } from './socket'
import { createCallState, NO_PROGRESS, type ReportDeviceError } from './state'

export interface CallRuntimeOptions {
  onDeviceError: ReportDeviceError
  /** Nothing is sent while the other side is away. */
  pauseUplinkWhilePeerAway?: boolean
}

export function createCallLinkRuntime({
  onDeviceError,
  pauseUplinkWhilePeerAway = false,
}: CallRuntimeOptions) {
  // The parts share this one record and reach each other only through what is passed to them here.
  const state = createCallState()
  const diagnostics = createCallPlaybackDiagnostics()
  const playback = createPlayback({
    state,
    diagnostics,
    // A function, because `socket` is declared further down: reading it here directly would throw.
    // `messages` is used in the same way below.
    arrivalAgeMs: (): number => socket.arrivalAgeMs(),
    onDeviceError,
  })
  const socket = createCallSocket({
    state,
    // On the first connection nothing has been heard yet, so `gapMs` is the whole of `Date.now()`.
    onOpened(url, gapMs) {
      playback.beginConnection(gapMs)
      messages.noteReturn(gapMs)
      diagnostics.open(url, playback.snapshot)
    },
    onText: (text): void => messages.take(text),
    // Also runs at the start of each connect that goes ahead, which first drops the line before,
    // so it must bear having nothing to end.
    onSilenced() {
      playback.endConnection()
      diagnostics.close()
    },
  })
  const messages = createMessages({ state, socket, playback, diagnostics, pauseUplinkWhilePeerAway })
  const microphone = createMicrophone({ state, playback, sendFrame: socket.sendFrame, onDeviceError })

  function reset({ preserveMute = false } = {}): void {
    playback.sounds.reset()
    socket.setUplink(false)
    messages.forgetConversation()
    if (!preserveMute) microphone.setMicMuted(false)
    // Clears `terminalState`, without which `connect` would go on refusing. The socket stays open.
    Object.assign(state, NO_PROGRESS)
  }

  /** Closes all that is open. The runtime can be used for another call afterwards. */
  function dispose(): void {
    playback.sounds.dispose()
    socket.setUplink(false)
    socket.disconnect()
    playback.stop()
    microphone.releaseMicrophone()
  }

  // Without a Vue scope the owner has to call `dispose`.
  if (getCurrentScope()) onScopeDispose(dispose)

  // The methods are put on the reactive record itself. Spreading it into a new object would copy
  // the values and cut them off from later changes.
  return Object.assign(state, microphone, playback.controls, {
    connect: socket.connect,
    send: socket.send,
    disconnect: socket.disconnect,
    seal: socket.seal,
    retireSocket: socket.retireSocket,
    setOnSocketClosed: socket.setOnSocketClosed,
    setOnMigration: messages.setOnMigration,
    reset,
    dispose,
  })
}

export type CallLinkRuntime = ReturnType<typeof createCallLinkRuntime>
