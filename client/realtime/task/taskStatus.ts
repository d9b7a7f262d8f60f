/** The phases of a live task. Only the task store changes them. */
export type TaskStatus = 'idle' | 'starting' | 'running' | 'pausing' | 'paused' | 'resuming' | 'stopping'
