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
    isWanted: () => useUiStore().showEnterpriseInvitationModal || useUiStore().showSwitchEnterpriseDialog,
    load: () => import('./invitations/InvitationDialogs.vue'),
  })
  addGlobalDialog({
    name: 'createOrganisation',
    pages: [RouteName.HOME],
    isWanted: () => useUiStore().showCreateOrganizationModal,
    load: () => import('./create/CreateOrganizationHost.vue'),
  })
}
