import { type Ref, watch } from 'vue'
import type { CallLinkRuntime } from '../runtime/runtime'

/** What is read aloud for a cloned voice is not meant for the other side of the call. */
export function muteWhileCloning(
  runtime: Pick<CallLinkRuntime, 'micActive' | 'micMuted' | 'setMicMuted'>,
  isCloning: Readonly<Ref<boolean>>,
): void {
  watch(
    () => isCloning.value && runtime.micActive,
    (isHeard, _was, onCleanup) => {
      if (!isHeard || runtime.micMuted) return
      runtime.setMicMuted(true)
      onCleanup(() => runtime.setMicMuted(false))
    },
  )
}
