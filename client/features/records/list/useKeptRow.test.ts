import { expect, it } from 'vitest'
import { createApp, defineComponent, h, nextTick, ref, useTemplateRef } from 'vue'
import { useKeptRow } from './useKeptRow'

it('goes on at the row that has taken the place of a deleted one', async () => {
  const names = ref(['a', 'b', 'c'])
  const Panel = defineComponent(() => {
    useKeptRow(useTemplateRef<HTMLElement>('panel'))
    return () =>
      h('div', { ref: 'panel' }, [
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

  async function deleteRow(name: string): Promise<string | null | undefined> {
    const row = [...host.querySelectorAll('li')][names.value.indexOf(name)]!
    row.querySelectorAll('button')[1]!.focus()
    names.value = names.value.filter((other) => other !== name)
    await nextTick()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
    return document.activeElement?.textContent
  }
  expect(await deleteRow('b')).toBe('c')
  expect(await deleteRow('c')).toBe('a')

  app.unmount()
  host.remove()
})
