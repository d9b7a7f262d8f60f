/** Menus and popovers of actions. */

export { default as DropdownMenu } from './DropdownMenu.vue'
export type { MenuItem } from './items'
