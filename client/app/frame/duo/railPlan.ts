/** How the actions of the rail are grouped, and how much room each group asks for. */
import type { DuoAction } from '@/kit'

const CONTROLS = ['start', 'pause', 'resume', 'stop', 'close', 'call-mute', 'call-hangup']
const CAPSULE = ['mode', 'share', 'profile']
/** The choice of a mode is three buttons. */
const MODE_SLOTS = 3

const LEAST_SLOT_PX = 32
const COMPACT_GAP_PX = 5
const GAP_PX = 10
const CAPSULE_INSET_PX = 5
const DIVIDER_GAP_PX = 4

export interface RailPlan {
  controls: DuoAction[]
  tools: DuoAction[]
  capsule: DuoAction[]
  /** A line between the modes and sharing. */
  hasDivider: boolean
  isPaired: boolean
  slots: number
  secondarySlots: number
  gapPx: number
  secondaryLeastPx: number
  primaryGaps: number
  toolGaps: number
  capsuleInsetPx: number
  dividerPx: number
}

export function planRail(actions: readonly DuoAction[]): RailPlan {
  const controls = actions.filter(({ id }) => CONTROLS.includes(id))
  const capsule = actions.filter(({ id }) => CAPSULE.includes(id))
  const tools = actions.filter(({ id }) => !CONTROLS.includes(id) && !CAPSULE.includes(id))
  const holds = (wanted: string): boolean => capsule.some(({ id }) => id === wanted)

  const capsuleSlots = capsule.length + (holds('mode') ? MODE_SLOTS - 1 : 0)
  const secondarySlots = tools.length + capsuleSlots
  const hasDivider = holds('mode') && holds('share')
  /** A group that is followed by another has a gap after its last member too. */
  const gapsOf = (group: DuoAction[], isFollowed: boolean): number =>
    isFollowed ? group.length : Math.max(0, group.length - 1)

  return {
    controls,
    tools,
    capsule,
    hasDivider,
    isPaired: controls.length === 2,
    slots: Math.max(1, controls.length + secondarySlots),
    secondarySlots,
    gapPx: secondarySlots > 0 ? COMPACT_GAP_PX : GAP_PX,
    secondaryLeastPx: secondarySlots > 0 ? LEAST_SLOT_PX : 0,
    primaryGaps: gapsOf(controls, secondarySlots > 0),
    toolGaps: gapsOf(tools, capsuleSlots > 0),
    capsuleInsetPx: capsuleSlots > 0 ? 2 * CAPSULE_INSET_PX : 0,
    dividerPx: hasDivider ? 2 * DIVIDER_GAP_PX + 1 : 0,
  }
}
