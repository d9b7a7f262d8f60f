import { computed, readonly, ref } from 'vue'

/**
 * What the phone shell's dual-pane layout reports. Until a page registers its rail actions with a
 * shell that has such a layout, nothing is active.
 */
const layoutActive = ref(false)
const webControlsActive = ref(false)
const centerOffset = ref(0)
const visibleHeight = ref<number | null>(null)

export const DUO_RAIL_WIDTH = 84

export const duoLayoutActive = readonly(layoutActive)
export const duoWebControlsActive = readonly(webControlsActive)
export const keyboardVisibleHeight = readonly(visibleHeight)
export const duoControlsOnLeft = computed(() => layoutActive.value && centerOffset.value < 0)
