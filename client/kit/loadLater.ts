import { type Component, defineAsyncComponent, defineComponent, ref, watch } from 'vue'
import { ATTEMPTS_WHILE_WAITING, retryLoading, retryNow } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import { failOpening, useOpening } from './opening/opening'
import { watchLineWhileWaiting } from './watchLine'

type Load<T> = () => Promise<T | { default: T }>

export const fetchComponent = <T>(load: () => Promise<T>): Promise<T> =>
  retryLoading('a component', () => withAllTexts(load))

/**
 * A component that is fetched when it is first drawn, together with all texts. Without a network it is
 * fetched again and again: it must not stay away for good because the connection was gone for a moment.
 */
export const loadLater = <T extends Component>(load: Load<T>): T =>
  defineAsyncComponent<T>(() => fetchComponent(load).finally(watchLineWhileWaiting()))

/** Like `loadLater`, but fetched from this call on: the content of a popup is there before the click. */
export function loadSoon<T extends Component>(load: Load<T>): T {
  const fetching = fetchComponent(load)
  return defineAsyncComponent<T>(() => fetching)
}

/** Counts how often in a row something could not be had, since somebody last asked for it. */
export function countFailures<T>(load: () => Promise<T>) {
  const failures = ref(0)
  return {
    hasFailed: (): boolean => failures.value >= ATTEMPTS_WHILE_WAITING,
    load: (): Promise<T> =>
      load().catch((error: unknown) => {
        failures.value += 1
        throw error
      }),
    retry(): void {
      failures.value = 0
      retryNow()
    },
  }
}

/** Whether somebody wants a dialog open, and how it is closed, by what the dialog is given. */
export interface DialogWish {
  isOpen(given: Record<string, unknown>): boolean
  close(given: Record<string, unknown>): void
}

const BY_MODEL: DialogWish = {
  isOpen: ({ modelValue, visible }) => Boolean(modelValue ?? visible),
  close(given) {
    const tell = (given['onUpdate:modelValue'] ?? given['onUpdate:visible']) as (isOpen: boolean) => void
    tell?.(false)
  },
}

/**
 * A dialog that is fetched when it is first drawn. Whoever opens it before it is there sees that it is coming, and
 * it opens only as long as they wait for it.
 */
export function loadDialog<T extends Component>(load: Load<T>, { isOpen, close }: DialogWish = BY_MODEL): T {
  const { hasFailed, load: loadOnce, retry } = countFailures(load)
  const StandIn = defineComponent({
    inheritAttrs: false,
    // A template may write them with hyphens, which attributes keep.
    props: ['modelValue', 'visible'],
    setup(props, { attrs }) {
      const isWanted = (): boolean => isOpen(props)
      watch(isWanted, (isNow) => isNow && retry(), { immediate: true })
      useOpening(isWanted, () => close(attrs))
      watch(hasFailed, (isSo) => isSo && isWanted() && failOpening())
      return () => null
    },
  })
  return defineAsyncComponent<T>({
    loader: () => fetchComponent(loadOnce),
    delay: 0,
    loadingComponent: StandIn,
  })
}
