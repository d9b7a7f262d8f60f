/*
 * Checks the transcript reducer by playing short scripts of recognitions and translations and
 * comparing the lines that come out. `play` turns each step into an event and hands the transcript
 * from one to the next, and `read` reduces the result to `source|translation`. A table covers
 * single rules, and two further tests cover the order of arrival, the limit on lines and the reuse
 * of untouched ones. All segments share one request, so sentences are told apart by speaker and
 * number.
 */
import { expect, it } from 'vitest'
import { type CallTranscript, EMPTY_TRANSCRIPT, reduceTranscript } from './lines'

/**
 * `a3 text` is the recognition of sentence 3 and `t3 text` its translation; `a3~` is not final yet.
 * Capitals are the other side's, and `+ms` lets time pass.
 */
function play(steps: readonly string[], from: CallTranscript = EMPTY_TRANSCRIPT): CallTranscript {
  // Starts at 0 in every `play`, also in one that continues an earlier transcript.
  let now = 0
  return steps.reduce((transcript, step) => {
    if (step.startsWith('+')) return ((now += Number(step)), transcript)
    const [, kind = '', id, isOpen, text] = /^(\w)(\d+)(~?) (.*)$/.exec(step)!
    return reduceTranscript(transcript, {
      kind: kind.toLowerCase() === 'a' ? 'recognition' : 'translation',
      speaker: kind === kind.toLowerCase() ? 'me' : 'peer',
      segment: { text, sentenceEnd: !isOpen, requestId: 'r', sentenceId: Number(id), segmentIndex: 0 },
      now,
      callStartedAt: 0,
    })
  }, from)
}

const read = ({ lines }: CallTranscript): string[] =>
  lines.map(({ source, translation }) => `${source}|${translation}`)

// A translation waits 30 seconds for its recognition, so one from 0 is still there at 29 000 ms
// and gone at 31 000.
it.each([
  ['keeps a translation for its recognition', ['t1 x', '+29000', 'a1 A'], ['A|x']],
  ['forgets one that has waited too long', ['t1 x', '+31000', 'a1 A'], ['A|']],
  ['takes untranslated sentences in', ['a3 A', 'a4 B', 'a5 C', 't3 x'], ['ABC|x']],
  ['gives one back with its own translation', ['a3 A', 'a4 B', 'a5 C', 't3 x', 't5 z'], ['AB|x', 'C|z']],
  ['gives none back for a mere full stop', ['a3 A', 'a4 B', 't3 x', 't4 .'], ['AB|x.']],
  ['stops before a translation that waits', ['a1 A', 'a3 C', 't2 y', 't1 x'], ['A|x', 'C|']],
  ['splits for a late sentence in between', ['a1 A', 'a3 C', 't1 x', 'a2 B'], ['A|x', 'B|', 'C|']],
  [
    'leaves the other side in between',
    ['a1 A', 'A1 P', 'a2 B', 'A2 Q', 't1 x', 't2 y'],
    ['A|x', 'P|', 'B|y', 'Q|'],
  ],
  ['joins a lone full stop to the line before', ['a1 A', 'A1 P', 'a2 .'], ['A.|', 'P|']],
  ['ends a sentence with a final that is only its full stop', ['a1~ A', 'a1 .'], ['A.|']],
  ['ignores a partial result after the final one', ['a1 A', 'a1~ B'], ['A|']],
  ['drops a beginning that was given up', ['a1~ uh', 'A1~ P', 'a2 B'], ['P|', 'B|']],
  ['ignores what is invisible', ['t1 \u200B ', 'a1 A', 'a2 '], ['A|']],
])('%s', (_what, steps, lines) => {
  expect(read(play(steps))).toEqual(lines)
})

/**
 * Every order of the items, which have to differ from each other, as `filter` removes all equals
 * of the one that goes first. Six steps give 720 orders.
 */
const orders = <T>(items: readonly T[]): T[][] =>
  items.length < 2
    ? [[...items]]
    : items.flatMap((item) =>
        orders(items.filter((other) => other !== item)).map((rest) => [item].concat(rest)),
      )

it('comes to the same lines, in rising order, however the results arrive', () => {
  for (const steps of orders(['a1 A', 't1 x', 'a2 B', 't2 y', 'a3 C', 't3 z'])) {
    const transcript = play(steps)
    const places = transcript.lines.map(({ order }) => order)
    expect({ steps, lines: read(transcript) }).toEqual({ steps, lines: ['A|x', 'B|y', 'C|z'] })
    // The set drops duplicates, so this demands orders that differ as well as rise. They may be
    // fractions, since a late line is placed between its neighbours.
    expect(places).toEqual([...new Set(places)].toSorted((a, b) => a - b))
  }
})

it('keeps the newest 200 lines, and leaves the earlier transcript and untouched lines as they were', () => {
  const before = play(Array.from({ length: 200 }, (_, at) => `a${at} s${at}`))
  const copy = structuredClone(before)
  // `a200` pushes out the first line. `t199` then absorbs sentence 200, which has no translation
  // yet, and `t200` splits it off again, so there are 200 lines in the end.
  const after = play(['a200 last', 't199 x', 't200 y'], before)
  expect([after.lines.length, before]).toEqual([200, copy])
  // `toBe` asks for the very same object, not just an equal one.
  expect(after.lines[0]).toBe(before.lines[1])
})
