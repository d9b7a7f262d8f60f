import { t } from '@/locales'

/** Stands in the text where the line was lost: nobody repeats what was said until it was back. */
export const describeMissedSpeech = (ms: number): string =>
  t('transRecord.speechMissed', { seconds: Math.round(ms / 1000) })
