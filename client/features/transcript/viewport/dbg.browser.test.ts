import { test } from 'vitest'
import { mountList, painted, paragraph, paragraphs, sentence, textOf } from './testing/liveList'
import { captureAnchor } from './readingAnchor'
test('dbg', async () => {
  const list = mountList(paragraphs(200))
  await painted()
  list.view.scrollTop -= 700
  list.state.follow = false
  await painted()
  const line = list.lineAt(3)
  const row = list.rows().find((one) => one.querySelector(`[data-anchor="${line.name}"]`))!
  const at = Number(row.dataset.transcriptRow)
  const d = (w: string) => console.log(w, line.top(), list.view.scrollTop, JSON.stringify(captureAnchor(list.view)), (list.view.firstElementChild as HTMLElement).style.height, list.rows()[0].dataset.transcriptRow)
  d('start ' + at)
  const { key, source } = list.state.items[at]!.sentences[0]!
  list.change((items) => { items[at] = paragraph(sentence(key, `${source!.text} ${textOf(30)}`)) })
  await Promise.resolve(); await Promise.resolve(); await Promise.resolve()
  d('flushed')
  await new Promise(r => requestAnimationFrame(r))
  d('raf')
  await painted()
  d('painted')
  list.unmount()
})
