import { computed, reactive, type Ref } from 'vue'
import type { EnterpriseAccountId } from '@/core/account'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'

const HIDDEN = '1'

/** Also serves where nothing can be stored. */
const hiddenKeys = reactive(new Set<string>())

/** Whether the user has put the checklist out of this organisation's sidebar. */
export function useEnterpriseSetupSidebar(accountId: Readonly<Ref<EnterpriseAccountId | null>>) {
  const key = computed(() =>
    accountId.value === null
      ? null
      : `enterprise-setup:sidebar-hidden:${getCurrentRegion()}:${accountId.value}`,
  )

  function hideSidebarGuide(): void {
    if (key.value === null) return
    hiddenKeys.add(key.value)
    writeLocalMark(key.value, HIDDEN)
  }

  return {
    sidebarHidden: computed(
      () => key.value !== null && (hiddenKeys.has(key.value) || readLocalText(key.value) === HIDDEN),
    ),
    hideSidebarGuide,
  }
}
