import { ref } from 'vue'
import { ATTEMPTS_WHILE_WAITING, retryLoading, retryNow } from '@/core/retryLoading'
import { watchLineWhileWaiting } from '../watchLine'

export const SIGN_OF_WAITING_AFTER_MS = 300

export type Loading = ReturnType<typeof createLoading<unknown>>

/** Loads a part of the client, again and again until it is there. A page has an address. */
export function createLoading<T>(load: () => Promise<T>, address?: string) {
  /** What a waiting person can do once several attempts have failed. */
  const remedy = ref<'retry' | 'reload' | null>(null)

  async function findRemedy(failure: unknown, attempt: number): Promise<void> {
    if (attempt < ATTEMPTS_WHILE_WAITING) return
    const [file = '/'] = /(?:https?:\/)?\/\S+/.exec(String(failure)) ?? []
    const answer = await fetch(file, { method: 'HEAD', cache: 'no-store' }).catch(() => null)
    // A server that works has a new release without the file, or the browser remembers that it once failed.
    remedy.value = answer && answer.status < 500 ? 'reload' : 'retry'
  }

  return {
    address,
    remedy,
    fetch: () =>
      retryLoading('a part of the client', load, Infinity, findRemedy).finally(watchLineWhileWaiting()),
    retry() {
      remedy.value = null
      retryNow()
    },
  }
}
