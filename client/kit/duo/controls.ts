/** Who fills the rail beside the page: the page or dialog that came last, until it goes. */
import {
  computed,
  type MaybeRefOrGetter,
  onScopeDispose,
  readonly,
  type Ref,
  ref,
  shallowRef,
  toValue,
  watch,
} from 'vue'
import {
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  type PhoneListenerHandle,
  phonePlugin,
} from '@/core/platform'
import { t } from '@/locales'
import type { IconName } from '../icons/sprite'
import { hasOpenOverlay } from '../window/overlays'
import { applyDuoLayout, type DuoLayoutState, duoWebControlsActive, resetDuoLayout } from './layout'

/** One control of the rail. */
export interface DuoAction {
  id: string
  /** Its accessible name. */
  title: string
  enabled?: boolean
  loading?: boolean
  selected?: boolean
  icon?: IconName
  iconSrc?: string
  monochrome?: boolean
  dimmed?: boolean
  /** 0 to 100, drawn as a ring around `history`. */
  progress?: number
  /** For `mode`. */
  showGuideDot?: boolean
  /** For `profile`: the workspace of an organisation. */
  accountStar?: boolean
}

interface DuoPlugin {
  syncDuoControls?(options: { visible: boolean; web?: boolean }): Promise<DuoLayoutState>
  addListener(
    event: 'duoLayoutChanged',
    listener: (state: DuoLayoutState) => void,
  ): Promise<PhoneListenerHandle>
}

const registrations = shallowRef<readonly symbol[]>([])
const published = shallowRef<readonly DuoAction[]>([])
let onChosen: ((id: string) => void) | undefined

/** What the rail draws now. */
export const duoControlActions = computed(() => published.value)

export function dispatchDuoAction(id: string): void {
  const action = published.value.find((one) => one.id === id)
  if (duoWebControlsActive.value && action && action.enabled !== false) onChosen?.(id)
}

/**
 * Gives the rail to the caller for as long as it lives. The answer tells whether the shell shows its
 * dual-pane layout for this caller.
 */
export function useDuoControls(
  actions: MaybeRefOrGetter<readonly DuoAction[]>,
  onAction: (id: string) => void,
): Readonly<Ref<boolean>> {
  const self = Symbol('duoControls')
  const isActive = ref(false)
  let isGone = false
  let generation = 0
  let events = 0
  let subscription: Promise<PhoneListenerHandle> | undefined

  const isOnTop = (): boolean => registrations.value.at(-1) === self

  function apply(report: DuoLayoutState): void {
    if (!isOnTop()) return
    isActive.value = report.active
    applyDuoLayout(report)
  }

  const subscribe = (plugin: DuoPlugin): Promise<PhoneListenerHandle> =>
    plugin.addListener('duoLayoutChanged', (report) => {
      if (isGone) return
      events += 1
      apply(report)
    })

  async function sync(): Promise<void> {
    generation += 1
    if (!isOnTop()) return
    const plugin = phonePlugin<DuoPlugin>('RovaraDir')
    if (!isNativeFeatureSupported(NATIVE_FEATURE.IOS_DUO_WEB_CONTROLS) || !plugin?.syncDuoControls) {
      apply({ active: false })
      return
    }
    const own = generation
    const isCurrent = (): boolean => !isGone && own === generation
    try {
      subscription ??= subscribe(plugin)
      await subscription
      if (!isCurrent() || !isOnTop()) return
      published.value = toValue(actions)
      onChosen = onAction
      const eventsBefore = events
      const answer = await plugin.syncDuoControls({ visible: true, web: true })
      // An event that came meanwhile is newer than the answer.
      if (isCurrent() && events === eventsBefore) apply(answer)
    } catch (error) {
      console.debug('[duo] The shell gave no layout:', error)
      if (isCurrent()) apply({ active: false })
    }
  }

  registrations.value = [...registrations.value, self]
  const inputs = () => [
    isNativeFeatureSupported(NATIVE_FEATURE.IOS_DUO_WEB_CONTROLS),
    toValue(actions),
    registrations.value.at(-1),
  ]
  watch(inputs, () => void sync(), { immediate: true, deep: true })

  onScopeDispose(() => {
    const wasOnTop = isOnTop()
    isGone = true
    const unsubscribed = subscription?.then((handle) => handle.remove())
    unsubscribed?.catch((error: unknown) => console.debug('[duo] Still listening:', error))
    registrations.value = registrations.value.filter((one) => one !== self)
    if (!wasOnTop || registrations.value.length > 0) return
    published.value = []
    onChosen = undefined
    resetDuoLayout()
    if (!subscription) return
    const hidden = phonePlugin<DuoPlugin>('RovaraDir')?.syncDuoControls?.({ visible: false })
    // Nobody is left to use the strip; the shell takes it back by itself with the next page.
    hidden?.catch((error: unknown) => console.debug('[duo] The strip stays:', error))
  })
  return readonly(isActive)
}

/** Offers "Close" in the rail, except while something covers the page. */
export function useDuoPageClose(close: () => void): Readonly<Ref<boolean>> {
  return useDuoControls(
    () => (hasOpenOverlay.value ? [] : [{ id: 'close', title: t('common.close') }]),
    (id) => {
      if (id === 'close' && !hasOpenOverlay.value) close()
    },
  )
}
