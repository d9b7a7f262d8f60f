import { expect, it } from 'vitest'
import { createApp, defineComponent, h, nextTick, ref, useTemplateRef } from 'vue'
import { useKeptRow } from './useKeptRow'

it('goes on at the row that has taken the place of a deleted one', async () => {
  const names = ref(['a', 'b', 'c'])
  const isOpen = ref(true)
  const Panel = defineComponent(() => {
    useKeptRow(useTemplateRef<HTMLElement>('panel'))
    return () =>
      h('div', { ref: 'panel' }, [
        isOpen.value &&
          h(
            'ul',
            names.value.map((name) => h('li', { key: name }, [h('button', name), h('button', 'more')])),
          ),
      ])
  })
  const host = document.body.appendChild(document.createElement('main'))
  const app = createApp(Panel)
  app.mount(host)
  await nextTick()

  /** False when the browser isn't to move the focus itself. */
  const pressTab = (): boolean =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true, cancelable: true }))

  async function deleteRow(name: string): Promise<string | null | undefined> {
    const row = [...host.querySelectorAll('li')][names.value.indexOf(name)]!
    row.querySelectorAll('button')[1]!.focus()
    names.value = names.value.filter((other) => other !== name)
    await nextTick()
    expect(pressTab()).toBe(false)
    return document.activeElement?.textContent
  }
  expect(await deleteRow('b')).toBe('c')
  expect(await deleteRow('c')).toBe('a')

  // Its group was closed or deleted with all its rows: there is nothing to go on at.
  isOpen.value = false
  await nextTick()
  expect([document.activeElement, pressTab()]).toEqual([document.body, true])

  app.unmount()
  host.remove()
})
