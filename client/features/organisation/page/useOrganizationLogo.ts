/*
 * Keeps a ref with the logo's address, loaded through `useReport` at once and whenever the
 * organisation's id changes. A change announced in the UI store overrides the loaded value.
 */
import { watch } from 'vue'
import { loadOnReturn } from '@/core/http'
import { useUiStore } from '@/core/ui'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { useReport } from '../report/useReport'

/** An organisation's logo: as the service has it, and at once as the settings tab changes it. */
export function useOrganizationLogo(enterpriseId: () => EnterpriseId | null) {
  const ui = useUiStore()
  const {
    data: logoUrl,
    mayComeLater,
    reset,
    load: loadOrganizationLogo,
  } = useReport('Failed to load enterprise info:', async () => {
    const id = enterpriseId()
    // An empty address becomes null, the same as having no organisation.
    return id === null ? null : (await enterpriseApi.getEnterpriseInfo(id)).logoUrl || null
  })

  watch(enterpriseId, loadOrganizationLogo, { immediate: true })
  loadOnReturn(() => mayComeLater.value, loadOrganizationLogo)
  watch(
    () => ui.enterpriseLogoUpdateTime,
    (time) => {
      if (time <= 0) return
      // Has to precede the assignment: it aborts a load still on its way, whose older answer would
      // otherwise replace the new logo.
      reset()
      logoUrl.value = ui.enterpriseLogoUrl
    },
  )
  return logoUrl
}
