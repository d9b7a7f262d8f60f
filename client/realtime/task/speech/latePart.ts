/** A player or controller that the speech area delivers later, as one object that can be kept. */
import { computed, effectScope, isRef, onScopeDispose, shallowRef, unref, type Ref } from 'vue'
import { watchPort } from '@/core/port'
import type { SpeechPort } from '../ports'

export interface LatePartOptions<T> {
  port: SpeechPort
  factory: keyof SpeechPort
  /** Null while the factory isn't connected. Runs in a scope that ends when the part is replaced. */
  create(): T | null
  /** Answers until the real part is there. */
  standIn: T
}

/** Each member goes to the part that is current. */
function follow<T extends object>(current: () => T): T {
  const follower = {} as T
  for (const name of Object.keys(current()) as (keyof T)[]) {
    const member = current()[name]
    if (isRef(member)) follower[name] = computed(() => unref(current()[name])) as T[keyof T]
    else if (typeof member === 'function') {
      follower[name] = ((...given: unknown[]) => (current()[name] as typeof member)(...given)) as T[keyof T]
    } else Object.defineProperty(follower, name, { enumerable: true, get: () => current()[name] })
  }
  return follower
}

export function useLatePart<T extends object>({ port, factory, create, standIn }: LatePartOptions<T>) {
  function open() {
    const scope = effectScope(true)
    return { scope, madeBy: port[factory], real: scope.run(create) ?? null }
  }
  const current = shallowRef(open())

  watchPort(port, () => {
    if (port[factory] === current.value.madeBy) return
    current.value.scope.stop()
    current.value = open()
  })
  onScopeDispose(() => current.value.scope.stop())

  const real: Readonly<Ref<T | null>> = computed(() => current.value.real)
  return { part: follow(() => real.value ?? standIn), real }
}
