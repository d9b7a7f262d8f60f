/** Organisations: joining and creating one. The dialogs are installed globally: raise their flag of the `ui` store. */
export { isOrganizationCreationAvailable } from './create/availability'
export { refuseWhileBusy } from './workspaces'
