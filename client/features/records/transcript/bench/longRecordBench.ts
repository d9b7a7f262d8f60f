/** Opens a short and a long record by turns, and types into the long one and into a lone text area. */
import { createPinia } from 'pinia'
import * as v from 'valibot'
import { createApp, h, nextTick } from 'vue'
import { transTask } from '@shared/service/records'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { paintFrame } from '@/kit/testing/paintFrame'
import { loadLocale, t } from '@/locales'
import TaskDetailView from '../../detail/TaskDetailView.vue'
import { longParagraphs, offlineDetail, storedTask, TITLE } from '../../detail/testing/records'

const answerWith = (paragraphs: number): string =>
  JSON.stringify(storedTask({ paragraphList: longParagraphs(paragraphs) }))

const SHORT = answerWith(50)
const LONG = answerWith(5000)
const TURNS = 15
const KEYS_A_TURN = 20

const median = (values: readonly number[]): number => [...values].sort((a, b) => a - b)[values.length >> 1]!

function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** ms of work from the act until its result is painted. Waiting for the frame doesn't count. */
async function costOf(act: () => void, frames: number): Promise<number> {
  const begin = performance.now()
  act()
  await nextTick()
  // The browser does work of its own after an input, in a task that is waiting by now.
  await nextTask()
  let cost = performance.now() - begin
  for (let frame = 0; frame < frames; frame++) cost += await paintFrame()
  return cost
}

function addHost(): HTMLElement {
  const host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'position: fixed; top: 0; left: 0; width: 872px; height: 650px'
  return host
}

async function openRecord(answer: string) {
  const host = addHost()
  const app = createApp(() => {
    const detail = offlineDetail(v.parse(transTask, JSON.parse(answer)))
    return h(TaskDetailView, { detail, recordTitle: TITLE, mode: 'split' })
  }).use(createPinia())
  const openingMs = await costOf(() => app.mount(host), 2)
  function close(): void {
    app.unmount()
    host.remove()
  }
  return { host, openingMs, close }
}

/** Into the field that has the focus; the command edits as a key does, and raises the same input event. */
async function typeKeys(): Promise<number[]> {
  const field = document.activeElement
  if (!(field instanceof HTMLTextAreaElement)) throw new Error('No field has the focus')
  const costs: number[] = []
  for (let key = 0; key < KEYS_A_TURN; key++) {
    costs.push(await costOf(() => document.execCommand('insertText', false, key % 5 ? 'a' : ' '), 1))
  }
  return costs
}

/** Once the whole record is drawn, as it is by the time that somebody has found what to correct. */
async function typeIntoRecord(host: HTMLElement): Promise<number[]> {
  window.dispatchEvent(new Event('beforeprint'))
  host.querySelector<HTMLElement>(`[aria-label="${t('common.edit')}"]`)!.click()
  await paintFrame()
  await paintFrame()
  return typeKeys()
}

async function typeIntoLoneField(): Promise<number[]> {
  const host = addHost()
  const field = host.appendChild(document.createElement('textarea'))
  field.style.cssText = 'width: 396px; height: 58px; font: 15px/1.6 var(--rv-font)'
  field.value = longParagraphs(1)[0]!.sourceText!
  field.spellcheck = false
  field.focus()
  await paintFrame()
  const costs = await typeKeys()
  host.remove()
  return costs
}

export async function runRecordsBench() {
  await loadLocale('en-US')
  const samples = {
    short: [] as number[],
    long: [] as number[],
    key: [] as number[],
    loneKey: [] as number[],
  }
  for (let turn = 0; turn < TURNS; turn++) {
    // Whichever comes first after other work would pay for cold caches.
    const warmUp = await openRecord(SHORT)
    warmUp.close()
    const short = await openRecord(SHORT)
    short.close()
    const long = await openRecord(LONG)
    samples.key.push(...(await typeIntoRecord(long.host)))
    long.close()
    samples.loneKey.push(...(await typeIntoLoneField()))
    samples.short.push(short.openingMs)
    samples.long.push(long.openingMs)
  }
  return {
    shortMs: median(samples.short),
    longMs: median(samples.long),
    keyMs: median(samples.key),
    loneKeyMs: median(samples.loneKey),
  }
}
