import { shallowRef } from 'vue'
import type { UplinkHealthState } from '../queue/health'

/** Health of the running task's uplink, whoever owns its queue. The home screen warns by it. */
export const uplinkHealth = shallowRef<UplinkHealthState>('healthy')
