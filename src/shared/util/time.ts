export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/** The answer, or a failure when it takes longer than the limit. A later answer is not waited for. */
export async function withinTime<T>(
  limitMs: number,
  answer: Promise<T>,
  createError: () => unknown = () => new Error('timeout'),
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(createError()), limitMs)
  })
  try {
    return await Promise.race([answer, limit])
  } finally {
    clearTimeout(timer)
  }
}

/** The answer, or the fallback when it takes longer than the limit. A failure in time is passed on. */
export async function answerOr<T, F>(limitMs: number, answer: Promise<T>, fallback: F): Promise<T | F> {
  const late = Symbol('late')
  try {
    return await withinTime(limitMs, answer, () => late)
  } catch (error) {
    if (error === late) return fallback
    throw error
  }
}
