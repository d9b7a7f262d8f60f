/*
 * Mounts the list in a real browser and measures where its text stands on screen after each
 * change. A test alters the items through the list's change function, waits until that is painted,
 * and then compares pixels, drawn rows or reported events. A mounted list follows its end; tests
 * about a reader further up first scroll back, which also switches following off. The list, the
 * selection and the emulated motion setting are shared state, so every test begins with reduced
 * motion and cleans up all three at its end.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import type { SentenceRecord, TranscriptParagraph } from '@/realtime/results'
import {
  type LiveList,
  mountList,
  painted,
  paragraph,
  paragraphs,
  sentence,
  textOf,
} from './testing/liveList'

/**
 * This emulates the system setting for the page, not for one list, so it lasts until it is set
 * again.
 */
const setMotion = (value: 'reduce' | 'no-preference') =>
  cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })

let list: LiveList
// Places are compared in each frame, and new lines would still be gliding in.
beforeEach(() => setMotion('reduce'))
afterEach(async () => {
  list.unmount()
  // The selection belongs to the document and would outlive the list that it was made in.
  document.getSelection()!.removeAllRanges()
  await setMotion('no-preference')
})

async function scrollBack(top: number): Promise<void> {
  list.view.scrollTop = top
  // While following is on, the list would take the view back to its end and undo the jump.
  list.state.follow = false
  await painted()
  await painted()
}

test('ten thousand paragraphs put about three views of rows into the page, wherever the reader jumps', async () => {
  list = mountList(paragraphs(10_000))
  await painted()
  // Nothing has scrolled yet: the list opens at its end, with the last row drawn.
  expect(list.rows().at(-1)!.dataset.transcriptRow).toBe('9999')
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
  for (const top of [400_000, 0, 700_000]) {
    await scrollBack(top)
    const view = list.view.getBoundingClientRect()
    const rows = list.rows()
    // Few rows alone would also fit an empty view, so the first and last of them must reach over
    // both of its edges.
    expect(rows.length).toBeLessThan(40)
    expect(rows[0]!.getBoundingClientRect().top).toBeLessThanOrEqual(view.top)
    expect(rows.at(-1)!.getBoundingClientRect().bottom).toBeGreaterThanOrEqual(view.bottom)
  }
})

/** A transcript whose paragraphs are made anew from the same sentences, as a change of the rules does. */
function sentences(count: number): SentenceRecord[] {
  // The lengths run from 4 to 26 words in a mixed order, such as 4, 11, 18, 25, 9, so that a
  // guessed row height is seldom right.
  return Array.from({ length: count }, (_, at) => sentence(`s${at}`, textOf(4 + ((at * 7) % 23), at)))
}
function group(all: readonly SentenceRecord[], size: number): TranscriptParagraph[] {
  // The heads only give the number of paragraphs: 600 sentences by 25 make 24, by 40 they make 15.
  const heads = all.filter((_, at) => at % size === 0)
  return heads.map((_, at) => paragraph(...all.slice(at * size, (at + 1) * size)))
}

test('the reader keeps the place to the pixel in every painted frame', async () => {
  const all = sentences(600)
  // Paragraphs of 25 sentences are higher than the view.
  list = mountList(group(all, 25))
  await painted()
  await scrollBack(list.view.scrollHeight - 1500)
  // One character at the top of the view stands for the reader's place. The number in its name is
  // the index of its sentence, which the changes below count from.
  const place = list.topCharacter()
  const before = place.top()
  const reader = Number(place.name.slice(1))

  const rewrite = (at: number, words: number) => () => {
    const record = all[at]!
    record.source = { ...record.source!, text: textOf(words, at) }
    list.change((items) => {
      const row = items.findIndex((one) => one.sentences.includes(record))
      // A row is drawn again only when its paragraph is another object, so the changed sentence
      // alone would not show.
      items[row] = { ...items[row]! }
    })
  }
  // The same sentence records go into new paragraphs, so rows change their borders and number
  // while the words stay. The paragraph that was pushed before isn't among these records and drops
  // out here.
  const regroup = (size: number) => () =>
    list.change((items) => items.splice(0, items.length, ...group(all, size)), true)
  // The order counts, as each change works on what the earlier ones left behind.
  const changes: Record<string, () => void> = {
    'an earlier paragraph grows': rewrite(reader - 30, 90),
    'it shrinks': rewrite(reader - 30, 2),
    'an earlier sentence of the same paragraph grows': rewrite(reader - 1, 60),
    'a later one does': rewrite(reader + 2, 70),
    'the newest sentence does': rewrite(599, 80),
    'a paragraph is added': () => list.change((items) => items.push(paragraph(sentence('new', textOf(40))))),
    'paragraphs are divided': regroup(3),
    'paragraphs are joined': regroup(40),
    'an earlier paragraph comes into view': () =>
      list.change((items) => items.splice(1, 0, paragraph(sentence('late', textOf(50))))),
    'the panel gets narrower': () => (list.host.style.width = '380px'),
    'the text gets larger': () => (list.host.style.fontSize = '27px'),
  }
  for (const [change, make] of Object.entries(changes)) {
    make()
    await painted()
    // The place is compared with the one before the first change, so small shifts can't add up
    // unseen. The wider limit hangs on the word "larger" in the name of the change.
    expect(Math.abs(place.top() - before), change).toBeLessThanOrEqual(change.includes('larger') ? 4 : 0.5)
  }
})

test('a notice that comes and goes above the view does not move what is read', async () => {
  list = mountList(paragraphs(200))
  // The padding is now taken out of the height that the host has, so a notice pushes the view down
  // and makes it shorter.
  list.host.style.boxSizing = 'border-box'
  await painted()
  for (const top of [3000, 20]) {
    await scrollBack(top)
    const place = list.topCharacter()
    // The place is measured from the view's own top, which moves with the notice. Adding that top
    // gives the position in the window, which is what the reader sees.
    const inWindow = () => place.top() + list.view.getBoundingClientRect().top
    const before = inWindow()
    const moved: number[] = []
    for (const notice of ['52px', '80px', '0']) {
      list.host.style.paddingTop = notice
      // New text comes in the same frame as the notice. Both numbers go into the id to keep it
      // unique over the two rounds.
      list.change((items) => items.push(paragraph(sentence(`${top} ${notice}`, textOf(9)))))
      await painted()
      moved.push(Math.round(inWindow() - before))
    }
    expect(moved).toEqual([0, 0, 0])
    expect(list.view.scrollTop).toBe(top)
  }
})

test('what stands below keeps its place when the text at the top goes away', async () => {
  const all = sentences(120)
  list = mountList(group(all, 6))
  await painted()
  await scrollBack(list.view.scrollHeight - 2500)
  const reader = Number(list.topCharacter().name.slice(1))
  const below = () => {
    // The reader's own sentence is about to go, so the next one is watched instead.
    const mark = list.view.querySelector(`[data-anchor="s${reader + 1}"]`)!
    return mark.getBoundingClientRect().top
  }
  const before = below()

  // Its language turned out to be the other panel's.
  all.splice(reader, 1)
  // After the removal 119 sentences are left, and the first 114 make 19 full paragraphs. Every
  // sentence behind the removed one moves up by one, so the later paragraphs are cut at other
  // places too.
  list.change((items) => items.splice(0, items.length, ...group(all.slice(0, 114), 6)), true)
  await painted()
  expect(below()).toBeCloseTo(before, 0)

  // Sentences before the removed one have kept their index, so this is still text above the
  // watched place.
  all[reader - 5]!.source = { ...all[reader - 5]!.source!, text: textOf(90) }
  list.change((items) => items.splice(0, items.length, ...group(all.slice(0, 114), 6)), true)
  await painted()
  expect(below()).toBeCloseTo(before, 0)
})

test('followed text stands at its end in every frame, also when its last line comes and goes', async () => {
  list = mountList(paragraphs(50))
  await painted()
  const say = (words: number) => (items: TranscriptParagraph[]) =>
    items.splice(-1, 1, paragraph(sentence('live', textOf(words))))
  // The live paragraph has to exist first, since each later step replaces the last item.
  list.change((items) => items.push(paragraph(sentence('live', 'the'))))
  const tops: number[] = []
  for (const words of [4, 9, 14, 12, 9, 14, 20, 40]) {
    list.change(say(words))
    await painted()
    expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
    tops.push(list.view.scrollTop)
  }
  // From 14 words to 9 the text gets shorter, yet the view must not move back, or the lines would
  // jump up and down while words are still being revised.
  expect(tops).toEqual(tops.toSorted((a, b) => a - b))

  list.host.style.height = '400px'
  await painted()
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
  list.host.style.font = '34px/50px sans-serif'
  await painted()
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
})

test('text is followed whichever way a phone is turned, while more of it comes', async () => {
  await setMotion('no-preference')
  list = mountList(paragraphs(200), { height: 600 })
  await painted()
  for (const [turn, height] of [250, 600, 300, 500].entries()) {
    // The window is there at once, and the page's own division of it a moment later in the same frame.
    list.host.style.height = '900px'
    // Reading the distance makes the browser lay the page out at 900px, which limits the scroll
    // position to that height. Shrinking to 250px then leaves the view 650px short of the end,
    // which the list has to make up.
    expect(list.distanceToEnd()).toBe(0)
    list.host.style.height = `${height}px`
    for (let more = 0; more < 3; more += 1) {
      await painted()
      list.change((items) => items.push(paragraph(sentence(`${turn} ${more}`, textOf(30)))))
    }
    // The glide takes several frames, so the end is polled for. None of this movement may be
    // reported as the reader going away.
    await expect
      .poll(() => [list.events.away, list.distanceToEnd() <= 1], { message: `${height} px`, timeout: 1000 })
      .toEqual([0, true])
  }
})

test('new lines glide in, and the reader can stop them halfway', async () => {
  await setMotion('no-preference')
  list = mountList(paragraphs(50))
  await painted()
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
  const glide = async (): Promise<number[]> => {
    list.change((items) => items.push(paragraph(sentence(`new${items.length}`, textOf(60)))))
    const distances: number[] = []
    do {
      await painted()
      // The limit of 200 frames lets a glide that doesn't arrive fail instead of running on.
      distances.push(list.distanceToEnd())
    } while (distances.at(-1)! > 1 && distances.length < 200)
    return distances
  }
  const distances = await glide()
  // A jump would arrive in the first frame; more than three distances, none larger than the one
  // before, show a steady glide.
  expect(distances.length).toBeGreaterThan(3)
  expect(distances).toEqual(distances.toSorted((a, b) => b - a))
  expect([distances.at(-1)! <= 1, list.events.away]).toEqual([true, 0])

  list.change((items) => items.push(paragraph(sentence('last', textOf(60)))))
  await painted()
  list.wheel(-10)
  // The position is read after the wheel has turned, so the two frames that follow show whether
  // the glide goes on.
  const top = list.view.scrollTop
  await painted()
  await painted()
  expect([list.view.scrollTop, list.events.away > 0]).toEqual([top, true])
})

test('text is followed although its earliest rows leave the page', async () => {
  list = mountList(paragraphs(50))
  await painted()
  for (let at = 0; at < 12; at++) {
    list.change((items) => items.push(paragraph(sentence(`new${at}`, textOf(5 + at)))))
    await painted()
    await painted()
    // Rows that leave at the top take their height along, which must not open a gap at the end.
    expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
  }
  expect(list.events.away).toBe(0)
})

test('a hand on the text is never pulled along, and tells the host when it leads away', async () => {
  list = mountList(paragraphs(80))
  await painted()
  // Two pixels don't count as leaving yet. With the next three the hand has moved five, and the
  // host is told.
  list.wheel(-2)
  await painted()
  expect(list.events.away).toBe(0)
  list.wheel(-3)
  expect(list.viewport()!.userScrolling()).toBe(true)
  await painted()
  expect(list.events.away).toBeGreaterThan(0)

  const place = list.topCharacter()
  const before = place.top()
  // The made paragraphs would repeat the ids of the first three rows, so they get new ones.
  list.change((items) => items.push(...paragraphs(3).map((one) => ({ ...one, id: `more-${one.id}` }))))
  await painted()
  expect(place.top()).toBeCloseTo(before, 0)

  list.viewport()!.stopUserScroll()
  expect(list.viewport()!.userScrolling()).toBe(false)
  // An empty change is enough to have the list drawn again. Following was not switched off, so
  // without the hand it returns to the end.
  list.change(() => {})
  await painted()
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
})

test('marked words are not carried off by live text', async () => {
  list = mountList(paragraphs(30))
  await painted()
  document.getSelection()!.selectAllChildren(list.rows().at(-1)!)
  await expect.poll(() => list.events.hasSelection).toBe(true)
})

/** The rows that the browser takes into a copy, by the first sentence of each. */
async function copiedRows(): Promise<string[]> {
  let text = ''
  const keep = ({ defaultPrevented, clipboardData }: ClipboardEvent): void => {
    // Left to the browser, a copy brings the layout along, in which rows may cover each other.
    if (!defaultPrevented) expect(list.rows().filter(({ style }) => style.position)).toEqual([])
    // When the list handles the copy itself, its text is in the event; otherwise the browser takes
    // the selection as it stands.
    text = defaultPrevented ? clipboardData!.getData('text/plain') : String(document.getSelection())
  }
  // The window listener is added only once the copy is under way, so it runs after the listeners
  // that were there before and sees what they did.
  const listenLast = (): void => window.addEventListener('copy', keep, { once: true })
  document.addEventListener('copy', listenLast, { capture: true, once: true })
  await userEvent.keyboard('{Control>}c{/Control}')
  await painted()
  await painted()
  // Rows that were drawn just for the copy have to be gone again by now.
  expect(list.rows().length).toBeLessThan(45)
  // Every numbered row begins like "12: ", so the digits before a colon tell which rows were
  // copied, and in which order.
  return text.match(/\b\d+(?=:)/g) ?? []
}
const numbered = (count: number): TranscriptParagraph[] =>
  Array.from({ length: count }, (_, at) =>
    paragraph(sentence(`s${at}`, `${at}: ${textOf(8 + (at % 5) * 9)}`)),
  )
const numbers = (first: number, last: number): string[] =>
  Array.from({ length: last - first + 1 }, (_, at) => `${first + at}`)
const ofRow = (row: HTMLElement): number => Number(row.dataset.transcriptRow)

test('words that are marked over several screens stay marked, and can be copied whole', async () => {
  list = mountList(numbered(200))
  await painted()
  await scrollBack(2000)
  const selection = document.getSelection()!
  const from = list.rows()[3]!
  let to = from
  selection.collapse(from, 0)
  // More rows than the page holds of unmarked text, in whatever font this machine has.
  while (ofRow(to) - ofRow(from) <= 40) {
    to = list.rows().at(-2)!
    // Offset 1 lies behind the row's first child, so the text of this last row is marked too.
    selection.extend(to, 1)
    await painted()
    list.view.scrollTop += 500
    await painted()
    await painted()
  }
  expect(await copiedRows()).toEqual(numbers(ofRow(from), ofRow(to)))

  selection.removeAllRanges()
  await painted()
  list.view.scrollTop += 500
  // Without a selection the rows that it kept in the page are free to go when the view moves on.
  await painted()
  await painted()
  expect(list.rows().length).toBeLessThan(40)
})

test('all text can be marked and copied at once, and stays in its place', async () => {
  list = mountList(numbered(1000))
  await painted()
  for (const top of [null, 40_000, 0]) {
    if (top !== null) await scrollBack(top)
    // The keys go to the element in focus, and focusing it must not scroll away from the place
    // under test.
    list.view.focus({ preventScroll: true })
    await userEvent.keyboard('{Control>}a{/Control}')
    await painted()
    const place = list.topCharacter()
    const before = place.top()
    expect(await copiedRows()).toEqual(numbers(0, 999))
    expect(place.top()).toBeCloseTo(before, 0)
  }
})

test.each([
  ['marked words', 1],
  ['a caret', 0],
])('%s far away cost one row, and can be extended over all that lies between', async (_what, length) => {
  list = mountList(numbered(1000))
  await painted()
  await scrollBack(60_000)
  const selection = document.getSelection()!
  const from = list.rows()[9]!
  // Length 1 marks the row's first child, while length 0 puts both ends at one point and makes a
  // caret with no text.
  selection.setBaseAndExtent(from, 0, from, length)
  const text = String(selection)
  await painted()

  for (const top of [0, 58_000, 59_500, 61_500, 90_000, 62_500, 0]) {
    await scrollBack(top)
    // The marked row may be far outside the view here, but it must stay in the page, or the
    // browser would lose the selection.
    expect([list.rows().length < 45, String(selection)]).toEqual([true, text])
    const place = list.topCharacter()
    const before = place.top()
    list.wheel(250)
    await painted()
    // Turning the wheel by 250 must move the text by 250, with no jump from the row that is kept
    // far away.
    expect(Math.abs(before - place.top() - 250)).toBeLessThanOrEqual(1)
    list.viewport()!.stopUserScroll()
  }

  // The late row has no number, so it leaves no trace in the copied ones, but it shifts the index
  // of the rows behind it.
  list.change((items) => items.splice(300, 0, paragraph(sentence('late', 'late'))))
  await painted()
  expect(String(selection)).toBe(text)
  selection.extend(list.rows()[2]!, 0)
  await painted()
  const copied = await copiedRows()
  expect(copied).toEqual(numbers(2, 2 + copied.length - 1))
  // The selection ends before the text of the row it started in. If that was row 500, it is 501
  // after the late one, and the numbers 2 to 499 are copied: 498, which is 501 less 3.
  expect(copied.length).toBeGreaterThanOrEqual(ofRow(from) - 3)
})

test('a caret that was left behind does not stop a hand that scrolls', async () => {
  list = mountList(paragraphs(1000))
  await painted()
  await scrollBack(0)
  document.getSelection()!.collapse(list.rows()[0]!, 0)
  await scrollBack(60_000)
  for (let top = 59_700; top > 57_000; top -= 300) {
    list.wheel(-300)
    await painted()
    // To write the position would end the movement.
    expect(list.view.scrollTop).toBe(top)
  }
})

test('the Home key leads to the very beginning, past rows that were never measured', async () => {
  list = mountList(paragraphs(400))
  await painted()
  // A made event doesn't scroll by itself in a browser, so what moves the view here is the list's
  // own handling of the key.
  list.view.dispatchEvent(new KeyboardEvent('keydown', { key: 'Home', bubbles: true }))
  await painted()
  await painted()
  expect([list.view.scrollTop, list.rows()[0]!.dataset.transcriptRow]).toEqual([0, '0'])
  expect(list.events.away).toBeGreaterThan(0)
})

test('older text that comes into view above the reader is reported once', async () => {
  list = mountList(paragraphs(60))
  await painted()
  await scrollBack(3000)
  // The host names the row before the change that brings it, so the mark is there when the row is
  // drawn.
  Object.assign(list.state, { revealedAt: 2 })
  list.change((items) => items.splice(2, 0, paragraph(sentence('late', 'late'))))
  await painted()
  expect(list.events.reveals).toEqual([
    { revealed_index: 2, reading_index: expect.any(Number), visible_rows: 61 },
  ])
})
