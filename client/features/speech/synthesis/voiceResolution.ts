/** Which preset voice a panel speaks with, and how it came to it. */
import type { VoiceChoice } from '@/core/deviceSettings'
import { getDefaultVoiceId, resolveVoiceId } from '@/realtime/speech'

/**
 * A choice of this id counts as no choice, whether saved or requested.
 */
const RETIRED_VOICE_ID = 'male-qn-jingying'

const namesVoice = (choice: VoiceChoice | undefined): choice is VoiceChoice =>
  Boolean(choice?.voice) && choice?.voice !== RETIRED_VOICE_ID

/**
 * The requested voice comes first, then the saved one, then the default of the language.
 */
function wantedChoice(target: string, saved?: VoiceChoice, requested?: VoiceChoice): Required<VoiceChoice> {
  // A voice that only stood in never displaces the user's own choice.
  const isStandIn = requested?.voiceSelectionSource === 'runtime_fallback' && namesVoice(saved)
  if (namesVoice(requested) && !isStandIn) {
    const { voice, voiceSelectionSource = 'manual', voiceResolvedFrom = 'manual' } = requested
    return { voice, voiceSelectionSource, voiceResolvedFrom }
  }
  if (namesVoice(saved)) {
    // A saved voice without a recorded source is marked 'legacy', whereas a requested one counts
    // as 'manual'.
    const { voice, voiceSelectionSource = 'legacy', voiceResolvedFrom = 'persisted' } = saved
    return { voice, voiceSelectionSource, voiceResolvedFrom }
  }
  return { voice: getDefaultVoiceId(target), voiceSelectionSource: 'default', voiceResolvedFrom: 'default' }
}

export function resolvePanelVoice(
  target: string,
  saved?: VoiceChoice,
  requested?: VoiceChoice,
): Required<VoiceChoice> {
  const wanted = wantedChoice(target, saved, requested)
  const { voiceId: voice, usedRuntimeFallback } = resolveVoiceId(target, wanted.voice)
  // The mark set on a replacement is what wantedChoice looks for: when this result comes back as
  // the request, the saved voice is tried again first. Without a replacement, the wanted choice
  // keeps its origin and takes only the resolved id.
  return usedRuntimeFallback
    ? { voice, voiceSelectionSource: 'runtime_fallback', voiceResolvedFrom: 'provider_availability' }
    : { ...wanted, voice }
}
