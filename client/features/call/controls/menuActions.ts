import type { DuoAction } from '@/kit'
import { t } from '@/locales'

/** Mute and hang-up for the rail beside a phone's page. The rail itself colours them. */
export function buildCallMenuActions(
  isInCall: boolean,
  isMuted: boolean,
  labels = { mute: t('callLink.mute'), unmute: t('callLink.unmute'), hangup: t('callLink.endCall') },
): DuoAction[] {
  if (!isInCall) return []
  return [
    {
      id: 'call-mute',
      title: isMuted ? labels.unmute : labels.mute,
      icon: isMuted ? 'mic-off' : 'mic',
      monochrome: !isMuted,
      selected: isMuted,
    },
    { id: 'call-hangup', title: labels.hangup, icon: 'hang-up' },
  ]
}
