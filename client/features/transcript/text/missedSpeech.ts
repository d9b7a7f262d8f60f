import { t } from '@/locales'
import type { MissedSpeech } from '@/realtime/results'

/** Stands in the text where the line was lost, or too slow: nobody repeats what was said until it was back. */
export function describeMissedSpeech(disconnectedMs: MissedSpeech['disconnectedMs']): string {
  if (disconnectedMs === null) return t('transRecord.speechMissedInBreak')
  const seconds = Math.round(disconnectedMs / 1000)
  return seconds > 0 ? t('transRecord.speechMissed', { seconds }) : t('transRecord.speechMissedSlowly')
}
