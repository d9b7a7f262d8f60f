/*
 * Holds changes to the user configuration to a time limit. A store with 200 language choices gets
 * 100 steps each of volume, widget opacity and font size, and the slowest average counts.
 */
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { expect, it } from 'vitest'
import { useUserConfigStore } from '.'

const STEPS = 100

it('lets a slider be dragged without holding the interface up', () => {
  localStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  const store = useUserConfigStore(pinia)
  // As full as a record gets in years of use.
  const languages = Array.from({ length: 200 }, (_, index) => `l${index}`)
  for (const language of languages) store.markUserSelectedModel('pair', language, 'en', '1.1')

  const drag = (step: (position: number) => void): number => {
    const start = performance.now()
    // Positions run from 0.01 to 1, so the last volume is exactly 1, the value looked for in
    // storage below.
    for (let position = 1; position <= STEPS; position += 1) step(position / STEPS)
    return (performance.now() - start) / STEPS
  }
  const costs = [
    drag((position) => (store.config.panels[0].tts.volume = position)),
    drag((position) => store.updatePipConfig({ widgetOpacity: 40 + 60 * position })),
    drag((position) => store.updatePanelFontSize(0, 12 + position, false)),
  ]
  console.info('ms a step:', costs.map((cost) => cost.toFixed(3)).join(', '))
  // Shows that the steps timed were really written; a missing record makes the parsing throw.
  expect(JSON.parse(localStorage.getItem('rovuze_user_config') ?? '').panels[0].tts.volume).toBe(1)
  expect(Math.max(...costs)).toBeLessThan(1)
})
