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

it('removes no tag by a Backspace before a half typed word', async () => {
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
