/*
 * Mounts the keyword editor in a small app that holds its two models as refs, and checks that
 * typed or pasted text ends up as keywords. Both cases start with the keyword 'one' and expect the
 * new entries behind it and an empty text.
 */
import { createPinia } from 'pinia'
import { expect, it, onTestFinished } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { loadLocale } from '@/locales'
import DesktopKnowledgeEditor from './DesktopKnowledgeEditor.vue'

it.each<[string, string, (input: HTMLInputElement, leave: () => void) => void, string[]]>([
  [
    'a list that is pasted over what was typed',
    'half',
    (input) => {
      // Selects all four letters of 'half', so the paste replaces them and they must not turn up
      // as a keyword.
      input.setSelectionRange(0, 4)
      const clipboardData = { getData: () => 'three,four' }
      input.dispatchEvent(Object.assign(new Event('paste'), { clipboardData }))
    },
    ['three', 'four'],
  ],
  ['a word that a reload brought back, when the next page comes', 'jit', (_, leave) => leave(), ['jit']],
])('makes keywords of %s', async (_, typedBefore, act, expected) => {
  await loadLocale()
  const keywords = ref(['one'])
  const typed = ref(typedBefore)
  const isShown = ref(true)
  const editor = () =>
    h(DesktopKnowledgeEditor, {
      context: '',
      keywords: keywords.value,
      'onUpdate:keywords': (list: string[]) => (keywords.value = list),
      typed: typed.value,
      'onUpdate:typed': (text: string) => (typed.value = text),
    })
  const app = createApp(() => (isShown.value ? editor() : null))
  const host = document.createElement('div')
  app.use(createPinia()).mount(host)
  onTestFinished(() => app.unmount())
  // Leaving makes the app render null, which unmounts the editor; nextTick waits for that render.
  act(host.querySelector('input')!, () => (isShown.value = false))
  await nextTick()
  expect([keywords.value, typed.value]).toEqual([['one', ...expected], ''])
})
