/** The players and controllers that `speechPort` makes. They are replaced when the port is connected. */
import { computed, effectScope, isRef, onScopeDispose, shallowRef, unref, type Ref } from 'vue'
import { watchPort } from '@/core/port'
import type { SpeechPort } from '../ports'
import type { TtsConfigSync, TtsSound, VoiceCloneController } from './speechTypes'

const FACTORIES = ['createTtsSound', 'createTtsConfigSync', 'createVoiceCloneController'] as const

export interface SpeechOutput {
  ttsSoundList: readonly [TtsSound, TtsSound]
  sync: TtsConfigSync
  voiceClone: VoiceCloneController
}

export function useSpeechOutput(port: SpeechPort, create: () => SpeechOutput): Readonly<Ref<SpeechOutput>> {
  function open() {
    const scope = effectScope(true)
    return { scope, factories: { ...port }, output: scope.run(create)! }
  }
  const current = shallowRef(open())

  function close(): void {
    current.value.scope.stop()
    for (const player of current.value.output.ttsSoundList) {
      player.dispose().catch((error: unknown) => console.warn('[TransRecord] player not closed:', error))
    }
  }

  watchPort(port, () => {
    if (FACTORIES.every((name) => port[name] === current.value.factories[name])) return
    close()
    current.value = open()
  })
  onScopeDispose(close)
  return computed(() => current.value.output)
}

/** The refs and functions of a controller, safe to keep: each goes to the controller that is current. */
export function followController<T extends object>(current: () => T): T {
  const names = Object.keys(current()) as (keyof T)[]
  const follow = (name: keyof T) =>
    isRef(current()[name])
      ? computed(() => unref(current()[name]))
      : (...given: unknown[]) => (current()[name] as (...given: unknown[]) => unknown)(...given)
  return Object.fromEntries(names.map((name) => [name, follow(name)])) as T
}
