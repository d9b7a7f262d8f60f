/*
 * Registers the organisation page and two dialogs for the home page. Nothing is drawn here: each
 * gets a function that imports its component, so that code is fetched only when the function is
 * called, and the dialogs are tied to flags by name.
 */
import { addPage, RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'

export function installOrganisation(): void {
  addPage({
    name: RouteName.ORGANIZATION,
    path: 'organization',
    load: () => import('./page/OrganizationPage.vue'),
  })
  addGlobalDialog({
    name: 'invitations',
    pages: [RouteName.HOME],
    flags: ['showSwitchEnterpriseDialog'],
    // An invitation is offered unasked, so nobody waits for it.
    isWanted: () => useUiStore().showEnterpriseInvitationModal,
    load: () => import('./invitations/InvitationDialogs.vue'),
  })
  addGlobalDialog({
    name: 'createOrganisation',
    pages: [RouteName.HOME],
    flags: ['showCreateOrganizationModal'],
    load: () => import('./create/CreateOrganizationHost.vue'),
  })
}
