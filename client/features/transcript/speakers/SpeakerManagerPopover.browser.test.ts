/*
 * Mounts two chips for the same speaker in a real browser and compares what clicks, forms and keys
 * emit with what is expected. The handlers that `mountChips` passes push pairs of event and
 * payload into the shared `emitted`, and the tests drain it with `splice(0)`, so each check sees
 * just what came since the last one. Nothing writes an emitted list back, so both speakers stay in
 * the props after a rename or a deletion.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { type App, createApp, h, reactive } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import { loadLocale } from '@/locales'
import SpeakerManagerPopover from './SpeakerManagerPopover.vue'

let app: App
afterEach(() => {
  app.unmount()
  // A list that is still fading would offer its buttons to the next test.
  document.body.replaceChildren()
  // The phone test sets this global, and the tests after it would otherwise run as if inside the
  // app.
  delete window.Capacitor
})

const BLACK = '#000000'
const state = reactive({
  speakers: [
    { id: '0', name: 'Default Speaker', color: BLACK },
    { id: '2', name: 'Hannah', color: '#ff4757' },
  ],
})
/**
 * Not emptied between tests: one that leaves entries here would break a later `toEqual([])`.
 */
const emitted: unknown[] = []

async function mountChips(): Promise<void> {
  await loadLocale('en-US')
  const host = document.body.appendChild(document.createElement('div'))
  const record = (name: string) => (payload: unknown) => emitted.push([name, payload])
  const chip = (paragraphId: string) =>
    h(SpeakerManagerPopover, {
      paragraphId,
      speakerId: '2',
      speakers: state.speakers,
      unsavedNames: new Map([['2', 'Hanna']]),
      'onUpdate:speakerId': record('choose'),
      'onUpdate:speakers': record('list'),
      'onRename:speaker': record('rename'),
      'onDelete:speaker': record('delete'),
    })
  app = createApp({ render: () => [chip('p1'), chip('p2')] })
  app.mount(host)
}
const chips = () => [...document.querySelectorAll<HTMLElement>('button.speaker')]
/**
 * The rename dialog carries the label Rename as well, hence the limit to button elements.
 */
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

  // The rows follow the order of `speakers`, so index 1 is Hannah's.
  buttons('Rename')[1]!.click()
  await expect.poll(() => document.activeElement?.nodeName).toBe('INPUT')
  const input = document.activeElement as HTMLInputElement
  // The unsaved 'Hanna' wins over the stored 'Hannah'.
  expect(input.value).toBe('Hanna')
  // Assigning `value` fires no event, so `input` is sent by hand. `requestSubmit()` without a
  // button submits even while the submit button is disabled, so the blank name also tests the
  // form's own refusal.
  const write = async (name: string): Promise<void> => {
    input.value = name
    input.dispatchEvent(new Event('input'))
    await expect
      .poll(() => input.form!.querySelector<HTMLButtonElement>('[type=submit]')!.disabled)
      .toBe(!name.trim())
    input.form!.requestSubmit()
  }
  await write('  ')
  expect(emitted).toEqual([])
  await write(' Omar ')
  expect(emitted.splice(0)).toEqual([
    ['list', [state.speakers[0], { ...state.speakers[1], name: 'Omar' }]],
    ['rename', { speakerId: '2', name: 'Omar' }],
  ])

  // Both rows are pressed, yet only '0' is reported; '2' is the speaker that the chip already has.
  document.querySelectorAll<HTMLElement>('.speaker-row > .menu-row').forEach((row) => row.click())
  expect(emitted.splice(0)).toEqual([['choose', '0']])

  buttons('Delete')[0]!.click()
  await expect.poll(() => document.body.textContent).toContain('merged into Default Speaker.')
  const confirm = [...document.querySelectorAll<HTMLElement>('.speaker-action [type=submit]')].at(-1)!
  // Computed colours come back resolved, so a probe that uses the variable gives a value in the
  // same notation to compare with.
  const danger = confirm.appendChild(document.createElement('i'))
  danger.style.color = 'var(--rv-danger)'
  expect(getComputedStyle(confirm).backgroundColor).toBe(getComputedStyle(danger).color)
  document.querySelectorAll<HTMLFormElement>('.speaker-action').forEach((form) => form.requestSubmit())
  expect(emitted.splice(0)).toEqual([
    ['list', [state.speakers[0]]],
    ['delete', { deletedSpeakerId: '2', targetSpeakerId: '0' }],
  ])

  // By keyboard nothing is pressed beside the open list.
  chips()[1]!.click()
  await expect.poll(isListOpen).toEqual(['false', 'true'])
})

test('a press beside an open form closes the form, the next one the list', async () => {
  await mountChips()
  const beside = document.body.appendChild(document.createElement('p'))
  beside.textContent = 'elsewhere'
  chips()[0]!.click()
  await expect.poll(() => buttons('Rename').length).toBe(2)
  for (const form of ['Color', 'Rename', 'Delete']) {
    // The last match is taken because the default speaker's row has no Delete, while Hannah's has
    // all three.
    const trigger = buttons(form).at(-1)!
    trigger.click()
    await expect.poll(() => trigger.getAttribute('aria-expanded')).toBe('true')
    // Unlike `click()`, this sends real pointer presses, which is what closing from beside depends
    // on.
    await userEvent.click(beside)
    expect([trigger.getAttribute('aria-expanded'), ...isListOpen()]).toEqual(['false', 'true', 'false'])
  }
  await userEvent.click(beside)
  expect(isListOpen()).toEqual(['false', 'false'])
})

test('a double click on a name marks nothing, which would hold live text still', async () => {
  await mountChips()
  await userEvent.dblClick(chips()[0]!)
  expect(String(document.getSelection())).toBe('')
})

test('in the phone app the list makes way for a dialog with the name ready to be replaced', async () => {
  // Set before mounting, so that the popover finds the phone app from its first render.
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'ios', Plugins: {} }
  await mountChips()
  const dialog = () => document.querySelector('[aria-modal][aria-label=Rename]')
  async function openDialog(): Promise<void> {
    chips()[0]!.click()
    await expect.poll(() => buttons('Rename').length).toBe(2)
    buttons('Rename')[1]!.click()
    await expect.poll(() => dialog()?.querySelector('input:focus')).toBeTruthy()
    expect(isListOpen()).toEqual(['false', 'false'])
  }
  await openDialog()
  document.querySelector<HTMLElement>('.base-dialog-mask')!.click()
  await expect.poll(dialog).toBeNull()
  expect(emitted).toEqual([])

  await openDialog()
  // Nothing clears the field first: the result is 'Omar' and not 'HannaOmar' only if the old name
  // was selected on opening.
  await userEvent.keyboard('Omar {Enter}')
  expect(emitted.splice(0).at(-1)).toEqual(['rename', { speakerId: '2', name: 'Omar' }])
  await expect.poll(dialog).toBeNull()
})
