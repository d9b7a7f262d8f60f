/** Submenus stand beside the menu where there is room, and otherwise take its place. */
import { h } from 'vue'
import { RvIcon } from '@/kit'
import type { MenuItem } from '@/kit/menu'

export const MENU_WIDTH_PX = 200
const SUBMENU_LEVELS = 2
const MARGIN_PX = 16

export type MenuLayout = 'right' | 'left' | 'single'

export interface MenuAction extends MenuItem {
  run?: () => unknown
  children?: readonly MenuAction[]
}

export function resolveCascadeMenuLayout(
  menu: { left: number; right: number },
  windowWidth: number,
): MenuLayout {
  const needed = SUBMENU_LEVELS * MENU_WIDTH_PX + MARGIN_PX
  if (windowWidth - menu.right >= needed) return 'right'
  return menu.left >= needed ? 'left' : 'single'
}

export const flattenActions = (actions: readonly MenuAction[]): MenuAction[] =>
  actions.flatMap((action) => [action, ...flattenActions(action.children ?? [])])

const chevron = () => h(RvIcon, { name: 'chevron-right', size: 12, directional: true })

/** The rows of the panel that the keys of `path` lead to, under a row that leads back. */
export function panelActions(
  actions: readonly MenuAction[],
  path: readonly string[],
  go: (path: readonly string[]) => void,
): MenuAction[] {
  const parent = flattenActions(actions).find(({ key }) => key === path.at(-1))
  const rows = (parent?.children ?? actions).map(({ children, ...row }): MenuAction => {
    if (!children) return row
    return { ...row, keepsOpen: true, end: () => [row.end?.(), chevron()], run: () => go([...path, row.key]) }
  })
  if (!parent) return rows
  return [
    { key: 'back', label: parent.label, icon: 'back', keepsOpen: true, run: () => go(path.slice(0, -1)) },
    ...rows.map((row, at) => ({ ...row, divided: at === 0 })),
  ]
}
