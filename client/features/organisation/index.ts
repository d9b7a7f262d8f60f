/** Organisations: joining and creating one. The dialogs are installed globally: raise their flag of the `ui` store. */
export { isOrganizationCreationAvailable } from './create/availability'
export { enterpriseApi } from './enterpriseApi'
export { useExitQuestion } from './membership/exitQuestion'
export { EnterpriseMemberRole } from './membership/membership'
export { refuseWhileBusy } from './workspaces'
