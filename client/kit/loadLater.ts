import { type Component, defineAsyncComponent } from 'vue'
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'

/**
 * A component that is fetched when it is first drawn, together with all texts. Without a network it is
 * fetched again and again: a dialog must not stay away for good because the connection was gone for a moment.
 */
export const loadLater = <T extends Component>(load: () => Promise<T | { default: T }>): T =>
  defineAsyncComponent<T>(() => retryLoading('a component', () => withAllTexts(load)))
