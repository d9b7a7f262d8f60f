import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { expect, it } from 'vitest'
import { useUserConfigStore } from './userConfigStore'

const KEY = 'rovuze_user_config'

/** Milliseconds that a step costs, whatever else the machine does: the median step of the best drag. */
function dragSlider(step: (position: number) => void): number {
  const drags = [1, 2, 3].map(() => {
    const costs = Array.from({ length: 100 }, (_, index) => {
      const start = performance.now()
      step((index + 1) / 100)
      return performance.now() - start
    })
    return costs.sort((a, b) => a - b)[50] ?? Infinity
  })
  return Math.min(...drags)
}

it('lets a slider be dragged without holding the interface up', () => {
  localStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  const store = useUserConfigStore(pinia)
  // A record of somebody who has tried many languages.
  for (let index = 0; index < 50; index += 1) {
    store.markUserSelectedModel('pair', `l${index}`, 'en', '1.1')
  }

  const dragVolume = (): number => dragSlider((position) => (store.config.panels[0].tts.volume = position))
  const costs = [
    dragVolume(),
    dragSlider((position) => store.updatePipConfig({ widgetOpacity: 40 + 60 * position })),
    dragSlider((position) => store.updatePanelFontSize(0, 12 + position, false)),
  ]
  // Another window's record has to be read and joined with this one's at every step.
  localStorage.setItem(
    KEY,
    localStorage.getItem(KEY)!.replace('"showChinesePinyin":false', '"showChinesePinyin":true'),
  )
  costs.push(dragVolume())
  console.info('ms a step:', costs.map((cost) => cost.toFixed(3)).join(', '))
  const saved = JSON.parse(localStorage.getItem(KEY) ?? 'null')
  expect([saved.panels[0].tts.volume, saved.global.pip.widgetOpacity]).toEqual([1, 100])
  expect(saved.global.showChinesePinyin).toBe(true)
  expect(Math.max(...costs)).toBeLessThan(1)
})
