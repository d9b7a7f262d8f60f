/** Components that are fetched when they are first drawn, together with all texts. */
import { type Component, defineAsyncComponent, type FunctionalComponent, h } from 'vue'
import { withAllTexts } from '@/locales'
import { fetchAhead } from './fetchAhead'
import { createLoading, SIGN_OF_WAITING_AFTER_MS } from './waiting/loading'
import WaitingDialog from './waiting/WaitingDialog.vue'
import WaitingPlace from './waiting/WaitingPlace.vue'

type Load<T> = () => Promise<T | { default: T }>

const createPart = <T>(load: Load<T>) => createLoading(() => withAllTexts(load))

/** For what nobody has asked for: its place stays empty meanwhile. */
export const loadLater = <T extends Component>(load: Load<T>): T =>
  defineAsyncComponent<T>(createPart(load).fetch)

/** For a section of a page. Fetched ahead, since the line may be gone by the time that somebody opens it. */
export function loadSection<T extends Component>(load: Load<T>): T {
  const loading = createPart(load)
  fetchAhead(load)
  return defineAsyncComponent<T>({
    loader: loading.fetch,
    delay: SIGN_OF_WAITING_AFTER_MS,
    loadingComponent: () => h(WaitingPlace, { loading }),
  })
}

/** Whether somebody wants a dialog open, and how it is closed, by what the dialog is given. */
interface DialogWish {
  isOpen(given: Record<string, unknown>): boolean
  close(given: Record<string, unknown>): void
}

const BY_MODEL: DialogWish = {
  isOpen: ({ modelValue, visible, open }) => Boolean(modelValue ?? visible ?? open),
  close(given) {
    const { onClose, 'onUpdate:modelValue': onModelValue, 'onUpdate:visible': onVisible } = given
    const tell = (onModelValue ?? onVisible ?? onClose) as (isOpen: boolean) => void
    tell?.(false)
  },
}

/** For a dialog. Whoever closes the sign that it is coming doesn't want it any more. */
export function loadDialog<T extends Component>(load: Load<T>, { isOpen, close }: DialogWish = BY_MODEL): T {
  const loading = createPart(load)
  const StandIn: FunctionalComponent<Record<string, unknown>> = (props, { attrs }) =>
    isOpen(props) ? h(WaitingDialog, { loading, onClose: () => close(attrs) }) : null
  // A template may write them with hyphens, which attributes keep.
  StandIn.props = ['modelValue', 'visible', 'open']
  StandIn.inheritAttrs = false
  return defineAsyncComponent<T>({ loader: loading.fetch, delay: 0, loadingComponent: StandIn })
}
