/** Plays a long live transcript in the panels' viewport and, by turns, in an ordinary virtual list. */
import { type Component, createApp, nextTick } from 'vue'
import { sleep } from '@shared/util/time'
import { paintFrame } from '@/kit/testing/paintFrame'
import { createLiveTranscript } from './liveTranscript'
import PlainList from './PlainList.vue'
import SpokenList from './SpokenList.vue'
import ViewportList from './ViewportList.vue'

export { runCorrectionBench } from './correctionBench'

export interface TranscriptBenchOptions {
  /** Paragraphs that are there from the start. */
  readonly paragraphs?: number
  /** For each list. */
  readonly durationMs?: number
}

export interface ListFigures {
  /** ms of work that a result costs, from its arrival until it is painted. Waiting doesn't count. */
  readonly frame: { readonly median: number; readonly p95: number; readonly worst: number }
  /** ms of it until the page's elements stand, in the mean. */
  readonly scriptMs: number
  /** Elements in the page, at most. */
  readonly elements: number
  /** px that the view was away from the end of the text in a painted frame, at most. */
  readonly behindPx: number
}

export interface TranscriptBenchResult {
  readonly viewport: ListFigures
  readonly plainList: ListFigures
}

const RESULT_MS = 50
const RESULTS_A_PARAGRAPH = 10
const TURNS = 4
const WARM_UP_RESULTS = 5

interface Sample {
  readonly scriptMs: number
  readonly frameMs: number
  readonly elements: number
  readonly behindPx: number
}

async function playTurn(list: Component, paragraphs: number, results: number): Promise<Sample[]> {
  const transcript = createLiveTranscript(paragraphs)
  const host = document.createElement('div')
  host.style.cssText =
    'position: fixed; inset: 0 auto auto 0; width: 568px; height: 600px; font: 20px/31px sans-serif'
  document.body.append(host)
  const app = createApp(list, { transcript })
  app.mount(host)
  const view = host.firstElementChild!
  const samples: Sample[] = []
  try {
    for (let count = 1 - WARM_UP_RESULTS; count <= results; count++) {
      const begin = performance.now()
      if (count % RESULTS_A_PARAGRAPH === 0) transcript.beginParagraph()
      else transcript.hearMore()
      await nextTick()
      const scriptMs = performance.now() - begin
      // A list that finds its place only after measuring needs a second frame.
      const frameMs = (await paintFrame()) + (await paintFrame())
      const elements = host.getElementsByTagName('*').length
      const behindPx = view.scrollHeight - view.clientHeight - view.scrollTop
      if (count > 0) samples.push({ scriptMs, frameMs, elements, behindPx })
      await sleep(Math.max(0, begin + RESULT_MS - performance.now()))
    }
  } finally {
    app.unmount()
    host.remove()
  }
  return samples
}

function summarise(samples: readonly Sample[]): ListFigures {
  const costs = samples.map(({ scriptMs, frameMs }) => scriptMs + frameMs).sort((a, b) => a - b)
  const share = (part: number): number => costs[Math.min(costs.length - 1, Math.floor(costs.length * part))]!
  return {
    frame: { median: share(0.5), p95: share(0.95), worst: share(1) },
    scriptMs: samples.reduce((sum, { scriptMs }) => sum + scriptMs, 0) / samples.length,
    elements: Math.max(...samples.map(({ elements }) => elements)),
    behindPx: Math.max(...samples.map(({ behindPx }) => behindPx)),
  }
}

/** The lists take turns, so that a busy machine slows both. */
export async function runTranscriptBench(
  options: TranscriptBenchOptions = {},
): Promise<TranscriptBenchResult> {
  const { paragraphs = 10_000, durationMs = 6000 } = options
  const results = Math.max(1, Math.round(durationMs / RESULT_MS / TURNS))
  const viewport: Sample[] = []
  const plainList: Sample[] = []
  for (let turn = 0; turn < TURNS; turn++) {
    viewport.push(...(await playTurn(ViewportList, paragraphs, results)))
    plainList.push(...(await playTurn(PlainList, paragraphs, results)))
  }
  return { viewport: summarise(viewport), plainList: summarise(plainList) }
}

/** The same list with and without a band that moves over one of the visible sentences. */
export async function runSpokenBandBench(): Promise<{ ours: number; rival: number }> {
  const [paragraphs, results] = [10_000, 40]
  const spoken: Sample[] = []
  const silent: Sample[] = []
  for (let turn = 0; turn < TURNS; turn++) {
    spoken.push(...(await playTurn(SpokenList, paragraphs, results)))
    silent.push(...(await playTurn(ViewportList, paragraphs, results)))
  }
  return { ours: summarise(spoken).frame.median, rival: summarise(silent).frame.median }
}
