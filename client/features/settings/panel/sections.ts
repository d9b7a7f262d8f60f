/*
 * Defines the items of the settings and arranges them for navigation. The item table is the source
 * of the id types, so a new entry widens SettingsItemId and, unless excluded there, SettingsPage.
 * buildNavigationGroups leaves out what the conditions rule out, and splitIntoCards regroups its
 * result for the list page.
 */
import type { IconName } from '@/kit'
import type { MessageKey } from '@/locales'

/**
 * The const assertion keeps the keys and labels as literals for the types below, while satisfies
 * still checks each label and icon.
 */
export const SETTINGS_ITEMS = {
  account: { label: 'settings.general', icon: 'person' },
  records: { label: 'settings.records', icon: 'record' },
  usage: { label: 'settings.usage', icon: 'usage' },
  orders: { label: 'order.title', icon: 'receipt' },
  appearance: { label: 'settings.appearance', icon: 'theme' },
  ai: { label: 'settings.ai', icon: 'assistant' },
  storage: { label: 'settings.storage', icon: 'storage' },
  security: { label: 'settings.security', icon: 'shield' },
  download: { label: 'settings.download', icon: 'download' },
  rate: { label: 'settings.rateApp', icon: 'star' },
  help: { label: 'settings.help', icon: 'help' },
  about: { label: 'settings.about', icon: 'info' },
} as const satisfies Record<string, { label: MessageKey; icon: IconName }>

export type SettingsItemId = keyof typeof SETTINGS_ITEMS
/** The other items lead out of the panel. */
export type SettingsPage = Exclude<SettingsItemId, 'records' | 'download' | 'rate'>
/** `overview` is the list page of narrow layouts. */
export type SettingsSection = 'overview' | SettingsPage

export const sectionTitle = (section: SettingsSection): MessageKey =>
  section === 'overview' ? 'settings.title' : SETTINGS_ITEMS[section].label

export interface NavigationGroup {
  id: 'billing' | 'preferences' | 'help'
  label: MessageKey
  items: SettingsItemId[]
}

export interface NavigationConditions {
  isEnterprise: boolean
  hasStorage: boolean
  canDownload: boolean
  canRate: boolean
  mobile: boolean
}

/**
 * The order of groups and items here is the order of the result. A group stays in it even if none
 * of its items is offered.
 */
export function buildNavigationGroups(conditions: NavigationConditions): NavigationGroup[] {
  const isOffered: Partial<Record<SettingsItemId, boolean>> = {
    orders: !conditions.isEnterprise,
    storage: conditions.hasStorage,
    download: conditions.canDownload,
    rate: conditions.canRate,
  }
  // An id without an entry above is undefined and counts as offered; only an explicit false
  // removes an item. So an enterprise account loses 'orders' and keeps 'usage'.
  const offered = (...items: SettingsItemId[]) => items.filter((id) => isOffered[id] ?? true)
  return [
    { id: 'billing', label: 'settings.billing', items: offered('account', 'records', 'usage', 'orders') },
    {
      id: 'preferences',
      label: 'settings.preferences',
      items: offered('appearance', 'ai', 'storage', 'security'),
    },
    {
      id: 'help',
      label: 'settings.resources',
      items: conditions.mobile
        ? offered('download', 'rate', 'help', 'about')
        : offered('download', 'help', 'rate', 'about'),
    },
  ]
}

/** The list page has two cards: the product itself, and the resources around it. */
export function splitIntoCards(groups: readonly NavigationGroup[]): SettingsItemId[][] {
  // Keeps the order of the groups, so 'about', which belongs to the help group but not to the
  // resources, ends up last in the first card.
  const all = groups.flatMap(({ items }) => items)
  const resources: SettingsItemId[] = groups
    .filter(({ id }) => id === 'help')
    .flatMap(({ items }) => items)
    .filter((id) => id !== 'about')
  // With only 'help' and 'about' left in the help group, the second card is ['help'] and 'about'
  // closes the first.
  return [all.filter((id) => !resources.includes(id)), resources]
}
