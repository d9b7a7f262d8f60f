import { computed, defineComponent, h, inject, type InjectionKey, type VNodeChild } from 'vue'
import { buildPinyinSegments } from './pinyin'
import './pinyin.css'

/** Marks the readings, which don't belong to the text that people copy. */
export const PINYIN_ANNOTATION = 'data-pinyin-annotation'

/** Whether a text stands in the page only to be copied, without readings, which take long to lay out. */
export const IS_COPIED: InjectionKey<() => boolean> = Symbol('isCopied')

/** A text, with pinyin above its Chinese characters where that is wanted. */
export const ChinesePinyinText = defineComponent({
  name: 'ChinesePinyinText',
  props: {
    text: { type: String, default: '' },
    lang: { type: String, default: '' },
    enabled: Boolean,
    finalized: Boolean,
  },
  setup(props) {
    const isCopied = inject(IS_COPIED, () => false)
    const segments = computed(() =>
      buildPinyinSegments(props.text, props.lang, props.enabled && !isCopied(), props.finalized),
    )
    return (): VNodeChild => {
      if (!segments.value.some((segment) => segment.reading !== undefined)) return props.text
      return h(
        'span',
        { class: 'pinyin-text' },
        segments.value.map(({ text, reading }) =>
          reading === undefined
            ? text
            : h('ruby', [text, h('rt', { [PINYIN_ANNOTATION]: '', 'aria-hidden': 'true' }, reading)]),
        ),
      )
    }
  },
})
