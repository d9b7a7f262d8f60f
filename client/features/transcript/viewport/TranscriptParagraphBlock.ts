import {
  defineComponent,
  h,
  inject,
  onBeforeUnmount,
  onMounted,
  type PropType,
  shallowRef,
  type Slot,
} from 'vue'
import { freezeWhileBackground } from '@/core/platform'
import type { TranscriptParagraph } from '@/realtime/results'
import { ROW_SIZES } from './useTranscriptViewport'

/**
 * One row of the transcript. It is drawn again when its paragraph is another object or when something
 * changed that its content reads; new text further down doesn't touch it.
 */
export const TranscriptParagraphBlock = defineComponent({
  name: 'TranscriptParagraphBlock',
  props: {
    paragraph: { type: Object as PropType<TranscriptParagraph>, required: true },
    row: { type: Number, required: true },
    /** Stands for rows that are left out before it. */
    gap: { type: Number, required: true },
    content: { type: Function as PropType<Slot>, default: undefined },
  },
  setup(props) {
    const element = shallowRef<HTMLElement | null>(null)
    const sizes = inject(ROW_SIZES)
    onMounted(() => sizes?.observe(element.value!))
    onBeforeUnmount(() => sizes?.unobserve(element.value!))

    const content = freezeWhileBackground(() => props.content?.({ paragraph: props.paragraph }))
    return () =>
      h(
        'div',
        {
          ref: element,
          class: 'transcript-row',
          style: props.gap > 0 ? { marginTop: `${props.gap}px` } : undefined,
          'data-transcript-row': props.row,
          'data-paragraph-id': props.paragraph.id,
        },
        content.value,
      )
  },
})
