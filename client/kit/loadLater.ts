import { type Component, defineAsyncComponent } from 'vue'

const LONGEST_WAIT_MS = 10_000

/**
 * A component that is fetched when it is first drawn. Without a network it is fetched again and again:
 * a dialog must not stay away for good because the connection was gone for a moment.
 */
export const loadLater = <T extends Component>(load: () => Promise<T | { default: T }>): T =>
  defineAsyncComponent<T>({
    loader: load as () => Promise<T>,
    onError: (_error, retry, _fail, attempts) =>
      void setTimeout(retry, Math.min(attempts * 1000, LONGEST_WAIT_MS)),
  })
