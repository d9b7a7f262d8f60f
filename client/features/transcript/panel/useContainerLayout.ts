/** Which panel stands where. The layout waits while a language picker is open, so that it can't slip away. */
import { computed, reactive, shallowRef } from 'vue'
import type { PanelIndex, PanelsProps } from './panelProps'

export interface PanelsLayout {
  readonly mode: 'one_way' | 'pair' | 'multi_target'
  /** The second panel is the one that is shown alone. */
  readonly showsSecond: boolean
}

export function chooseLayout(props: PanelsProps): PanelsLayout {
  const { activeMode = 'pair', isSingleChannel = false, singleChannelIndex } = props
  if (activeMode === 'multi_target') return { mode: 'multi_target', showsSecond: false }
  if (activeMode === 'pair' && !isSingleChannel) return { mode: 'pair', showsSecond: false }
  return { mode: 'one_way', showsSecond: activeMode === 'pair' && singleChannelIndex === 1 }
}

export function useContainerLayout(props: PanelsProps) {
  const openPickers = reactive(new Set<PanelIndex>())
  const activePicker = shallowRef<PanelIndex | null>(null)
  const frozen = shallowRef<PanelsLayout | null>(null)
  const layout = computed(() => frozen.value ?? chooseLayout(props))

  return {
    layout,
    isShown: (index: PanelIndex): boolean =>
      layout.value.mode === 'pair' || layout.value.showsSecond === (index === 1),
    /** One picker at a time: opening one closes the other. */
    mustClosePicker: (index: PanelIndex): boolean =>
      activePicker.value !== null && activePicker.value !== index,

    onPickerChange(index: PanelIndex, isOpen: boolean): void {
      if (isOpen) {
        activePicker.value = index
        frozen.value ??= chooseLayout(props)
        openPickers.add(index)
        return
      }
      openPickers.delete(index)
      if (activePicker.value === index) activePicker.value = null
      if (openPickers.size === 0) frozen.value = null
    },
  }
}
