/** What it costs the interface thread to drag a slider whose every position is kept. */
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { useUserConfigStore } from '../userConfigStore'

export interface SettingsBenchResult {
  /** For one step of the slowest slider. */
  readonly stepMs: number
  /** For writing the same record from a plain object. */
  readonly plainWriteMs: number
}

const STEPS = 100
const DRAGS = 9
const USED_LANGUAGES = 50
const PLAIN_KEY = 'bench_plain_config'

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

/** ms a step. Browsers round the clock, so a single step can't be timed. */
function drag(step: (position: number) => void): number {
  const begin = performance.now()
  for (let index = 1; index <= STEPS; index++) step(index / STEPS)
  return (performance.now() - begin) / STEPS
}

export function runSettingsBench(): SettingsBenchResult {
  localStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  const store = useUserConfigStore(pinia)
  for (let index = 0; index < USED_LANGUAGES; index++) {
    store.markUserSelectedModel('pair', `l${index}`, 'en', '1.1')
  }
  const record = JSON.parse(JSON.stringify(store.config))
  const sliders: ((position: number) => void)[] = [
    (position) => (store.config.panels[0].tts.volume = position),
    (position) => store.updatePipConfig({ widgetOpacity: 40 + 60 * position }),
    (position) => store.updatePanelFontSize(0, 12 + position, false),
    (position) => {
      record.panels[0].tts.volume = position
      localStorage.setItem(PLAIN_KEY, JSON.stringify(record))
    },
  ]
  const drags = Array.from({ length: DRAGS }, () => sliders.map(drag))
  const [volume, opacity, fontSize, plainWriteMs] = sliders.map((_, at) =>
    median(drags.map((one) => one[at]!)),
  )
  return { stepMs: Math.max(volume!, opacity!, fontSize!), plainWriteMs: plainWriteMs! }
}
