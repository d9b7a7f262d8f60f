/*
 * Mounts the recordings panel over a fake phone shell and operates it as a user would, by clicking
 * controls found by their visible text. Each test opens the panel with its own rows, acts, lets
 * pending work settle and then checks the page, the store or the rows left on the phone. The rows
 * sit in an array shared with the fake plugin, so a test can change the phone's files behind the
 * panel's back.
 */
import { expect, it } from 'vitest'
import type { RecordingListRow } from '@shared/desktop/recordings'
import { useAccountContextStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { useLocalRecordingsStore } from '../store'
import { ADA, enterPhone, recordingRow, settle, show } from '../testing/shells'
import RecordingsPanel from './RecordingsPanel.vue'

const firstRow = () => document.querySelector('li')!

/**
 * Matches the whole trimmed text, so "Select" doesn't hit "Select all". If no control matches,
 * nothing is clicked and no error is raised, which leaves it to the expectations that follow to
 * notice.
 */
async function press(text: string, within = 'section'): Promise<void> {
  const controls = [...document.querySelectorAll<HTMLElement>(`${within} button, ${within} label`)]
  controls.find((control) => control.textContent.trim() === text)?.click()
  await settle()
}

async function open(rows: RecordingListRow[]) {
  const shell = enterPhone()
  const onPhone = shell.plugin.rowsOf(ADA)
  // Pushes into the plugin's own array instead of replacing it, so onPhone keeps showing what is
  // on the phone after deletions.
  onPhone.push(...rows)
  const store = useLocalRecordingsStore()
  await store.refresh(false)
  return { ...shell, onPhone, store, router: show(RecordingsPanel) }
}

/**
 * Checks that the dialog is there, because a later press inside it would otherwise do nothing and
 * the test could pass for the wrong reason.
 */
async function askToDeleteAll(): Promise<void> {
  for (const text of ['Select', 'Select all', 'Delete']) await press(text)
  expect(document.querySelector('[role=alertdialog]')).not.toBeNull()
}

const confirm = () => press('Delete', '[role=alertdialog]')

// The third recording has no task end, so its box is disabled and "Select all" takes the other
// two. One of those two deletions is refused, which gives one deleted, one failed and none
// skipped. Two rows remain: the failed one, still checked, and the disabled one.
it('deletes what may be deleted, reports the rest and leaves it checked', async () => {
  const { plugin, toasts } = await open([
    recordingRow(1),
    recordingRow(2),
    recordingRow(3, { taskEndedAt: undefined }),
  ])
  await askToDeleteAll()
  plugin.refuse('deleteReviewed', new Error('failed'))
  await confirm()
  expect(toasts).toEqual(['Deleted: 1. Failed: 1. Skipped: 0.'])
  const boxes = [...document.querySelectorAll<HTMLInputElement>('li input')].map((box) => [
    box.checked,
    box.disabled,
  ])
  expect(boxes).toEqual([
    [true, false],
    [false, true],
  ])
})

it('says that a part of a recording is missing, and still plays it', async () => {
  await open([recordingRow(1, { incomplete: true })])
  expect(firstRow().querySelector('.status')?.textContent.trim()).toBe('Incomplete')
  expect(firstRow().classList).toContain('is-playable')
})

it('lets no confirmation outlive its workspace', async () => {
  const { onPhone } = await open([recordingRow(1)])
  await askToDeleteAll()
  // The switch comes while the dialog is open, so the confirmation asked for in the old workspace
  // must no longer delete anything.
  useAccountContextStore().switchToEnterprise(5)
  await confirm()
  expect(onPhone).toHaveLength(1)
})

// An empty recording keeps its plain title yet can't be played, while a failed deletion or a lost
// link to the record doesn't stop playback. The title with markup must appear as literal text,
// which it wouldn't if it were inserted as HTML.
it.each([
  [{}, 'Meeting 1', true],
  [{ title: '<img src=x onerror=alert(1)>' }, '<img src=x', true],
  [{ missing: true }, 'File missing', false],
  [{ unreadable: true }, 'File cannot be read', false],
  [{ state: 'recording' }, 'Recording in progress', false],
  [{ empty: true }, 'Meeting 1', false],
  [{ deleteFailure: 'held' }, 'Could not be deleted: the file is in use', true],
  [{ taskId: 0 }, 'Linked record unavailable', true],
] as const)('shows a row with %o as "%s"; a click plays it: %s', async (fields, text, plays) => {
  const { store } = await open([recordingRow(1, fields)])
  expect(firstRow().textContent).toContain(text)
  firstRow().click()
  await settle()
  expect(store.playing).toBe(plays)
})

it('plays on after a double click', async () => {
  const { store } = await open([recordingRow(1)])
  // A double click delivers two click events, with detail 1 and 2. Treating the second as a click
  // of its own would pause what the first one started.
  for (const detail of [1, 2]) {
    firstRow().dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
    await settle()
  }
  expect(store.playing).toBe(true)
})

it('lists again when the user comes back to the window', async () => {
  const { onPhone } = await open([recordingRow(1)])
  window.dispatchEvent(new Event('blur'))
  // Changed while the window is without focus, so only a new listing on its return can show it.
  onPhone[0]!.missing = true
  window.dispatchEvent(new Event('focus'))
  await settle()
  expect(firstRow().textContent).toContain('File missing')
})

it('opens no settings later on when the user stays for unsaved edits', async () => {
  const { router } = await open([])
  // A guard that returns false cancels the navigation, as when the user chooses to stay.
  router.beforeEach(() => false)
  await press('Recording settings')
  expect(useUiStore().showUserProfileModal).toBe(false)
})
