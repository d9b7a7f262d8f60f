/*
 * Describes the settings navigation as data: groups of pages with message keys and icons, and a
 * title for each section. Labels are keys, not texts, so they still have to be translated where
 * they are shown.
 */
import type { IconName } from '@/kit'
import type { MessageKey } from '@/locales'

/** `overview` is the list page of narrow layouts; the others are pages. */
export type SettingsPage = 'account' | 'appearance'
export type SettingsSection = 'overview' | SettingsPage

export interface SettingsItem {
  id: SettingsPage
  label: MessageKey
  icon: IconName
}

export interface SettingsGroup {
  id: string
  label: MessageKey
  items: SettingsItem[]
}

export const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  {
    id: 'billing',
    label: 'settings.billing',
    items: [{ id: 'account', label: 'settings.general', icon: 'person' }],
  },
  {
    id: 'preferences',
    label: 'settings.preferences',
    items: [{ id: 'appearance', label: 'settings.appearance', icon: 'theme' }],
  },
]

/**
 * The `Record` type demands a title for each section, whereas a page left out of the groups above
 * raises no type error.
 */
export const SECTION_TITLES: Record<SettingsSection, MessageKey> = {
  overview: 'settings.title',
  account: 'settings.general',
  appearance: 'settings.appearance',
}
