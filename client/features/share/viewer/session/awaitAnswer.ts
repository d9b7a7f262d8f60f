import { steadyTimers } from '@/core/timers'

const ANSWER_WITHIN_MS = 10_000

/**
 * The answer; or a failure after a while, and at once when it is no longer wanted: a dead line says neither yes
 * nor no. Whoever catches the failure asks first whether the answer was still wanted.
 */
export async function awaitAnswer<Answer>(
  wanted: AbortSignal,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  wanted.throwIfAborted()
  const question = new AbortController()
  const giveUp = (): void => question.abort()
  const callOff = steadyTimers.after(ANSWER_WITHIN_MS, giveUp)
  wanted.addEventListener('abort', giveUp)
  const isGivenUp = new Promise<never>((_resolve, reject) => {
    question.signal.addEventListener('abort', () => reject(new Error('No answer')))
  })
  try {
    const answer = await Promise.race([ask(question.signal), isGivenUp])
    wanted.throwIfAborted()
    return answer
  } finally {
    callOff()
    wanted.removeEventListener('abort', giveUp)
  }
}
