/** Keeps the phone shell's native bar of Close, Back and Scan in step with the newest page that wants it. */
import { nextTick, onScopeDispose, readonly, ref, toValue, type MaybeRefOrGetter, watch } from 'vue'
import {
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  type PhoneListenerHandle,
  phonePlugin,
} from '@/core/platform'
import { duoLayoutActive, duoUnfoldedPortrait } from '../duo/layout'

export type DuoSettingsAction = 'close' | 'back' | 'scan'
export interface DuoSettingsActionsConfig {
  visible: boolean
  back: boolean
  backTitle: string
  scan: boolean
  scanTitle: string
  closeTitle: string
}
interface BarPlugin {
  syncDuoSettingsActions(
    bar: DuoSettingsActionsConfig & { ready: boolean },
  ): Promise<{ active?: boolean; supportsBack?: boolean }>
  addListener(
    event: 'duoSettingsAction',
    listener: (event: { action: DuoSettingsAction }) => void,
  ): Promise<PhoneListenerHandle>
}

/**
 * Shared by all pages, since there is one bar. The last page to want it takes it, and the others
 * then leave the shell alone.
 */
let owner: symbol | undefined

const supportedPlugin = (): BarPlugin | null =>
  isNativeFeatureSupported(NATIVE_FEATURE.IOS_DUO_SETTINGS_ACTIONS)
    ? phonePlugin(PHONE_PLUGIN.rovaraDir)
    : null
const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve))
const noteFailure = (error: unknown): void => console.debug('[duo] The settings bar failed:', error)

/**
 * The tick and two frames let the page render and its entrance begin, so the list contains those
 * animations. Endless ones are left out because they never finish, and a cancelled one rejects,
 * hence `allSettled`.
 */
async function waitForEntrance(): Promise<void> {
  await nextTick()
  await nextFrame()
  await nextFrame()
  const ending = document.getAnimations().filter((one) => one.effect?.getTiming().iterations !== Infinity)
  await Promise.allSettled(ending.map(({ finished }) => finished))
}

/** `active`: the bar serves the page, which hides its own buttons. `suppressWebClose` guesses that early. */
export function useDuoSettingsActions(
  config: MaybeRefOrGetter<DuoSettingsActionsConfig>,
  handle: (action: DuoSettingsAction) => void,
) {
  const token = Symbol('duoSettingsActions')
  const active = ref(false)
  const suppressWebClose = ref(false)
  // Goes up with every change and on disposal, so answers to an older request can be told apart
  // and dropped.
  let generation = 0
  let subscription: Promise<PhoneListenerHandle> | undefined

  function turnOff(): void {
    active.value = suppressWebClose.value = false
  }
  function onAction({ action }: { action: DuoSettingsAction }): void {
    // The shell's event reaches the listener of every page, so each has to check that the press is
    // meant for it.
    if (owner === token && active.value && toValue(config).visible) handle(action)
  }

  async function sync(plugin: BarPlugin, bar: DuoSettingsActionsConfig, own: number): Promise<void> {
    // Asked again after every await, because the config or the owner may have changed meanwhile.
    const isCurrent = (): boolean => own === generation && owner === token
    // Keeps the promise, not the handle, so that overlapping calls share one listener.
    await (subscription ??= plugin.addListener('duoSettingsAction', onAction))
    if (!isCurrent()) return
    const answer = await plugin.syncDuoSettingsActions({ ...bar, ready: false })
    if (!isCurrent()) return
    // A page with Back on a shell without it gets false, and so keeps its own buttons.
    active.value = Boolean(answer.active && (!bar.back || answer.supportsBack))
    suppressWebClose.value = bar.visible && active.value
    // A hidden or refused bar has no entrance to wait for.
    if (!bar.visible || !answer.active) return
    await waitForEntrance()
    if (isCurrent()) await plugin.syncDuoSettingsActions({ ...bar, ready: true })
  }

  watch(
    () => {
      // Copying the config below reads all its fields, so a change to any of them, even a title,
      // syncs again.
      const wanted = toValue(config)
      const visible = wanted.visible && (duoLayoutActive.value || duoUnfoldedPortrait.value)
      return { plugin: supportedPlugin(), bar: { ...wanted, visible } }
    },
    ({ plugin, bar }) => {
      const own = ++generation
      // Only a visible bar claims ownership. An owner that hides its bar stays the owner, and so
      // can still tell the shell to hide it.
      if (plugin && bar.visible) owner = token
      if (!plugin || owner !== token) return turnOff()
      // Set ahead of the shell's answer, so the page's own Close button needn't appear and vanish
      // again; `sync` corrects it.
      suppressWebClose.value = bar.visible
      sync(plugin, bar, own).catch((error: unknown) => {
        noteFailure(error)
        // A failure of an older request must not undo what a newer one has set.
        if (own === generation) turnOff()
      })
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    generation += 1
    // The listener may still be on its way, so its removal waits for it. A page that never
    // subscribed has nothing to remove.
    Promise.resolve(subscription)
      .then((listening) => listening?.remove())
      .catch(noteFailure)
    // If a newer page has taken the bar, it must stay visible.
    if (owner !== token) return
    // No earlier page gets the bar back here; one claims it at the next change of its config.
    owner = undefined
    supportedPlugin()
      ?.syncDuoSettingsActions({ ...toValue(config), visible: false, ready: false })
      .catch(noteFailure)
  })
  return { active: readonly(active), suppressWebClose: readonly(suppressWebClose) }
}
