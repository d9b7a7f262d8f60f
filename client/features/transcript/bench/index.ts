/** Plays a long live transcript in the panels' viewport and, by turns, in an ordinary virtual list. */
import { type Component, createApp, nextTick } from 'vue'
import { sleep } from '@shared/util/time'
import { paintFrame } from '@/kit/testing/paintFrame'
import { createLiveTranscript } from './liveTranscript'
import PlainList from './PlainList.vue'
import SpokenList from './SpokenList.vue'
import ViewportList from './ViewportList.vue'

export { runCorrectionBench } from './correctionBench'

export interface ListFigures {
  /** ms of work that a result costs, from its arrival until it is painted. Waiting doesn't count. */
  readonly frame: { readonly median: number; readonly slowestOfTwenty: number }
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
const RESULTS_A_TURN = 20
const TURNS = 9
const PARAGRAPHS = 10_000
const WARM_UP_RESULTS = 5

interface Sample {
  readonly scriptMs: number
  readonly frameMs: number
  readonly elements: number
  readonly behindPx: number
}

const median = (values: readonly number[]): number => [...values].sort((a, b) => a - b)[values.length >> 1]!

async function playTurn(list: Component): Promise<Sample[]> {
  const transcript = createLiveTranscript(PARAGRAPHS)
  const host = document.createElement('div')
  host.style.cssText =
    'position: fixed; inset: 0 auto auto 0; width: 568px; height: 600px; font: 20px/31px sans-serif'
  document.body.append(host)
  const app = createApp(list, { transcript })
  app.mount(host)
  const view = host.firstElementChild!
  const samples: Sample[] = []
  try {
    for (let count = 1 - WARM_UP_RESULTS; count <= RESULTS_A_TURN; count++) {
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

function summarise(turns: readonly Sample[][]): ListFigures {
  const samples = turns.flat()
  const costOf = ({ scriptMs, frameMs }: Sample): number => scriptMs + frameMs
  return {
    frame: {
      median: median(samples.map(costOf)),
      // Of the calmest turn: what the list itself does slowly is in every one, a busy moment of the machine isn't.
      slowestOfTwenty: Math.min(...turns.map((turn) => Math.max(...turn.map(costOf)))),
    },
    scriptMs: samples.reduce((sum, { scriptMs }) => sum + scriptMs, 0) / samples.length,
    elements: Math.max(...samples.map(({ elements }) => elements)),
    behindPx: Math.max(...samples.map(({ behindPx }) => behindPx)),
  }
}

/** Both lists take turns, so that a busy machine slows both. */
async function compare(one: Component, other: Component): Promise<[ListFigures, ListFigures]> {
  const turns: [Sample[][], Sample[][]] = [[], []]
  for (let turn = 0; turn < TURNS; turn++) {
    turns[0].push(await playTurn(one))
    turns[1].push(await playTurn(other))
  }
  return [summarise(turns[0]), summarise(turns[1])]
}

export async function runTranscriptBench(): Promise<TranscriptBenchResult> {
  const [viewport, plainList] = await compare(ViewportList, PlainList)
  return { viewport, plainList }
}

/** The same list with and without a band that moves over one of the visible sentences. */
export async function runSpokenBandBench(): Promise<{ ours: number; rival: number }> {
  const [spoken, silent] = await compare(SpokenList, ViewportList)
  return { ours: spoken.frame.median, rival: silent.frame.median }
}
