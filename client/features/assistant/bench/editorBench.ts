/** What a key press in the editor costs the interface thread, up to and including its frame. */
import { createPinia, disposePinia } from 'pinia'
import { createApp } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { loadLocale } from '@/locales'
import { useAiConfigStore } from '../config/store'
import AIAssistantModal from '../editor/AIAssistantModal.vue'

const TAGS = 1000
const PRESSES = 60
const ROUNDS = 3
const WARM_UP_FRAMES = 30
const FIRST_IDEOGRAPH = 0x4e00

/** Resolves when the next frame has been laid out and painted, with the time that this work took. */
const nextPaint = (): Promise<number> =>
  new Promise((resolve) =>
    requestAnimationFrame(() => {
      const begin = performance.now()
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => resolve(performance.now() - begin))
      port1.start()
      port2.postMessage(null)
    }),
  )

async function pressKey(): Promise<number> {
  const begin = performance.now()
  // Goes the way of a real key through the browser's editing, which a changed value would not.
  document.execCommand('insertText', false, 'a')
  await Promise.resolve()
  return performance.now() - begin + (await nextPaint())
}

/** ms a key. The mean of the middle half: browsers round the clock too coarsely for a median. */
async function measureTyping(tagCount: number): Promise<number> {
  const pinia = createPinia()
  const app = createApp(AIAssistantModal, { modelValue: true }).use(pinia)
  app.mount(document.body.appendChild(document.createElement('div')))
  const words = Array.from({ length: tagCount }, (_, at) => String.fromCodePoint(FIRST_IDEOGRAPH + at))
  const config = useAiConfigStore()
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) {
    await nextPaint()
    if (frame === 0) config.applyKeywords({ keywords: words.join(',') })
  }
  config.keywordLearningLoaded = true
  const field = document.querySelector<HTMLInputElement>('.tag-field > input')!
  field.focus()
  const times: number[] = []
  for (let press = 0; press < PRESSES; press++) times.push(await pressKey())
  if (field.value.length !== PRESSES || document.querySelectorAll('.field-tag').length !== tagCount) {
    throw new Error('The editor did not show the tags or take the keys')
  }
  app.unmount()
  disposePinia(pinia)
  const middle = times.toSorted((a, b) => a - b).slice(PRESSES / 4, -PRESSES / 4)
  return middle.reduce((sum, time) => sum + time) / middle.length
}

export async function runEditorBench(): Promise<{ full: number; empty: number }> {
  await loadLocale()
  const best = { full: Infinity, empty: Infinity }
  for (let round = 0; round < ROUNDS; round++) {
    best.empty = Math.min(best.empty, await measureTyping(0))
    best.full = Math.min(best.full, await measureTyping(TAGS))
  }
  return best
}
