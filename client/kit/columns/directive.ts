/*
 * Ties one resize controller to each table for as long as the directive is in force. Mounting and
 * each update pass the current minimums and key to it, and it is created when first needed.
 */
import type { DirectiveBinding, ObjectDirective } from 'vue'
import { type ColumnResizeController, createResizableColumns } from './controller'
import './columns.css'

type Minimums = readonly number[] | false | undefined

const controllers = new WeakMap<HTMLTableElement, ColumnResizeController>()

function destroy(table: HTMLTableElement): void {
  controllers.get(table)?.destroy()
  controllers.delete(table)
}

function sync(table: HTMLTableElement, { value, arg }: DirectiveBinding<Minimums>): void {
  // Switching off or losing the head destroys the controller; a later update builds a new one,
  // which reads the stored widths again.
  if (value === false || !table.tHead) return destroy(table)
  const controller = controllers.get(table) ?? createResizableColumns(table)
  controllers.set(table, controller)
  controller.sync({ value, arg })
}

/** `v-resizable-columns:table-key="[least widths]"` on a table with a `colgroup`; `false` switches it off. */
export const resizableColumnsDirective: ObjectDirective<HTMLTableElement, Minimums> = {
  mounted: sync,
  updated: sync,
  beforeUnmount: destroy,
}
