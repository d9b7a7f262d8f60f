/** What every row and group of the list needs of the page around it. */
import { inject, type InjectionKey, provide } from 'vue'
import type { RecordLocator } from '../stores/titles'
import type { TransTaskManager } from './useTransTaskManager'

export interface ListContext {
  manager: TransTaskManager
  /** The record that the detail shows or is loading. */
  openTaskId(): number | null
  openGrantId(): number | null
  open(locator: RecordLocator): void
  /** There is no room beside a menu, so its list of folders takes the place of its entries. */
  replaceMoveSubmenu(): boolean
}

const LIST_CONTEXT: InjectionKey<ListContext> = Symbol('recordList')

export const provideListContext = (context: ListContext): void => provide(LIST_CONTEXT, context)
export const useListContext = (): ListContext => inject(LIST_CONTEXT)!
