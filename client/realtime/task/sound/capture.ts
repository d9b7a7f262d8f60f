/**
 * Switches the capture of the task's sound. Opening a device takes time, and meanwhile the task may
 * have been paused or ended: the last wish counts, so no microphone stays on by itself.
 */
export interface CaptureSource {
  getRecordingState(): string
  startRecording(): Promise<void>
  resumeRecording(): Promise<void>
  pauseRecording(): void
  stopRecording(): void
}

export interface TaskCapture {
  /** Resolves when sound flows; rejects when it can't. */
  run(): Promise<void>
  pause(): void
  stop(): void
  /** Running or paused: its frames go where they went so far. */
  isOpen(): boolean
}

export function createTaskCapture(source: CaptureSource): TaskCapture {
  let wish = 'stop' as 'run' | 'pause' | 'stop'
  const wished = () => wish

  function pause(): void {
    wish = 'pause'
    if (source.getRecordingState() === 'RECORDING') source.pauseRecording()
  }

  function stop(): void {
    wish = 'stop'
    source.stopRecording()
  }

  async function run(): Promise<void> {
    wish = 'run'
    const state = source.getRecordingState()
    if (state === 'RECORDING') return
    try {
      await (state === 'PAUSED' ? source.resumeRecording() : source.startRecording())
    } finally {
      if (wished() === 'pause') pause()
      if (wished() === 'stop') stop()
    }
    if (wished() !== 'run') throw new Error('The capture was given up while it opened')
  }

  return { run, pause, stop, isOpen: () => ['RECORDING', 'PAUSED'].includes(source.getRecordingState()) }
}
