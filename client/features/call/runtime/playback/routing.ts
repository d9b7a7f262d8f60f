/** Points a context or a media element at an output device. Some platforms never answer. */
import { withinTime } from '@shared/util/time'

const ROUTING_LIMIT_MS = 3000

export type RoutingTarget = (AudioContext | HTMLMediaElement) & { setSinkId?(id: string): Promise<void> }

export class RoutingTimeout extends Error {
  override readonly name = 'RoutingTimeout'

  constructor() {
    super('Output routing timed out')
  }
}

/** Their late answer could still move them, so they are never asked again. */
const timedOut = new WeakSet<RoutingTarget>()
const latest = new WeakMap<RoutingTarget, Promise<unknown>>()

export const supportsOutputSelection = (): boolean => 'setSinkId' in HTMLMediaElement.prototype
export const canChooseOutput = (target: RoutingTarget): boolean => typeof target.setSinkId === 'function'
export const hasTimedOut = (target: RoutingTarget): boolean => timedOut.has(target)
export const wasRouted = (target: RoutingTarget): boolean => latest.has(target)

async function setSink(target: RoutingTarget, deviceId: string): Promise<void> {
  if (timedOut.has(target)) throw new RoutingTimeout()
  if (!target.setSinkId) {
    if (deviceId) throw new Error('Output selection unavailable')
    return
  }
  await withinTime(ROUTING_LIMIT_MS, target.setSinkId(deviceId), () => {
    timedOut.add(target)
    return new RoutingTimeout()
  })
}

/** An empty id is the system's default. Routings of one target run one after the other. */
export function route(target: RoutingTarget, deviceId: string): Promise<void> {
  const routed = Promise.resolve(latest.get(target)).then(() => setSink(target, deviceId))
  latest.set(target, Promise.allSettled([routed]))
  return routed
}
