import { afterEach, expect, test } from 'vitest'
import { type LiveList, mountList, painted, paragraph, paragraphs, sentence, textOf } from './testing/liveList'

let list: LiveList
afterEach(() => list.unmount())

async function scrollBack(to: number): Promise<void> {
  list.view.scrollTop = to
  list.state.follow = false
  await painted()
}

test('ten thousand paragraphs put about three views of rows into the page', async () => {
  list = mountList(paragraphs(10_000))
  await painted()
  expect(list.rows().length).toBeLessThan(30)
  expect(list.rows().at(-1)!.dataset.transcriptRow).toBe('9999')
  expect(list.distanceToEnd()).toBeLessThanOrEqual(1)
  await scrollBack(400_000)
  const { top, bottom } = list.view.getBoundingClientRect()
  expect(list.rows()[0]!.getBoundingClientRect().top).toBeLessThan(top)
  expect(list.rows().at(-1)!.getBoundingClientRect().bottom).toBeGreaterThan(bottom)
  expect(list.rows().length).toBeLessThan(40)
})

test('the reader keeps the place to the pixel while text grows above, inside and below', async () => {
  list = mountList(paragraphs(200))
  await painted()
  await scrollBack(list.view.scrollTop - 700)
  const line = list.topCharacter()
  const before = line.top()
  const row = list.rows().find((one) => one.querySelector(`[data-anchor="${line.name}"]`))!
  const at = Number(row.dataset.transcriptRow)
  const grow = (index: number) => (items: ReturnType<typeof paragraphs>) => {
    const { key, source } = items[index]!.sentences[0]!
    items[index] = paragraph(sentence(key, `${source!.text} ${textOf(30)}`))
  }
  for (const index of [at - 1, at - 2, at, at + 1, 199, at - 1]) {
    list.change(grow(index))
    await painted()
    expect(line.top(), `after row ${index - at}`).toBeCloseTo(before, 0)
  }
})
