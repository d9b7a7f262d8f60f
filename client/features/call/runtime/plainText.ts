import { t } from '@/locales'
import type { CallTranscriptLine } from './lines'

/** All that was said, to be copied: each sentence under its speaker, with its translation. */
export const toPlainText = (lines: readonly CallTranscriptLine[], peerName: string): string =>
  lines
    .map(({ speaker, source, translation }) =>
      [speaker === 'me' ? t('callLink.speakerMe') : peerName, source, translation]
        .filter((part) => part.trim() !== '')
        .join('\n'),
    )
    .join('\n\n')
