/*
 * Mounts a small list in the document and checks where the focus goes when the focused control
 * disappears. It moves only after Vue has rendered and a mutation observer has run, so the test
 * polls for it.
 */
import { expect, it } from 'vitest'
import { createApp, defineComponent, h, nextTick, ref, useTemplateRef } from 'vue'
import { useKeptRow } from './useKeptRow'

it('goes on beside a row or button that has gone, once no dialog is above the list', async () => {
  const names = ref(['a', 'b', 'c', 'd'])
  const starred = ref(['a'])
  const isOpen = ref(true)
  const Panel = defineComponent(() => {
    useKeptRow(useTemplateRef<HTMLElement>('panel'))
    const row = (name: string) =>
      h('li', { key: name }, [
        h('button', name),
        starred.value.includes(name) && h('button', { class: 'star' }),
        h('button', { class: 'menu' }, `menu of ${name}`),
      ])
    return () => h('div', { ref: 'panel' }, [isOpen.value && h('ul', names.value.map(row))])
  })
  const host = document.body.appendChild(document.createElement('main'))
  const app = createApp(Panel)
  app.mount(host)
  await nextTick()

  const focused = () => document.activeElement?.textContent
  const remove = (name: string) => (names.value = names.value.filter((other) => other !== name))
  const focusMenu = (name: string) =>
    [...host.querySelectorAll<HTMLElement>('.menu')][names.value.indexOf(name)]!.focus()

  focusMenu('b')
  remove('b')
  await expect.poll(focused).toBe('c')
  // Row d has index 2 of three; with two rows left, the index is held to 1, which is c.
  focusMenu('d')
  remove('d')
  await expect.poll(focused).toBe('c')

  // Here the row itself stays, so the focus goes to its last button, the menu.
  host.querySelector<HTMLElement>('.star')!.focus()
  starred.value = []
  await expect.poll(focused).toBe('menu of a')

  const question = document.createElement('div')
  question.setAttribute('aria-modal', 'true')
  document.body.append(question)
  remove('a')
  await nextTick()
  expect(document.activeElement).toBe(document.body)
  // Taking the dialog out of the body is what wakes the observer again.
  question.remove()
  await expect.poll(focused).toBe('c')

  // Its group was closed with all its rows: there is nothing to go on at.
  isOpen.value = false
  await nextTick()
  expect(document.activeElement).toBe(document.body)

  app.unmount()
  host.remove()
})
