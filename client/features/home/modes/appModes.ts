/*
 * Lists the modes once and gives each its icon and its message keys.
 */
import type { IconName } from '@/kit'
import type { MessageKey } from '@/locales'

/** The ways of working with the client, in the order in which they are offered. */
export const APP_MODES = ['translation', 'phone', 'presentation'] as const
/**
 * Taken from the list, so a mode added there has to be described in the record below before the
 * code compiles.
 */
export type AppMode = (typeof APP_MODES)[number]

/**
 * Holds keys instead of texts, so the words can be looked up in the language of the moment.
 */
export interface AppModeMeta {
  icon: IconName
  caption: MessageKey
  title: MessageKey
  description: MessageKey
}

export const APP_MODE_META: Readonly<Record<AppMode, AppModeMeta>> = {
  translation: {
    icon: 'translate',
    caption: 'speechShare.shortTranslation',
    title: 'speechShare.modeTranslationTitle',
    description: 'speechShare.modeTranslationDescription',
  },
  phone: {
    icon: 'call',
    caption: 'speechShare.shortCall',
    title: 'callLink.modeTitle',
    description: 'callLink.modeDescription',
  },
  presentation: {
    icon: 'present',
    caption: 'speechShare.shortPresentation',
    title: 'speechShare.modePresentationTitle',
    description: 'speechShare.modePresentationDescription',
  },
}
