/** What floats beside something on the page: boxes, panels, and the placement of Element Plus's own. */
export { useDismissable } from './dismissal'
export { default as FloatingBox } from './FloatingBox.vue'
export { providePanelTransition } from './panelTransition'
export type { Placement } from './place'
export { FIXED_POPPER_STYLE, getTitleBarHeight } from './poppers'
export { default as PopupPanel } from './PopupPanel.vue'
export { provideFloatingSurface } from './surface'
