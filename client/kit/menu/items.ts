import type { VNodeChild } from 'vue'
import type { IconName } from '../icons/sprite'

export interface MenuItem {
  /** Reported by `select`; unique in the menu and its submenus. */
  key: string
  label: string
  icon?: IconName
  /** Address of a small picture, such as a flag; empty keeps its place free. */
  picture?: string
  /** Quiet text at the end of the row. */
  note?: string
  title?: string
  /** Drawn before the label, for a glyph that the kit doesn't have. */
  start?: () => VNodeChild
  /** Drawn after the label. */
  end?: () => VNodeChild
  /** The row turns something on and off, which a tick shows or a switch that `end` draws. The menu stays open. */
  toggle?: 'tick' | 'switch'
  /** The menu stays open, for a row that exchanges the items. */
  keepsOpen?: boolean
  /** Set on every row of a choice, true on the current one. */
  checked?: boolean
  /** For deleting; such a row comes last. */
  danger?: boolean
  disabled?: boolean
  /** A line above the row. */
  divided?: boolean
  /** The row opens these as a submenu. */
  children?: readonly MenuItem[]
}

export function keepsMenuOpen(items: readonly MenuItem[], key: string): boolean {
  return items.some((item) =>
    item.key === key ? Boolean(item.toggle ?? item.keepsOpen) : keepsMenuOpen(item.children ?? [], key),
  )
}

export function roleOf({ toggle, checked }: MenuItem): string {
  if (toggle) return 'menuitemcheckbox'
  return checked === undefined ? 'menuitem' : 'menuitemradio'
}
