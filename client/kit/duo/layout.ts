/**
 * The dual-pane layout of the phone shell. The shell leaves a strip beside the page, in which the page
 * draws its own controls; what it reports is mirrored here and written onto the document for styles.
 */
import { computed, shallowRef } from 'vue'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'

/** A report of the shell. */
export interface DuoLayoutState {
  active: boolean
  /** Where the middle of the two panes lies, in px beside the middle of the page; negative with the rail on the left. */
  centerOffset?: number
  hinge?: string
  barTopInset?: number
  barBottomInset?: number
  horizontalSizeClass?: number
  verticalSizeClass?: number
  keyboardVisibleHeight?: number
}

/** 1 is compact, 2 regular. */
export type SizeClass = 1 | 2

export const DUO_RAIL_WIDTH = 84

const BODY_CLASS = {
  unfoldedPortrait: 'duo-unfolded-portrait',
  webControls: 'duo-web-controls',
  railLeft: 'duo-web-left',
}
const STYLE_VARIABLES = ['--duo-center-offset', '--duo-bar-top-inset', '--duo-bar-bottom-inset'] as const

const INACTIVE = {
  active: false,
  drawsRail: false,
  centerOffset: 0,
  hinge: undefined as string | undefined,
  horizontalSizeClass: null as SizeClass | null,
  verticalSizeClass: null as SizeClass | null,
  keyboardVisibleHeight: null as number | null,
}
const layout = shallowRef(INACTIVE)

export const duoLayoutActive = computed(() => layout.value.active)
export const horizontalSizeClass = computed(() => layout.value.horizontalSizeClass)
export const verticalSizeClass = computed(() => layout.value.verticalSizeClass)
/** Height that the on-screen keyboard leaves free, in px, where the shell tells it. */
export const keyboardVisibleHeight = computed(() => layout.value.keyboardVisibleHeight)
export const duoControlsOnLeft = computed(() => layout.value.active && layout.value.centerOffset < 0)
export const duoHingeOpen = computed(() => ['open', 'partial'].includes(layout.value.hinge ?? ''))
export const duoUnfoldedPortrait = computed(() => !layout.value.active && duoHingeOpen.value)
/** The page draws the rail with its controls. */
export const duoWebControlsActive = computed(() => layout.value.drawsRail)

const toSizeClass = (value: unknown): SizeClass | null => (value === 1 || value === 2 ? value : null)
const toHeight = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null

function markDocument(): void {
  const { classList } = document.body
  classList.toggle(BODY_CLASS.unfoldedPortrait, duoUnfoldedPortrait.value)
  classList.toggle(BODY_CLASS.webControls, duoWebControlsActive.value)
  classList.toggle(BODY_CLASS.railLeft, duoWebControlsActive.value && duoControlsOnLeft.value)
}

export function applyDuoLayout(report: DuoLayoutState): void {
  const isAdaptive = isNativeFeatureSupported(NATIVE_FEATURE.IOS_ADAPTIVE_LAYOUT)
  const { active, centerOffset = 0, hinge, barTopInset = 0, barBottomInset = 0 } = report
  layout.value = {
    active,
    drawsRail: active && isNativeFeatureSupported(NATIVE_FEATURE.IOS_DUO_WEB_CONTROLS),
    centerOffset,
    hinge,
    horizontalSizeClass: isAdaptive ? toSizeClass(report.horizontalSizeClass) : null,
    verticalSizeClass: isAdaptive ? toSizeClass(report.verticalSizeClass) : null,
    keyboardVisibleHeight: isAdaptive ? toHeight(report.keyboardVisibleHeight) : null,
  }
  markDocument()
  const values = [centerOffset, barTopInset, barBottomInset]
  STYLE_VARIABLES.forEach((name, at) =>
    document.documentElement.style.setProperty(name, `${active ? values[at]! : 0}px`),
  )
}

export function resetDuoLayout(): void {
  layout.value = INACTIVE
  markDocument()
  for (const name of STYLE_VARIABLES) document.documentElement.style.removeProperty(name)
}
