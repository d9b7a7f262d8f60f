/** The same transcript in the panels' own viewport, and in an ordinary virtual list. */
import { useVirtualizer } from '@tanstack/vue-virtual'
import { type Component, computed, defineComponent, h, nextTick, onMounted, shallowRef, watch } from 'vue'
import type { TranscriptParagraph } from '@/realtime/launch'
import { createIncrementalParagraphBuilder, createParagraphRevealFilter } from '../paragraphs'
import { TranscriptViewport } from '../viewport'
import type { LiveTranscript } from './liveTranscript'

/**
 * Draws a paragraph in both lists, so that they differ in how they place rows and not in what a
 * row costs. Each sentence needs both a source and a target, and the first one sets the language
 * of the whole line.
 */
const BenchParagraph = defineComponent({
  props: { paragraph: { type: Object as () => TranscriptParagraph, required: true } },
  setup: (props) => () => [
    h('div', { class: 'paragraph-head' }, h('time', String(props.paragraph.startTime))),
    ...(['source', 'target'] as const).map((name) =>
      h(
        'p',
        { class: `${name}-text`, lang: props.paragraph.sentences[0]![name]!.lang, dir: 'ltr' },
        props.paragraph.sentences.map((sentence) =>
          h('span', { 'data-anchor': `${name}:${sentence.key}` }, sentence[name]!.text),
        ),
      ),
    ),
  ],
})

function useParagraphs({ sentences }: LiveTranscript) {
  // Made once for each list and kept outside the computed, so that the builder, the filter and the
  // map of ids last from one evaluation to the next.
  const build = createIncrementalParagraphBuilder()
  const filter = createParagraphRevealFilter()
  const paragraphIdMap = new Map<string, string>()
  return computed(() =>
    filter(build({ sentenceList: sentences, langPair: 'en-de', paragraphIdMap }), 'all', () => true),
  )
}

export const createViewportList = (transcript: LiveTranscript): Component =>
  defineComponent(() => {
    const shown = useParagraphs(transcript)
    return () => {
      // Read inside the render function, so that a change of the paragraphs draws the list again.
      const { paragraphs, version, generation } = shown.value
      return h(
        TranscriptViewport,
        { items: paragraphs, version, generation, follow: true },
        { default: (row: { paragraph: TranscriptParagraph }) => h(BenchParagraph, row) },
      )
    }
  })

/** Set up by the book: measured rows, and a jump to the last one after each change. */
export const createPlainList = (transcript: LiveTranscript): Component =>
  defineComponent(() => {
    const shown = useParagraphs(transcript)
    const view = shallowRef<HTMLElement | null>(null)
    const list = useVirtualizer(
      computed(() => ({
        count: shown.value.paragraphs.length,
        getScrollElement: () => view.value,
        // A guess for rows that haven't been measured: a hundred of them add 9600 px to the total
        // height until their real heights are known.
        estimateSize: () => 96,
        // Measured sizes are remembered by paragraph id rather than by row number.
        getItemKey: (row: number) => shown.value.paragraphs[row]!.id,
        overscan: 5,
      })),
    )
    const follow = (): void => list.value.scrollToIndex(shown.value.paragraphs.length - 1, { align: 'end' })
    onMounted(follow)
    // Waits for the tick, so that the page already has the new row and the new height when the
    // list jumps.
    watch(
      () => shown.value.version,
      () => void nextTick(follow),
    )
    // Vue calls a function ref with null when the element goes away, hence the check. The
    // virtualizer learns from the data-index attribute which row it measures.
    const measure = (element: unknown): void => {
      if (element instanceof HTMLElement) list.value.measureElement(element)
    }
    // The inner box has the height of all rows, so that the scrollbar fits, while the rendered
    // rows lie in it at their own offsets. Scroll anchoring is off, or the browser would shift the
    // view as well when heights change.
    return () =>
      h('div', { ref: view, style: 'height: 100%; overflow: auto; overflow-anchor: none' }, [
        h(
          'div',
          { style: `position: relative; height: ${list.value.getTotalSize()}px` },
          list.value.getVirtualItems().map(({ key, index, start }) =>
            h(
              'div',
              {
                key: String(key),
                ref: measure,
                class: 'transcript-row',
                'data-index': index,
                style: `position: absolute; inset: 0 0 auto; transform: translateY(${start}px)`,
              },
              h(BenchParagraph, { paragraph: shown.value.paragraphs[index]! }),
            ),
          ),
        ),
      ])
  })
