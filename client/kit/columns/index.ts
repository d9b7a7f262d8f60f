/** Table columns that the user can widen and narrow. */

export { resizableColumnsDirective } from './directive'
