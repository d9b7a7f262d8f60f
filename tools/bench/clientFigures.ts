/** What the client's own measurements say, as lines of the table. */
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { BenchPages } from './benchPage'
import type { Figure } from './figure'

/** Node's half of the measurement of sound lies beside the page's, and is found by its path like that. */
const UPLINK_SERVER = 'client/realtime/line/bench/uplinkBenchServer.ts'

/**
 * The path of the import below is computed, so TypeScript gives its result the type any. Nothing
 * checks this shape when the program runs; it has to be kept in step with the server by hand.
 */
interface UplinkServer {
  socketUrl: string
  close(): Promise<void>
}

/**
 * Two delays of the same run. They stay together as a pair, because middleOf judges a run by their
 * ratio.
 */
export interface Comparison {
  ours: number
  bare: number
}
/**
 * One run of the uplink bench yields two such pairs, one for each state of the page, and
 * measureSound takes just the medians from them.
 */
type UplinkRun = Record<'idlePage' | 'renderingPage', Record<'ours' | 'bare', { median: number }>>

const UPLINK_RATIO = 1.2
/** Measured frames in each part; one takes 128 ms. */
const FRAMES = 60

/**
 * The path is resolved against the working directory, so the bench has to be started from the root
 * of the repository. It becomes a file URL because import does not take a Windows path with a
 * drive letter. Whoever calls this owns the server and has to close it.
 */
export async function startUplinkServer(): Promise<UplinkServer> {
  const { startUplinkBenchServer } = await import(pathToFileURL(resolve(UPLINK_SERVER)).href)
  return startUplinkBenchServer()
}

/** Delays under a millisecond differ from run to run, and one disturbed run says nothing. */
export const SOUND_RUNS = 3

/**
 * Sorts by the ratio of the two delays, not by either delay, and returns a whole run rather than a
 * median of each side. Ratios of 1.3, 1.0 and 1.1 are sorted to 1.0, 1.1, 1.3, and index floor(3 /
 * 2) = 1 picks the run with 1.1. The list must not be empty, or the result is undefined despite
 * the type. toSorted leaves the caller's array as it was.
 */
export const middleOf = (runs: Comparison[]): Comparison =>
  runs.toSorted((a, b) => a.ours / a.bare - b.ours / b.bare)[Math.floor(runs.length / 2)]!

export async function measureSound(pages: BenchPages): Promise<Figure[]> {
  const server = await startUplinkServer()
  const options = { socketUrl: server.socketUrl, frames: FRAMES }
  // The keys become the ends of the row labels, and the rows appear in the order written here,
  // since Object.entries keeps the insertion order of such keys.
  const runs: Record<string, Comparison[]> = { 'quiet page': [], 'rendering page': [], 'model 1.0': [] }
  try {
    // Every round measures all three cases before the next begins. A disturbance of the machine
    // then tends to spoil one round of each case, which the middle run can absorb, rather than all
    // rounds of one case.
    for (let run = 0; run < SOUND_RUNS; run++) {
      const { idlePage, renderingPage } = await pages.run<UplinkRun>('uplink', 'runUplinkBench', options)
      runs['quiet page']!.push({ ours: idlePage.ours.median, bare: idlePage.bare.median })
      runs['rendering page']!.push({ ours: renderingPage.ours.median, bare: renderingPage.bare.median })
      runs['model 1.0']!.push(await pages.run<Comparison>('directSocket', 'runDirectSocketBench', options))
    }
  } finally {
    await server.close()
  }
  // Reached only if every run succeeded: after an error the finally block closes the server and
  // the error goes on to the caller, without a partial table.
  return Object.entries(runs).map(([where, measured]) => {
    const { ours, bare } = middleOf(measured)
    return {
      what: `Sound, from the finished frame to the service: ${where}`,
      unit: 'ms',
      ours,
      rival: bare,
      aim: { ratio: UPLINK_RATIO },
    }
  })
}

/**
 * The page fills this in for our list and for the plain one alike, which lets one reader function
 * serve both.
 */
interface ListFigures {
  frame: { median: number; slowestOfTwenty: number }
  elements: number
}

export async function measureTranscript(pages: BenchPages): Promise<Figure[]> {
  const { viewport, plainList } = await pages.run<Record<'viewport' | 'plainList', ListFigures>>(
    'transcript',
    'runTranscriptBench',
  )
  // Applies the same reader to both lists, so a row cannot set one measure of ours against a
  // different one of the rival. With an aim of 1, our list may be no slower or larger than the
  // plain one, apart from the scatter that the table allows.
  const compare = (what: string, unit: string, read: (list: ListFigures) => number): Figure => ({
    what: `Transcript of 10,000 paragraphs: ${what}`,
    unit,
    ours: read(viewport),
    rival: read(plainList),
    aim: { ratio: 1 },
  })
  return [
    compare('a result, until it is painted', 'ms', ({ frame }) => frame.median),
    compare('the slowest of twenty', 'ms', ({ frame }) => frame.slowestOfTwenty),
    compare('elements in the page', '', ({ elements }) => elements),
  ]
}

export async function measureBurst(pages: BenchPages): Promise<Figure[]> {
  const times = await pages.run<{ ours: number; rival: number }>('burst', 'runBurstBench')
  const what = 'A burst of 1,400 results until it is painted, against its last state alone'
  // The page already answers with the names ours and rival, so its figures go into the row
  // unchanged.
  return [{ what, unit: 'ms', ...times, aim: { ratio: 1.5 } }]
}

export async function measureCorrections(pages: BenchPages): Promise<Figure[]> {
  const { short, long } = await pages.run<Record<'short' | 'long', number>>(
    'transcript',
    'runCorrectionBench',
  )
  const what = 'A late correction among 10,000 sentences, against 100'
  // The rival is our own code with the short transcript, so this row tests growth, not speed. If a
  // correction takes 50 µs among 100 sentences, the long one is missed above 50 × 1.2 × 1.1 = 66
  // µs, although it has a hundred times as many sentences.
  return [{ what, unit: 'µs', ours: long, rival: short, aim: { ratio: 1.2 } }]
}

export async function measureFloating(pages: BenchPages): Promise<Figure[]> {
  const { short, long } = await pages.run<Record<'short' | 'long', number>>('floating', 'runFloatingBench')
  const what = 'A result for the floating window among 10,000 paragraphs, against 100'
  return [{ what, unit: 'µs', ours: long, rival: short, aim: { ratio: 1 } }]
}

export async function measureRecords(pages: BenchPages): Promise<Figure[]> {
  const { shortMs, longMs, keyMs, loneKeyMs } = await pages.run<
    Record<'shortMs' | 'longMs' | 'keyMs' | 'loneKeyMs', number>
  >('records', 'runRecordsBench')
  // The key press has its baseline subtracted instead of shown as a rival: 9 ms here and 6 ms in a
  // lone text area give 3 ms, within the aim of 5. Scatter can make the difference slightly
  // negative, which also meets the aim.
  return [
    {
      what: 'Record of 5,000 paragraphs: from the service’s answer to the first screen, against 50',
      unit: 'ms',
      ours: longMs,
      rival: shortMs,
      aim: { ratio: 2 },
    },
    {
      what: 'Record of 5,000 paragraphs: a key press, beyond that in a lone text area',
      unit: 'ms',
      ours: keyMs - loneKeyMs,
      aim: { amount: 5 },
    },
  ]
}

const SPEECH_RATIO = 1.2

export async function measureSpeech(pages: BenchPages): Promise<Figure[]> {
  const gap = await pages.run<{ ours: number; rival: number }>('speech', 'runSpeechBench')
  const band = await pages.run<{ ours: number; rival: number }>('transcript', 'runSpokenBandBench')
  // Both rows are held to the same unit and ratio; the spreads below add ours and rival from the
  // page.
  const common = { unit: 'ms', aim: { ratio: SPEECH_RATIO } }
  return [
    { what: 'Speech, from the end of a clip to the sound of the next', ...gap, ...common },
    { what: 'A result among 10,000 paragraphs with the spoken band, against without', ...band, ...common },
  ]
}

export async function measureResults(pages: BenchPages): Promise<Figure[]> {
  const { short, long } = await pages.run<Record<'short' | 'long', { costUs: number }>>(
    'results',
    'runResultsBench',
  )
  return [
    {
      what: 'A result into 50,000 sentences, against 100',
      unit: 'µs',
      ours: long.costUs,
      rival: short.costUs,
      aim: { ratio: 1 },
    },
  ]
}

export async function measureViewer(pages: BenchPages): Promise<Figure[]> {
  const { shortUs, longUs } = await pages.run<Record<'shortUs' | 'longUs', number>>(
    'viewer',
    'runViewerBench',
  )
  return [
    {
      what: 'A message to a viewer of 50,000 sentences in 10 languages, against 100',
      unit: 'µs',
      ours: longUs,
      rival: shortUs,
      aim: { ratio: 1.2 },
    },
  ]
}

export async function measureFrame(pages: BenchPages): Promise<Figure[]> {
  const { costMs } = await pages.run<{ costMs: number }>('frame', 'runFrameBench')
  // An aim given as an amount gets no allowance for scatter, so 0.21 ms is already a miss.
  return [{ what: 'Work of the page for a frame of sound', unit: 'ms', ours: costMs, aim: { amount: 0.2 } }]
}

export async function measureSettings(pages: BenchPages): Promise<Figure[]> {
  const { stepMs, plainWriteMs } = await pages.run<{ stepMs: number; plainWriteMs: number }>(
    'settings',
    'runSettingsBench',
  )
  // The rival fills its column and the ratio, but an aim by amount looks at ours alone. A step of
  // 0.8 ms beside a write of 0.1 ms shows a ratio of 8.00 and still passes.
  return [
    {
      what: 'A step of a slider in the settings, against a plain write',
      unit: 'ms',
      ours: stepMs,
      rival: plainWriteMs,
      aim: { amount: 1 },
    },
  ]
}

export async function measureStoragePage(pages: BenchPages): Promise<Figure[]> {
  const times = await pages.run<{ ours: number; rival: number }>('storagePage', 'runRefreshBench')
  const what = 'Storage page: a refresh with 2,000 recordings, against receiving their list'
  return [{ what, unit: 'ms', ...times, aim: { amount: 5 } }]
}

export async function measureAssistant(pages: BenchPages): Promise<Figure[]> {
  const { full, empty } = await pages.run<Record<'full' | 'empty', number>>('assistant', 'runEditorBench')
  const what = 'A key press beside 1,000 keywords, against an empty editor'
  return [{ what, unit: 'ms', ours: full, rival: empty, aim: { ratio: 1.5 } }]
}

export async function measureWorkbook(pages: BenchPages): Promise<Figure[]> {
  const { ours, library } = await pages.run<{ ours: number; library: number }>('workbook', 'runWorkbookBench')
  const what = 'A workbook of 50,000 rows, against ExcelJS'
  // Ours has to take about half the time: if the library needs 1,000 ms, the row is missed above
  // 1,000 × 0.5 × 1.1 = 550 ms.
  return [{ what, unit: 'ms', ours, rival: library, aim: { ratio: 0.5 } }]
}

export async function measureLookup(pages: BenchPages): Promise<Figure[]> {
  const { ours, library } = await pages.run<{ ours: number; library: number }>('lookup', 'runLookupBench')
  return [{ what: 'A million texts, against vue-i18n', unit: 'ms', ours, rival: library, aim: { ratio: 1 } }]
}
