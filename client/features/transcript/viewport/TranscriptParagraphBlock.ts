import {
  defineComponent,
  h,
  inject,
  onBeforeUnmount,
  onMounted,
  type PropType,
  provide,
  shallowRef,
  type Slot,
} from 'vue'
import { freezeWhileBackground } from '@/core/platform'
import type { TranscriptParagraph } from '@/realtime/results'
import { IS_COPIED } from '../text/ChinesePinyinText'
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
    /** Where it lies while it is far from the view. */
    top: { type: Number as PropType<number | null>, default: null },
    isCopied: Boolean,
    content: { type: Function as PropType<Slot>, default: undefined },
  },
  setup(props) {
    const element = shallowRef<HTMLElement | null>(null)
    const sizes = inject(ROW_SIZES)
    provide(IS_COPIED, () => props.isCopied)
    onMounted(() => sizes?.observe(element.value!))
    onBeforeUnmount(() => sizes?.unobserve(element.value!))

    const content = freezeWhileBackground(() => props.content?.({ paragraph: props.paragraph }))
    return () =>
      h(
        'div',
        {
          ref: element,
          class: 'transcript-row',
          style: props.top === null ? undefined : { position: 'absolute', top: `${props.top}px` },
          'data-transcript-row': props.row,
          'data-paragraph-id': props.paragraph.id,
        },
        content.value,
      )
  },
})
