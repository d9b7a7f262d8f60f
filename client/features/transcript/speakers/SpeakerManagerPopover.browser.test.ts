import { afterEach, expect, test } from 'vitest'
import { type App, createApp, h, reactive } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { loadLocale } from '@/locales'
import SpeakerManagerPopover from './SpeakerManagerPopover.vue'

let app: App
afterEach(() => app.unmount())

const BLACK = '#000000'
const state = reactive({
  speakers: [
    { id: '0', name: 'Default Speaker', color: BLACK },
    { id: '2', name: 'Hannah', color: '#ff4757' },
  ],
})
const news: unknown[] = []

async function mountChips(): Promise<void> {
  await loadLocale('en-US')
  const host = document.body.appendChild(document.createElement('div'))
  const onNews = (name: string) => (payload: unknown) => news.push([name, payload])
  const chip = (paragraphId: string) =>
    h(SpeakerManagerPopover, {
      paragraphId,
      speakerId: '2',
      speakers: state.speakers,
      'onUpdate:speakerId': onNews('choose'),
      'onUpdate:speakers': onNews('list'),
      'onRename:speaker': onNews('rename'),
      'onDelete:speaker': onNews('delete'),
    })
  app = createApp({ render: () => [chip('p1'), chip('p2')] })
  app.mount(host)
}
const chips = () => [...document.querySelectorAll<HTMLElement>('button.speaker')]
const buttons = (name: string) => [
  ...document.querySelectorAll<HTMLElement>(`[aria-label="${name}"]:is(button)`),
]
const isListOpen = () => chips().map((one) => one.getAttribute('aria-expanded'))

test('a speaker is renamed, replaced and deleted from the name in front of a paragraph', async () => {
  await mountChips()
  chips()[0]!.click()
  await expect.poll(() => buttons('Rename').length).toBe(2)
  // Nobody can take over what the default speaker said.
  expect(buttons('Delete')).toHaveLength(1)

  buttons('Rename')[1]!.click()
  await expect.poll(() => document.activeElement?.nodeName).toBe('INPUT')
  const input = document.activeElement as HTMLInputElement
  const write = async (name: string): Promise<void> => {
    input.value = name
    input.dispatchEvent(new Event('input'))
    await expect
      .poll(() => input.form!.querySelector<HTMLButtonElement>('[type=submit]')!.disabled)
      .toBe(!name.trim())
    input.form!.requestSubmit()
  }
  await write('  ')
  expect(news).toEqual([])
  await write(' Omar ')
  expect(news.splice(0)).toEqual([
    ['list', [state.speakers[0], { ...state.speakers[1], name: 'Omar' }]],
    ['rename', { speakerId: '2', name: 'Omar' }],
  ])

  document.querySelectorAll<HTMLElement>('.speaker-row > .menu-row').forEach((row) => row.click())
  expect(news.splice(0)).toEqual([['choose', '0']])

  buttons('Delete')[0]!.click()
  await expect.poll(() => document.body.textContent).toContain('merged into Default Speaker.')
  document.querySelectorAll<HTMLFormElement>('.speaker-action').forEach((form) => form.requestSubmit())
  expect(news.splice(0)).toEqual([
    ['list', [state.speakers[0]]],
    ['delete', { deletedSpeakerId: '2', targetSpeakerId: '0' }],
  ])

  // By keyboard nothing is pressed beside the open list.
  chips()[1]!.click()
  await expect.poll(isListOpen).toEqual(['false', 'true'])
})
