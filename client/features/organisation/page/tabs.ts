/** The tabs of the administration. */
import type { Component } from 'vue'
import type { EnterpriseAccountId } from '@/core/account'
import { type IconName } from '@/kit'
import { loadSection } from '@/kit/loadLater'
import type { MessageKey } from '@/locales'
import type { OrganisationGlyph } from '../widgets/glyphs'

/**
 * A new name here must also get an entry in TABS and TAB_VIEWS, which the compiler demands.
 * TAB_SECTIONS is a plain list, so a tab forgotten there goes unnoticed.
 */
export type OrganizationTab =
  | 'dashboard'
  | 'members'
  | 'invoice'
  | 'costTable'
  | 'knowledgeBase'
  | 'security'
  | 'support'
  | 'settings'

/** The member whose usage the cost tab shows. */
export interface UsageMemberSelection {
  accountId: EnterpriseAccountId
  /**
   * A text to show, not a key: the email, else a name, else the account id as a string. Look
   * members up by accountId.
   */
  account: string
}

interface TabEntry {
  label: MessageKey
  icon: OrganisationGlyph | IconName
  /** Of the content column, at most. */
  widthPx: number
}

/**
 * Also what an unknown tab in the address resolves to. Switching to it removes the tab from the
 * query instead of writing it there.
 */
export const DEFAULT_TAB: OrganizationTab = 'dashboard'

/**
 * The keys double as the list of valid values for resolveTab, so renaming one makes old addresses
 * with that tab open the default.
 */
export const TABS: Record<OrganizationTab, TabEntry> = {
  dashboard: { label: 'organization.dashboard', icon: 'dashboard', widthPx: 1200 },
  members: { label: 'organization.members', icon: 'people', widthPx: 1200 },
  invoice: { label: 'organization.invoice', icon: 'banknote', widthPx: 680 },
  costTable: { label: 'costTable.workspace.title', icon: 'calendar', widthPx: 1200 },
  knowledgeBase: { label: 'organization.knowledgeBase', icon: 'knowledge', widthPx: 800 },
  security: { label: 'profile.trustCenter', icon: 'shield-check', widthPx: 680 },
  support: { label: 'orgSupport.pageTitle', icon: 'support', widthPx: 680 },
  settings: { label: 'organization.settings', icon: 'gear', widthPx: 680 },
}

/**
 * Dynamic imports keep the code of a tab out of the initial load, so a view may arrive well after
 * its tab was chosen.
 */
export const TAB_VIEWS: Record<OrganizationTab, Component> = {
  dashboard: loadSection(() => import('../dashboard/DashboardTab.vue')),
  members: loadSection(() => import('../members/MembersTab.vue')),
  invoice: loadSection(() => import('../invoices/InvoiceTab.vue')),
  costTable: loadSection(() => import('../costs/CostTableTab.vue')),
  knowledgeBase: loadSection(() => import('../knowledge/KnowledgeBaseTab.vue')),
  security: loadSection(() => import('../security/SecurityTab.vue')),
  support: loadSection(() => import('./SupportTab.vue')),
  settings: loadSection(() => import('../settings/SettingsTab.vue')),
}

/**
 * Groups the tabs under their titles, in the order listed.
 */
export const TAB_SECTIONS: readonly { title: MessageKey; tabs: readonly OrganizationTab[] }[] = [
  { title: 'organization.sectionOrganization', tabs: ['dashboard', 'members'] },
  { title: 'organization.sectionBilling', tabs: ['invoice', 'costTable'] },
  { title: 'organization.sectionSettings', tabs: ['knowledgeBase', 'security', 'support', 'settings'] },
]

/**
 * Takes unknown because a query value may be missing, or an array when it is repeated; both give
 * the default. Looking through the own keys also turns down inherited names such as 'toString',
 * which the in operator would accept.
 */
export const resolveTab = (value: unknown): OrganizationTab =>
  typeof value === 'string' && Object.keys(TABS).includes(value) ? (value as OrganizationTab) : DEFAULT_TAB
