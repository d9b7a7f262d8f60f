/*
 * Prints what parts of saving the user configuration cost, in milliseconds a step, and expects
 * nothing of the results. It fills a store with 200 language choices, then times serialising,
 * storage writes, deep watchers and finally a change through the store itself.
 */
import { createPinia } from 'pinia'
import { createApp, ref, toRaw, watch } from 'vue'
import { it } from 'vitest'
import { useUserConfigStore } from '.'

it('measures', () => {
  localStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  const store = useUserConfigStore(pinia)
  for (let i = 0; i < 200; i++) store.markUserSelectedModel('pair', `l${i}`, 'en', '1.1')
  const time = (name: string, step: (i: number) => void, n = 300) => {
    // Fifty untimed steps first, so that warming up doesn't count in the average.
    for (let i = 0; i < 50; i++) step(i)
    const t = performance.now()
    for (let i = 0; i < n; i++) step(i)
    console.info(name, ((performance.now() - t) / n).toFixed(4))
  }
  const plain = JSON.parse(JSON.stringify(toRaw(store.config)))
  const text = JSON.stringify(plain)
  console.info('bytes', text.length)
  time('stringify raw', () => JSON.stringify(plain))
  // The added number makes each written text differ from the one before.
  time('setItem', (i) => localStorage.setItem('x', text + i))
  const c = ref(JSON.parse(text))
  let n = 0
  // With `sync` the watcher runs inside the assignment, and so within the measured time.
  const stop = watch(c, () => n++, { deep: true, flush: 'sync' })
  time('deep watch only', (i) => (c.value.panels[0].tts.volume = i))
  stop()
  const d = ref(JSON.parse(text))
  watch(() => d.value.panels, () => n++, { deep: true, flush: 'sync' })
  watch(() => d.value.meta, () => n++, { deep: true, flush: 'sync' })
  time('panels watch only', (i) => (d.value.panels[0].tts.volume = i))
  time('whole', (i) => (store.config.panels[0].tts.volume = i))
})
