import { type Component, defineAsyncComponent } from 'vue'
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import { watchLineWhileWaiting } from './watchLine'

export const fetchComponent = <T>(load: () => Promise<T>): Promise<T> =>
  retryLoading('a component', () => withAllTexts(load))

/**
 * A component that is fetched when it is first drawn, together with all texts. Without a network it is
 * fetched again and again: a dialog must not stay away for good because the connection was gone for a moment.
 */
export const loadLater = <T extends Component>(load: () => Promise<T | { default: T }>): T =>
  defineAsyncComponent<T>(() => fetchComponent(load).finally(watchLineWhileWaiting()))

/** Like `loadLater`, but fetched from this call on: the content of a popup is there before the click. */
export function loadSoon<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const fetching = fetchComponent(load)
  return defineAsyncComponent<T>(() => fetching)
}
