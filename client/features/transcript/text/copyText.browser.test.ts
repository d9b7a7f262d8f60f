/*
 * Runs the copy handler on a real selection and a made-up clipboard event, as cloning ranges and
 * removing readings need a true DOM.
 */
import { afterEach, expect, test } from 'vitest'
import { copyTextWithoutPinyin } from './copyText'

afterEach(() => document.body.replaceChildren())

/**
 * Gives the text that the handler wrote, or null where it left copying to the browser.
 */
function copy(html: string): string | null {
  document.body.innerHTML = `<div id="transcript">${html}</div>`
  const area = document.getElementById('transcript')!
  document.getSelection()!.selectAllChildren(area)
  // Without `cancelable`, `preventDefault()` would have no effect and each result would be null.
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), cancelable: true })
  copyTextWithoutPinyin(event)
  return event.defaultPrevented ? event.clipboardData!.getData('text/plain') : null
}
const ruby = (text: string): string => `<ruby>${text}<rt data-pinyin-annotation="">pīn</rt></ruby>`

test('copies characters without their readings, a line for each paragraph', () => {
  expect(copy(`<p>${ruby('银')}${ruby('行')}</p><p>${ruby('好')} OK<br>end</p>`)).toBe('银行\n好 OK\nend')
  expect(copy('<p>plain</p>')).toBeNull()
})

test('copies a long meeting at once', { timeout: 5000 }, () => {
  const lines = Array.from({ length: 6000 }, (_, at) => `第${at}号，${'我们从这里开始。'.repeat(8)}`)
  const html = lines.map((line) => `<p>${line}</p>`).join('')
  // One reading is enough to keep the handler from returning early.
  expect(copy(`<p>${ruby('好')}</p>${html}`)).toBe(['好', ...lines].join('\n'))
})
