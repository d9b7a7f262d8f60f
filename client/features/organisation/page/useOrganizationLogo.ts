import { ref, watch } from 'vue'
import { outcomeOf } from '@/core/http'
import { useUiStore } from '@/core/ui'
import { createLatest } from '@shared/util/latest'
import { enterpriseApi, type EnterpriseId } from '../enterpriseApi'
import { loadOnReturn } from '../report/useReport'

/** An organisation's logo: as the service has it, and at once as the settings tab changes it. */
export function useOrganizationLogo(enterpriseId: () => EnterpriseId | null) {
  const ui = useUiStore()
  const logoUrl = ref<string | null>(null)
  const mayComeLater = ref(false)
  const latest = createLatest()

  async function loadOrganizationLogo(id: EnterpriseId | null): Promise<void> {
    const isCurrent = latest.begin()
    logoUrl.value = null
    mayComeLater.value = false
    if (id === null) return
    try {
      const info = await enterpriseApi.getEnterpriseInfo(id)
      if (isCurrent()) logoUrl.value = info.logoUrl || null
    } catch (error) {
      console.error('Failed to load enterprise info:', error)
      if (isCurrent()) mayComeLater.value = outcomeOf(error) !== 'refused'
    }
  }

  watch(enterpriseId, loadOrganizationLogo, { immediate: true })
  loadOnReturn(
    () => mayComeLater.value,
    () => loadOrganizationLogo(enterpriseId()),
  )
  watch(
    () => ui.enterpriseLogoUpdateTime,
    (time) => {
      if (time <= 0) return
      latest.cancel()
      mayComeLater.value = false
      logoUrl.value = ui.enterpriseLogoUrl
    },
  )
  return logoUrl
}
