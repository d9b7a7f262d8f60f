/** Who decides about the Chinese script inside a panel: the live task, unless a screen says otherwise. */
import { computed, type ComputedRef, inject, type InjectionKey, provide, ref, type Ref } from 'vue'
import { getCurrentLocale } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { type ChineseScript, resolveChineseScript } from './chineseScript'

export interface PanelChineseScriptSource {
  readonly chineseScriptOverride: ChineseScript | null
  /** True when the choice has been applied. */
  setChineseScript(script: ChineseScript): Promise<boolean>
  /** While either is true the choice can't be changed. */
  readonly savingChineseScript?: boolean
  readonly isActioningStatus?: boolean
}

const SOURCE: InjectionKey<PanelChineseScriptSource> = Symbol('panelChineseScript')

export const providePanelChineseScript = (source: PanelChineseScriptSource): void => provide(SOURCE, source)

/** A choice of the calling view's own, which nobody saves. */
export function providePanelChineseScriptOverride(): Ref<ChineseScript | null> {
  const override = ref<ChineseScript | null>(null)
  providePanelChineseScript({
    get chineseScriptOverride() {
      return override.value
    },
    async setChineseScript(script) {
      override.value = script
      return true
    },
  })
  return override
}

export function usePanelChineseScript(): {
  source: PanelChineseScriptSource
  script: ComputedRef<ChineseScript>
} {
  const source = inject(SOURCE, () => useTransRecordStore() as PanelChineseScriptSource, true)
  const script = computed(() => resolveChineseScript(source.chineseScriptOverride, getCurrentLocale()))
  return { source, script }
}
