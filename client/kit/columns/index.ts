/** Table columns that the user can widen and narrow. */
export { type ColumnResizeController, createResizableColumns } from './controller'
export { resizableColumnsDirective } from './directive'
export { loadStoredColumnWidths } from './widths'
