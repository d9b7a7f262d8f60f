/** Whether a line was away for long enough to miss speech. A shorter break costs a word at most. */
export const isSpeechMissed = (ms: number): boolean => ms > 2000
