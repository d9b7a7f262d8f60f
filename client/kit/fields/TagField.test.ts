/*
 * Mounts the tag field under a small parent that holds the typed text and records commits and
 * removals without acting on them. The two tags therefore stay, and a commit does not clear the
 * text, so one test can leave the field several times.
 */
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { loadLocale } from '@/locales'
import TagField from './TagField.vue'

const typed = ref('')
const pasted: unknown[] = []
const removed: number[] = []
let host: HTMLElement
const input = () => host.querySelector('input')!

beforeEach(async () => {
  await loadLocale()
  // Four characters: the range 0 to 4 selects them all, and 4 to 4 is the caret at their end.
  typed.value = 'half'
  pasted.length = removed.length = 0
  host = document.body.appendChild(document.createElement('div'))
  const app = createApp(() =>
    h(TagField, {
      label: 'Words',
      separators: /[,\n]/,
      tags: [{ text: 'one' }, { text: 'two' }],
      modelValue: typed.value,
      'onUpdate:modelValue': (text: string) => (typed.value = text),
      // Joins the model as it stands at that moment, so `three,four` alone shows that the selected
      // text was already gone from it. Commits without a text land here too; those are only
      // counted.
      onCommit: (text?: string) => pasted.push(typed.value + text),
      onRemove: (index: number) => removed.push(index),
    }),
  )
  app.mount(host)
  onTestFinished(() => {
    app.unmount()
    host.remove()
  })
})

it.each([
  ['takes the place of what is selected', [0, 4], 'three,four'],
  ['joins what was typed', [4, 4], 'halfthree,four'],
])('pastes a list that %s', (_, [start, end], text) => {
  input().setSelectionRange(start!, end!)
  const event = new Event('paste', { cancelable: true })
  input().dispatchEvent(Object.assign(event, { clipboardData: { getData: () => 'three,four' } }))
  expect([pasted, event.defaultPrevented]).toEqual([[text], true])
})

it('makes a tag of what is typed when its author goes on, and none when they press Escape', () => {
  const press = (key: string) => input().dispatchEvent(new KeyboardEvent('keydown', { key }))
  // Returns the number of commits so far, not those of this round, which is why the last two
  // expectations are 1 and 2.
  const leaveAfter = (goOn?: () => unknown): number => {
    input().focus()
    press('Escape')
    goOn?.()
    input().blur()
    return pasted.length
  }
  expect([leaveAfter(), typed.value]).toEqual([0, 'half'])
  const tag = host.querySelector<HTMLElement>('.field-tag')!
  input().focus()
  press('ArrowLeft')
  tag.focus()
  tag.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  tag.blur()
  expect(pasted).toEqual([])
  // Escape holds back the commit on leaving only until the author goes on: a Tab or a press
  // elsewhere after it lets the blur commit again.
  expect(leaveAfter(() => press('Tab'))).toBe(1)
  expect(leaveAfter(() => document.body.dispatchEvent(new Event('pointerdown')))).toBe(2)
})

it('removes no tag by a Backspace before a half typed word', async () => {
  // At the start of `half` a Backspace has nothing to delete, yet the text still shields the tags.
  // Once the input is empty, the same key removes index 1, the last tag.
  input().setSelectionRange(0, 0)
  const press = () => input().dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }))
  press()
  expect(removed).toEqual([])
  typed.value = ''
  await nextTick()
  press()
  expect(removed).toEqual([1])
})

it('leads a press between the tags to the input, and none on a tag', () => {
  host.querySelector<HTMLElement>('.field-tag')!.click()
  expect(document.activeElement).toBe(document.body)
  host.querySelector<HTMLElement>('.field-tag-group')!.click()
  expect(document.activeElement).toBe(input())
})
