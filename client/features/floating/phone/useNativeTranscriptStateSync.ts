/** Keeps the phone's picture-in-picture supplied for as long as a screen lives. */
import { type MaybeRefOrGetter, onScopeDispose, toValue, watch } from 'vue'
import { PHONE_PLUGIN, type PhoneAppPlugin, type PhoneListenerHandle, phonePlugin } from '@/core/platform'
import type { PipEntry, PipTextDisplayMode } from '@shared/desktop/floatingWindow'
import type { NativeTranscriptState, PipLifecycleEvent } from './nativePip'

/** What may have silenced or freed the phone's loudspeaker. */
export type PlaybackEnvironmentChange =
  | { type: 'app_state'; isActive: boolean }
  | ({ type: 'pip' } & PipLifecycleEvent)

type Subscription = PhoneListenerHandle | undefined | Promise<PhoneListenerHandle | undefined>
type Subscribe<Event> = (listener: (event: Event) => void) => Subscription

/**
 * The values of the picture and `enabled` are followed as they change when given as a ref or
 * getter; `nativeApp` is read once, at setup.
 */
export interface NativeTranscriptSyncOptions {
  translationActive: MaybeRefOrGetter<boolean>
  autoEnterEnabled: MaybeRefOrGetter<boolean>
  textDisplayMode: MaybeRefOrGetter<PipTextDisplayMode | 'split'>
  fontSizeSp: MaybeRefOrGetter<number>
  entries: MaybeRefOrGetter<readonly PipEntry[]>
  enabled: MaybeRefOrGetter<boolean>
  nativeApp: MaybeRefOrGetter<boolean>
  syncState(state: NativeTranscriptState): Promise<boolean>
  subscribeToAppState?: Subscribe<{ isActive: boolean }>
  subscribeToPipLifecycle?: Subscribe<PipLifecycleEvent>
  onPlaybackEnvironmentChanged?(change: PlaybackEnvironmentChange): void
}

const subscribeToPhoneState: Subscribe<{ isActive: boolean }> = (listener) =>
  phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app)?.addListener('appStateChange', listener)

/** The phone's picture takes texts only. */
const textsOf = ({ sourceInterim: _source, targetInterim: _target, ...texts }: PipEntry): PipEntry => texts

/** The handle may come after the scope has ended; events of that time are dropped. */
function listenWithinScope<Event>(subscribe: Subscribe<Event>, listener: (event: Event) => void): void {
  const warn = (error: unknown): undefined => void console.warn('[pip] A listener failed:', error)
  let hasEnded = false
  // A subscription that is rejected is warned of and counts as no handle, so the disposer has
  // nothing to remove. Removal waits for the handle, so a scope that ends early still gives its
  // listener back.
  const handle = Promise.resolve(subscribe((event) => hasEnded || listener(event))).catch(warn)
  onScopeDispose(() => {
    hasEnded = true
    handle.then((known) => known?.remove()).catch(warn)
  })
}

/**
 * Call it within an effect scope, whose end stops the watch, removes the listeners and sends one
 * last state without entries. The watch sends what changes; `syncNow` sends the present state
 * though nothing has changed.
 */
export function useNativeTranscriptStateSync(options: NativeTranscriptSyncOptions) {
  const { subscribeToAppState = subscribeToPhoneState, subscribeToPipLifecycle, syncState } = options
  const { onPlaybackEnvironmentChanged: tellChange } = options

  // While nothing is translated `entries` is not even read, so a lazy source such as a computed is
  // not worked out, and the picture gets an empty list.
  function currentState(translationActive = toValue(options.translationActive)): NativeTranscriptState {
    const mode = toValue(options.textDisplayMode)
    return {
      autoEnterEnabled: toValue(options.autoEnterEnabled),
      translationActive,
      textDisplayMode: mode === 'split' ? 'mixed' : mode,
      fontSizeSp: toValue(options.fontSizeSp),
      entries: translationActive ? toValue(options.entries).map(textsOf) : [],
    }
  }

  // Gives false without calling `syncState` while disabled.
  const syncNow = async (): Promise<boolean> => toValue(options.enabled) && syncState(currentState())

  // The getter builds a new object each time, so a change to anything it has read counts as a new
  // state. Turning `enabled` off makes it false, and nothing is sent.
  watch(
    () => toValue(options.enabled) && currentState(),
    (state) => state && void syncState(state),
    { immediate: true },
  )

  if (toValue(options.nativeApp)) {
    // The state is sent again both when the app goes and when it comes back.
    listenWithinScope(subscribeToAppState, ({ isActive }) => {
      void syncNow()
      tellChange?.({ type: 'app_state', isActive })
    })
    if (tellChange && subscribeToPipLifecycle) {
      listenWithinScope(subscribeToPipLifecycle, (event) => tellChange({ ...event, type: 'pip' }))
    }
  }

  // Else the picture would go on showing the last words as if they were live.
  onScopeDispose(() => {
    if (toValue(options.enabled)) void syncState(currentState(false))
  })

  return { syncNow }
}
