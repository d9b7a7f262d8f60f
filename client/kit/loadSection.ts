import { type Component, defineAsyncComponent, h } from 'vue'
import { fetchAhead } from './fetchAhead'
import { countFailures, fetchComponent } from './loadLater'
import WaitingPlace from './widgets/WaitingPlace.vue'

const SIGN_OF_WAITING_AFTER_MS = 300

function defineSection<T extends Component>(load: () => Promise<T | { default: T }>) {
  const { hasFailed, load: loadOnce, retry } = countFailures(load)
  let fetching: Promise<T | { default: T }> | undefined
  const fetch = () => (fetching ??= fetchComponent(loadOnce))
  const section = defineAsyncComponent<T>({
    loader: fetch,
    delay: SIGN_OF_WAITING_AFTER_MS,
    loadingComponent: () => h(WaitingPlace, { failed: hasFailed(), onRetry: retry }),
  })
  return { section, fetch }
}

/** A section of a page, with a sign in its place while it is on its way. */
export const loadInPlace = <T extends Component>(load: () => Promise<T | { default: T }>): T =>
  defineSection(load).section

/** The same, but fetched ahead, since the line may be gone by the time that somebody opens it. */
export function loadSection<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const { section, fetch } = defineSection(load)
  fetchAhead(fetch)
  return section
}
