/** The presentation guide's pictures, as layers on a frame. Boxes are in percent of the frame, which clips. */
import type { MessageKey } from '@/locales'
import { guidePicture } from './pictures'
import ARROW from './pictures/guide-arrow.svg'
import TEXTURE from './pictures/visual-texture.svg'

export { TEXTURE }

/**
 * A box may begin below 0 or end beyond 100, and so shows only part of its picture. In step 1 a
 * left of -36.01 and a width of 125.37 put the right edge at 89.36. The labels leave the height
 * out.
 */
export interface Box {
  left: number
  top: number
  width: number
  height?: number
}
export interface VisualLayer extends Box {
  src: string
  /** In px at the frame's full width. */
  radius?: number
  /**
   * Set for the audience picture of step 6, whose top of 16.9 and height of 83.1 add up to 100, so
   * its lower edge lies on the frame's.
   */
  onlyTopCorners?: boolean
  shadow?: boolean
}
export interface PresentationStep {
  descriptionKey: MessageKey
  accentKey?: MessageKey
  visualLayers: VisualLayer[]
  visualAnnotations?: (Box & { src: string; rotation: number })[]
  visualLabels?: (Box & { key: MessageKey })[]
}

/**
 * A radius brings the shadow with it, as both are spread in together. Without one, or with 0,
 * neither key is added.
 */
const layer = (
  name: string,
  [left, top, width, height]: [number, number, number, number],
  radius?: number,
) => ({
  src: guidePicture(name),
  left,
  top,
  width,
  height,
  ...(radius && { radius, shadow: true }),
})
/**
 * Gives an array of one, so that a step can take it as its annotations directly.
 */
const arrow = (left: number, top: number, rotation = 0) => [
  { src: ARROW, left, top, width: 4.89, height: 3.46, rotation },
]

/**
 * In step 5 the desktop picture ends at -135.45 + 185.45 = 50 and the phone begins at 53.36, so
 * the two don't overlap.
 */
export const PRESENTATION_STEPS: readonly PresentationStep[] = [
  {
    descriptionKey: 'speechShare.guide.step1',
    accentKey: 'speechShare.guide.step1SuitableFor',
    visualLayers: [layer('step-01-intro', [-36.01, 11.03, 125.37, 124.83], 16)],
    visualAnnotations: arrow(77.3, 10, -60),
  },
  {
    descriptionKey: 'speechShare.guide.step2',
    visualLayers: [layer('step-02-start', [9.33, 17.24, 125.37, 124.83], 16)],
    visualAnnotations: arrow(73.51, 33.1, 90),
  },
  {
    descriptionKey: 'speechShare.guide.step3',
    visualLayers: [layer('step-03-enable', [-18.47, -28.28, 136.94, 156.55])],
  },
  {
    descriptionKey: 'speechShare.guide.step4',
    visualLayers: [layer('step-04-language', [-4.85, -12.76, 109.7, 125.52])],
  },
  {
    descriptionKey: 'speechShare.guide.step5',
    visualLayers: [
      layer('step-05-desktop', [-135.45, 14.48, 185.45, 171.03], 8),
      layer('step-05-phone', [53.36, 14.14, 41.42, 98.62], 8),
    ],
    visualAnnotations: arrow(35.5, 36, 41.41),
  },
  {
    descriptionKey: 'speechShare.guide.step6',
    visualLayers: [
      layer('step-06-host', [5.22, 26.21, 90.3, 86.55], 8),
      { ...layer('step-06-audience', [66.6, 16.9, 30.04, 83.1], 8), onlyTopCorners: true },
    ],
    visualLabels: [
      { key: 'speechShare.guide.hostPerspective', left: 5.22, top: 15.17, width: 58 },
      { key: 'speechShare.guide.audiencePerspective', left: 66.6, top: 6.21, width: 30.04 },
    ],
  },
  {
    descriptionKey: 'speechShare.guide.step7',
    visualLayers: [layer('step-07-end', [-12.87, -22.07, 125.93, 144.14])],
    visualAnnotations: arrow(68.5, 83.8),
  },
]
