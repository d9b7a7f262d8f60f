/**
 * What becomes of speech, as one value for capture, queue, worker and notices.
 *
 * `shut`: nobody is to be heard: no task, a pause, an end.
 * `expecting`: a start or the person's own resume is on its way; what is said before the service runs isn't sent.
 * `holding`: the line of a running task is lost or being replaced; what is said waits for the next one.
 * `open`: the service says that the task runs.
 */
export type SpeechGate = 'shut' | 'expecting' | 'holding' | 'open'

export type FrameFate = 'drop' | 'keep' | 'send'

export const FRAME_FATES: Readonly<Record<SpeechGate, FrameFate>> = {
  shut: 'drop',
  expecting: 'drop',
  holding: 'keep',
  open: 'send',
}
