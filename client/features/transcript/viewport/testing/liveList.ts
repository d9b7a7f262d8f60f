/** A transcript list as the panels keep it, small enough to be ruled by a test line by line. */
import { createApp, h, reactive, shallowReactive } from 'vue'
import type { SentenceRecord, TranscriptParagraph } from '@/realtime/results'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import TranscriptViewport from '../TranscriptViewport.vue'

const WORDS = 'the crew can start on Wednesday and customs cleared the forty units this morning '

/**
 * `first` turns the word list, so neighbouring rows differ. Past the last word it starts over:
 * `textOf(3, 13)` gives "morning the crew".
 */
export function textOf(words: number, first = 0): string {
  const all = WORDS.trim().split(' ')
  return Array.from({ length: words }, (_, at) => all[(first + at) % all.length]).join(' ')
}

export function sentence(key: string, text: string): SentenceRecord {
  const side = { text, lang: 'en', sentenceEnd: true, startTime: 0, endTime: 0 }
  return { key, segmentIndex: 0, transType: 'en-zh', startTime: 0, endTime: 0, source: side, target: null }
}

/**
 * Needs at least one sentence, since the id comes from the first one's key. Putting another
 * sentence in front therefore changes the id.
 */
export function paragraph(...sentences: SentenceRecord[]): TranscriptParagraph {
  return { id: `p-${sentences[0]!.key}`, startTime: 0, endTime: 0, sentences, totalSourceLength: 0 }
}

/**
 * Lengths repeat as 8, 17, 26, 35 and 44 words, so rows differ in height and a guess of one height
 * for all would be wrong.
 */
export const paragraphs = (count: number, words = (at: number) => 8 + (at % 5) * 9): TranscriptParagraph[] =>
  Array.from({ length: count }, (_, at) => paragraph(sentence(`s${at}`, textOf(words(at), at))))

/** Until the next frame has been painted. What stands then is what people see. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      // Frame callbacks run before the paint, so resolving right there would be too early. The
      // message arrives as a task of its own after it.
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => resolve(), { once: true })
      // A port that is listened to with `addEventListener` delivers nothing until it is started.
      port1.start()
      port2.postMessage(null)
    })
  })
}

export type LiveList = ReturnType<typeof mountList>

export function mountList(items: TranscriptParagraph[], options: { follow?: boolean; height?: number } = {}) {
  const host = document.createElement('div')
  // Fixed width and line height keep the layout steady: each line of text adds 31px.
  host.style.cssText = `width: 500px; height: ${options.height ?? 600}px; font: 20px/31px sans-serif`
  document.body.append(host)
  // Shallow, so edits inside `items` go unnoticed by Vue until `version` changes, which is why
  // `change` raises it last.
  const state = shallowReactive({ items, version: 1, generation: 1, follow: options.follow ?? true })
  const events = reactive({ away: 0, hasSelection: false, reveals: [] as unknown[] })
  let viewport: InstanceType<typeof TranscriptViewport> | null = null
  const app = createApp({
    render: () =>
      h(
        TranscriptViewport,
        {
          ...state,
          // Vue calls this with null when the component goes, so the instance is handed out
          // through a function and not as a value.
          ref: (instance: unknown) => (viewport = instance as typeof viewport),
          onUserScrollAway: () => (events.away += 1),
          onSelectionChange: (hasSelection: boolean) => (events.hasSelection = hasSelection),
          onHistoricalReveal: (details: unknown) => events.reveals.push(details),
        },
        {
          default: ({ paragraph }: { paragraph: TranscriptParagraph }) =>
            h(
              'p',
              {
                style: 'padding-bottom: 20px',
                // Spoken text measures itself as soon as it is drawn, before the list has settled.
                onVnodeMounted: ({ el }) => void (el as HTMLElement).getClientRects(),
              },
              paragraph.sentences.map(({ key, source }) =>
                h('span', { 'data-anchor': key }, `${source!.text} `),
              ),
            ),
          empty: () => h('p', 'Nothing yet'),
        },
      ),
  })
  app.mount(host)
  const view = host.querySelector<HTMLElement>('.transcript-viewport')!
  return {
    host,
    view,
    state,
    events,
    /** What the host may call. */
    viewport: () => viewport,
    unmount(): void {
      app.unmount()
      host.remove()
    },
    /** Changes the list the way live text does: in place, with a new version. */
    change(edit: (list: TranscriptParagraph[]) => void, rebuilt = false): void {
      // A rebuilt list is a new array with a new generation; otherwise the same array is edited.
      // Vue draws after the current code has run, so a test has to wait before it looks at the
      // page.
      const list = rebuilt ? [...state.items] : state.items
      edit(list)
      if (rebuilt) Object.assign(state, { items: list, generation: state.generation + 1 })
      state.version += 1
    },
    rows: (): HTMLElement[] => [...view.querySelectorAll<HTMLElement>('[data-paragraph-id]')],
    /** A wheel, and the movement that the browser makes of it. */
    wheel(distance: number): void {
      // A scripted wheel event does not scroll, so the position is set by hand. The event goes
      // first because listeners must know of the input before the view moves.
      view.dispatchEvent(new WheelEvent('wheel', { deltaY: distance }))
      view.scrollTop += distance
    },
    distanceToEnd: (): number => view.scrollHeight - view.clientHeight - view.scrollTop,
    /** The first character that can be read, wherever later changes take it. */
    topCharacter() {
      // Spaces are passed over, and so is a character with no more than half its height below the
      // view's upper edge: one of 24px needs more than 12px there.
      for (const mark of view.querySelectorAll('[data-anchor]')) {
        const text = mark.firstChild as Text
        for (let at = 0; at < text.length; at++) {
          const box = boxOf(text, at)
          if (text.data[at] === ' ' || box.bottom - view.getBoundingClientRect().top <= box.height / 2)
            continue
          const name = mark.getAttribute('data-anchor')!
          // Looks the sentence up again at each call, since its row may have been drawn anew. The
          // character is found by its index, so text before it in the sentence must not change,
          // and the call throws while the sentence is not in the page.
          return { name, top: () => boxOf(findText(view, name), at).top - view.getBoundingClientRect().top }
        }
      }
      throw new Error('No text in view')
    },
  }
}

const findText = (view: HTMLElement, name: string): Text =>
  view.querySelector(`[data-anchor="${name}"]`)!.firstChild as Text

/**
 * An element's box would cover the whole sentence, so a range around one character is measured.
 * `at` must be below the text's length, or `setEnd` throws.
 */
function boxOf(text: Text, at: number): DOMRect {
  const range = document.createRange()
  range.setStart(text, at)
  range.setEnd(text, at + 1)
  return range.getBoundingClientRect()
}
