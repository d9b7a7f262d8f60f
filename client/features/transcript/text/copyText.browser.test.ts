import { afterEach, expect, test } from 'vitest'
import { copyTextWithoutPinyin } from './copyText'

afterEach(() => document.body.replaceChildren())

function copy(html: string): string | null {
  document.body.innerHTML = `<div id="transcript">${html}</div>`
  const area = document.getElementById('transcript')!
  document.getSelection()!.selectAllChildren(area)
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), cancelable: true })
  copyTextWithoutPinyin(event)
  return event.defaultPrevented ? event.clipboardData!.getData('text/plain') : null
}
const ruby = (text: string): string => `<ruby>${text}<rt data-pinyin-annotation="">pīn</rt></ruby>`

test('copies characters without their readings, a line for each paragraph', () => {
  expect(copy(`<p>${ruby('银')}${ruby('行')}</p><p>${ruby('好')} OK<br>end</p>`)).toBe('银行\n好 OK\nend')
  expect(copy('<p>plain</p>')).toBeNull()
})
