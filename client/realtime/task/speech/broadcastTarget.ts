/** Which of its languages a multilingual task speaks aloud. */
import { langMatches } from '../../catalogue/languageCodes'

export interface BroadcastChoice {
  /** Empty: the user wants none. Absent: not chosen yet. */
  configured: string | null | undefined
  mainTarget: string
  audience: readonly string[]
  normalize(lang: string): string
  isPlayable(lang: string): boolean
}

export function resolveBroadcastTarget(choice: BroadcastChoice): string {
  if (choice.configured === '') return ''
  const wanted = choice.normalize(choice.configured ?? choice.mainTarget)
  const playable = choice.audience.filter(choice.isPlayable)
  return playable.find((lang) => langMatches(lang, wanted)) ?? playable[0] ?? ''
}
