/** Titles of the tasks whose usage records come without one. */
import type { TaskTitleStatus } from '@shared/service/records'
import { type Clock, createCacheScope, createExpiringTable } from './cacheParts'

const TITLE_LIFE_MS = 300_000
/** An automatic title may still come. */
const UNTITLED_LIFE_MS = 30_000
const FAILURE_LIFE_MS = 5000
const MAX_TITLES = 200

type TitleStatus = Pick<TaskTitleStatus, 'name' | 'useCustomName'>

/** Empty for a task without a title; undefined when that isn't known. */
export type GetTitle = (taskId: number) => Promise<string | undefined>

export const titleOf = ({ name, useCustomName }: TitleStatus): string => (useCustomName && name) || ''

export function createUsageTitleCache(
  fetchStatus: (taskId: number) => Promise<TitleStatus | null | undefined>,
  accountKey: () => string,
  now: Clock = Date.now,
) {
  const titles = createExpiringTable<string | undefined>(MAX_TITLES, now)
  const scope = createCacheScope(accountKey, [titles])

  const get: GetTitle = (taskId) => {
    const key = String(taskId)
    const isValid = scope.enter()
    const hit = titles.get(key)
    if (hit) return Promise.resolve().then(() => (isValid() ? hit.value : undefined))
    return scope.share(key, async () => {
      try {
        const status = isValid() && (await fetchStatus(taskId))
        if (!status || !isValid()) return undefined
        const title = titleOf(status)
        titles.set(key, title, title ? TITLE_LIFE_MS : UNTITLED_LIFE_MS)
        return title
      } catch {
        // The row keeps its time as its title; a scrolling list must not repeat the failure.
        if (isValid()) titles.set(key, undefined, FAILURE_LIFE_MS)
        return undefined
      }
    })
  }

  return { get, clear: scope.clear }
}
