/*
 * Searches the records page by page and keeps the hits in the library's search view. A typed
 * keyword clears the old hits, waits for a pause and then loads the first page; later calls
 * without reset add the next pages. Clearing also cancels the timer and the running request, so an
 * answer to an earlier keyword is dropped.
 */
import { computed, onScopeDispose } from 'vue'
import type { TransTask } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { transTaskApi } from '../api/transTaskApi'
import { emptyPagedView, type Library } from './library'
import { MAIN_PAGE_SIZE, withPage } from './snapshots'

/**
 * Typing "a" and then "ab" within this time sends one request, for "ab", since the keyword is read
 * when the timer fires.
 */
export const SEARCH_DEBOUNCE_MS = 300

export function createSearch(library: Library) {
  const { search, searchKeyword, selectedTaskId } = library
  const searchTasks = computed(() => library.tasksOf(search.ids))
  const searches = createLatest()
  let timer: ReturnType<typeof setTimeout> | undefined

  // The timer and the request go first, so that neither can fill the view again after it was
  // emptied.
  function clear(keyword = ''): void {
    clearTimeout(timer)
    searches.cancel()
    Object.assign(search, emptyPagedView(), { keyword })
  }

  // A new search moves the selection to its first hit unless the selected record is among the
  // hits. A further page leaves a selection alone, and no hits change nothing.
  function selectFirstResult(isNewSearch: boolean): void {
    const [first] = search.ids
    const selected = selectedTaskId.value
    if (first === undefined) return
    if (selected === null || (isNewSearch && !search.ids.includes(selected))) selectedTaskId.value = first
  }

  async function loadSearchTasks(options: { reset?: boolean; keyword?: string } = {}): Promise<TransTask[]> {
    const keyword = (options.keyword ?? searchKeyword.value).trim()
    // Has to come before the loading check below: setSearchKeyword leaves the loading flag on
    // while it waits, and that would stop the very search it has planned.
    if (options.reset || !keyword) clear(keyword)
    if (!keyword || search.loading || !search.hasMore) return searchTasks.value
    const isCurrent = searches.begin()
    search.loading = true
    try {
      const page = await transTaskApi.search(search.nextPage, MAIN_PAGE_SIZE, keyword)
      // The keyword changed during the request; the caller gets the hits of the present view
      // instead.
      if (!isCurrent()) return searchTasks.value
      library.upsertTasks(page.records)
      Object.assign(search, withPage(search, page), { keyword })
      selectFirstResult(options.reset === true)
      return page.records
    } catch (error) {
      // The failure of an overtaken search concerns nobody any more and is not logged.
      if (isCurrent()) console.error('[TransTask] the search failed:', error)
      return searchTasks.value
    } finally {
      if (isCurrent()) search.loading = false
    }
  }

  function setSearchKeyword(text: string): void {
    searchKeyword.value = text
    clear()
    // A blank keyword ends the search without a request, and the selection goes back to the
    // library's own rule.
    if (!text.trim()) return library.repairSelection()
    // Already while it waits for the next key: an empty list would say that nothing was found.
    search.loading = true
    timer = setTimeout(() => void loadSearchTasks({ reset: true }), SEARCH_DEBOUNCE_MS)
  }

  function reset(): void {
    searchKeyword.value = ''
    clear()
  }
  // Stops a waiting timer from starting a search after the scope is gone.
  onScopeDispose(reset)

  const isSearching = computed(() => searchKeyword.value.trim() !== '')
  return { exposed: { searchKeyword, isSearching, searchTasks, loadSearchTasks, setSearchKeyword }, reset }
}
