// @vitest-environment node
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import type { PanelsProps } from './panelProps'
import { chooseLayout, useContainerLayout } from './useContainerLayout'

const PAIRS = { langPairs: ['en-zh', 'zh-en'] }

// Each row gives the props, the mode and whether the second panel stands alone.
// `singleChannelIndex: 1` counts only in the default 'pair' mode with `isSingleChannel` set;
// 'one_way', 'speech_share' and 'multi_target' ignore it.
test.each<[Partial<PanelsProps>, string, boolean]>([
  [{}, 'pair', false],
  [{ isSingleChannel: true, singleChannelIndex: 1 }, 'one_way', true],
  [{ isSingleChannel: true, singleChannelIndex: -1 }, 'one_way', false],
  [{ activeMode: 'one_way', singleChannelIndex: 1 }, 'one_way', false],
  [{ activeMode: 'speech_share', isSingleChannel: true, singleChannelIndex: 1 }, 'one_way', false],
  [{ activeMode: 'multi_target', singleChannelIndex: 1 }, 'multi_target', false],
])('%o is laid out as %s', (props, mode, showsSecond) => {
  expect(chooseLayout({ ...PAIRS, ...props })).toEqual({ mode, showsSecond })
})

// Opening picker 0 freezes the layout at 'one_way'. Switching to 'pair' and opening picker 1 don't
// replace the frozen layout, so panel 1 stays hidden. Closing picker 0 leaves picker 1 open; only
// when that closes too does 'pair' take effect.
test('panels keep their places until the last language picker has closed', () => {
  const props = reactive<PanelsProps & { activeMode: string }>({ ...PAIRS, activeMode: 'one_way' })
  const { layout, isShown, mustClosePicker, onPickerChange } = useContainerLayout(props)
  onPickerChange(0, true)
  props.activeMode = 'pair'
  onPickerChange(1, true)
  expect([mustClosePicker(0), mustClosePicker(1), isShown(1)]).toEqual([true, false, false])
  onPickerChange(0, false)
  expect(layout.value.mode).toBe('one_way')
  onPickerChange(1, false)
  expect([layout.value.mode, isShown(0), isShown(1), mustClosePicker(0)]).toEqual(['pair', true, true, false])
})
