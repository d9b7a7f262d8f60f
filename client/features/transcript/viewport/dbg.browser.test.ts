/*
 * Changes a transcript at random and checks that the character at the top of the view stays where
 * it is. Each of twelve rounds scrolls to another place and makes up to 25 changes, stopping at
 * its first shift. All rounds work on one list and one array of sentences, so later ones start
 * from what earlier ones left. Shifts are collected and compared with an empty list at the end,
 * which shows them all in one run.
 */
import { test, expect } from 'vitest'
import { captureAnchor } from './readingAnchor'
import { mountList, painted, paragraph, sentence, textOf } from './testing/liveList'
/**
 * A frame callback runs before its frame is painted; the message sent from it is handled in a
 * later task.
 */
const afterPaint = () => new Promise<void>((r) => requestAnimationFrame(() => { const c = new MessageChannel(); c.port1.onmessage = () => r(); c.port2.postMessage(0) }))
let seed = 8
/**
 * The fixed seed gives the same sequence in each run, so a shift can be repeated. The first rnd(7)
 * gives 386168 % 7 = 6.
 */
const rnd = (n: number) => { seed = (seed * 48271) % 2147483647; return seed % n }
test('torture', async () => {
  const sents = Array.from({ length: 900 }, (_, i) => sentence(`s${i}`, textOf(3 + (i * 7) % 23, i)))
  const group = (size: number) => { const out = []; for (let i = 0; i < sents.length; i += size) out.push(paragraph(...sents.slice(i, i + size))); return out }
  const list = mountList(group(5))
  await painted()
  const bad: string[] = []
  for (let round = 0; round < 12; round++) {
    list.state.follow = false
    // Every third round starts near the end, the others anywhere.
    list.view.scrollTop = round % 3 === 0 ? list.view.scrollHeight - 600 - 40 - rnd(900) : rnd(list.view.scrollHeight - 700)
    await painted(); await painted()
    const line = list.topCharacter()
    // Measured once for the round, so that small shifts add up.
    const before = line.top(); let a0 = JSON.stringify(captureAnchor(list.view))
    const si = Number(line.name.slice(1))
    for (let k = 0; k < 25; k++) { (globalThis as any).LOG = []; a0 = JSON.stringify(captureAnchor(list.view))
      const kind = rnd(7)
      let what = ''
      if (kind <= 2) {
        // a sentence near the reader grows or shrinks
        let j = Math.min(899, Math.max(0, si - 12 + rnd(24)))
        // The watched sentence is left out, as new words in it could take the character away.
        if (j === si) j = si - 1 < 0 ? si + 1 : si - 1
        const n = rnd(40)
        what = `grow s${j} to ${n}`
        const s = sents[j]!
        s.source!.text = textOf(n + 1, j)
        list.change((items) => {
          const at = items.findIndex((p) => p.sentences.includes(s))
          items[at] = { ...items[at]! }
        })
      } else if (kind === 3) {
        const size = 1 + rnd(9)
        what = `regroup ${size}`
        list.change((items) => { items.splice(0, items.length, ...group(size)) }, true)
      } else if (kind === 4) {
        what = 'append'
        const s = sentence(`s${sents.length}`, textOf(20)); sents.push(s)
        list.change((items) => { items.push(paragraph(s)) })
      } else if (kind === 5) {
        what = 'width'
        list.host.style.width = `${380 + rnd(200)}px`
      } else {
        what = 'own sentence grows'
        // Text is added behind the old words, so the watched character itself remains.
        sents[si]!.source!.text += ' ' + textOf(12)
        list.change((items) => { const at = items.findIndex((p) => p.sentences.includes(sents[si]!)); items[at] = { ...items[at]! } })
      }
      await afterPaint()
      let d = 9999
      // If the character can't be measured any more, 9999 stays and counts as a shift.
      try { d = line.top() - before } catch {}
      if (Math.abs(d) > 0.6) { bad.push(`r${round} k${k} ${what}: ${d.toFixed(2)} watched ${line.name} ${before} ${a0} NOW ${JSON.stringify(captureAnchor(list.view))}`); break }
      // A second look one frame later finds corrections that come too late.
      await afterPaint()
      const d2 = line.top() - before
      if (Math.abs(d2) > 0.6) { bad.push(`r${round} k${k} LATE ${what}: ${d2.toFixed(2)}`); break }
    }
  }
  console.log('BAD ' + bad.length + '\n' + bad.join('\n'))
  list.unmount()
  expect(bad).toEqual([])
}, 60000)
