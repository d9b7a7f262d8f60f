/** The models of a call: one model interprets both directions. */
import { getAutomaticModel, getModelCandidates } from '@/realtime/catalogue'

export const CALL_SCENARIO = 'call_link'
/** Its socket knows nothing of calls. */
const LEGACY_MODEL = '1.0'

export interface CallModelChoice {
  /** Empty when there is none. */
  model: string
  manual: boolean
}

export function getCallLinkModels(hostLang: string, guestLang: string): string[] {
  const back = getModelCandidates(CALL_SCENARIO, guestLang, [hostLang])
  return getModelCandidates(CALL_SCENARIO, hostLang, [guestLang]).filter(
    (model) => model !== LEGACY_MODEL && back.includes(model),
  )
}

export function resolveCallLinkModel(
  hostLang: string,
  guestLang: string,
  preferred: string,
): CallModelChoice {
  const models = getCallLinkModels(hostLang, guestLang)
  if (models.includes(preferred)) return { model: preferred, manual: true }
  const automatic = getAutomaticModel(CALL_SCENARIO, hostLang, [guestLang])
  return { model: models.includes(automatic) ? automatic : (models[0] ?? ''), manual: false }
}
