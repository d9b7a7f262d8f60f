/** How to reach customer service. Both dialogs are installed globally: raise their flag of the `ui` store. */
export { SALES_EMAIL, SUPPORT_EMAIL } from './address'
