/** The paragraphs of one panel, and what each of its panes shows of them. */
import { computed, type ComputedRef, watch } from 'vue'
import { freezeWhileBackground } from '@/core/platform'
import { useTransRecordStore } from '@/realtime/task'
import { createIncrementalParagraphBuilder } from '../paragraphs/paragraphBuilder'
import { createParagraphRevealFilter, type RevealFilterResult } from '../paragraphs/revealFilter'
import { oncePerFrame } from './oncePerFrame'
import { hasShownText, type TextSelection } from './paragraphText'
import type { PanelState } from './usePanelState'

/** One pane alone, or originals and translations apart. */
export type PaneName = 'mixed' | 'source' | 'target'

export interface PaneContent {
  readonly selection: ComputedRef<TextSelection>
  readonly shown: ComputedRef<RevealFilterResult>
}

/**
 * The split panes have fixed modes and don't look at the panel's display mode.
 */
const SPLIT_MODES = { source: 'original-only', target: 'translation-only' } as const

export function usePanelParagraphs(panel: PanelState): Readonly<Record<PaneName, PaneContent>> {
  const task = useTransRecordStore()
  const { transcript } = panel
  const buildParagraphs = createIncrementalParagraphBuilder()
  // Handed to the builder with every call. The builder groups everything afresh when it gets
  // another map, so this one is emptied and never replaced.
  const paragraphIdMap = new Map<string, string>()
  const resets: (() => void)[] = [buildParagraphs.reset]

  // The builder changes its array of paragraphs in place but returns a new result object for every
  // change. Depend on the result: a comparison of the arrays alone would miss most updates.
  const newest = freezeWhileBackground(() =>
    buildParagraphs({
      sentenceList: transcript.sentenceList,
      langPair: panel.panelPair.value,
      isSingleChannel: panel.isSingle.value,
      paragraphIdMap,
      segmentationMode: transcript.transcriptSegmentationMode,
      diarizationEnabled: panel.hasSpeakerLabels.value,
      segmentationPolicy: transcript.paragraphSegmentationPolicy,
    }),
  )
  const paragraphs = oncePerFrame(() => newest.value)

  function createPane(name: PaneName): PaneContent {
    // A filter for each pane, because the panes show different text of the same paragraphs. Its
    // reset joins the builder's, so that a new transcript clears them together.
    const filter = createParagraphRevealFilter()
    resets.push(filter.reset)
    const selection = computed<TextSelection>(() => {
      const mode = panel.displayMode.value
      // The 'mixed' pane follows the panel's display mode, except that 'split' becomes 'mixed'.
      // Audience languages are given only for multi-target tasks; null otherwise.
      return {
        mode: name !== 'mixed' ? SPLIT_MODES[name] : mode === 'split' ? 'mixed' : mode,
        audienceLangs: panel.isMultiTarget.value ? panel.audienceLangs.value : null,
        mainLang: task.normalizedSpeechShareMainTargetLang,
      }
    })
    // The selection is a new object whenever it is worked out again. As a string, two selections
    // with the same content are equal.
    const shown = computed(() =>
      filter(paragraphs.value, JSON.stringify(selection.value), (paragraph) =>
        hasShownText(paragraph, selection.value),
      ),
    )
    return { selection, shown }
  }
  // All three are set up at once, but computed values are lazy: a pane that nobody reads filters
  // nothing.
  const panes = { mixed: createPane('mixed'), source: createPane('source'), target: createPane('target') }

  // Before anything is worked out from the new list.
  watch(
    () => transcript.sentenceList,
    () => {
      // Runs for another list object only. Sentences pushed into the same list leave the ids and
      // the filters' state alone.
      paragraphIdMap.clear()
      for (const reset of resets) reset()
    },
    { flush: 'sync' },
  )
  return panes
}
