/** Menus, and lists to choose from. */

export { default as ChoiceList } from './ChoiceList.vue'
export { default as ChoiceRow } from './ChoiceRow.vue'
export { default as DropdownMenu } from './DropdownMenu.vue'
export type { MenuItem } from './items'
