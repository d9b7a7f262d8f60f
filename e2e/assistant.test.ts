/*
 * Drives the assistant's settings in a browser page against a local service: keywords, context,
 * file import, learned keywords and the notices around them. One stage serves the whole file,
 * while its world is reset and a new visitor opened before each test. The tests act through
 * accessible names and then look straight into the service's world, with `stored` for the saved
 * settings and `task` for what a start or resume carried. `cause` makes chosen requests slow or
 * lets them fail, so that saving and loading can be caught halfway.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { assistantOf, type KeywordEntry } from '../local/service/keywords'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTask, readUntil, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause } from './support/tasks'

const CONFIG = '/user/ai-config'

let stage: Stage
let visitor: Visitor
let page: Page
beforeAll(async () => {
  stage = await openStage()
})
beforeEach(async () => {
  // Comes before the visitor, so that the page loads from an empty world.
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  page = visitor.page
  await comeBack(page, stage)
})
afterEach(async () => {
  await visitor.close()
  // Checked after the close, so problems that arise while closing count as well.
  expect(visitor.problems).toEqual([])
})
// The stage is missing when opening it has failed; that error should be the one reported.
afterAll(() => stage?.close())

/**
 * Without `exact` a name also matches as a part of a longer one: "Add" would find "Add Keywords"
 * too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
const editor = () => dialog('AI Assistant')
const field = (name: string) => page.getByRole('textbox', { name, exact: true })
const tags = () => editor().getByRole('list', { name: 'Keywords' }).getByRole('listitem').allInnerTexts()

/**
 * Reads the world anew at each call and takes its first user, so the visitor has to be that one.
 */
const stored = () => assistantOf(stage.service.world, [...stage.service.world.users.values()][0]!.id)
const storedWords = () => stored().keywordEntries.map(({ hotWord }) => hotWord)
/**
 * A Map keeps the order of insertion, so the last entry is the newest task. Before the first start
 * there is none.
 */
const task = () => [...stage.service.world.tasks.values()].at(-1)

async function openEditor(): Promise<void> {
  await page.locator('.assistant-button').click()
  await field('Context').waitFor()
}

async function closeEditor(): Promise<void> {
  await editor().getByRole('button', { name: 'Close' }).click()
  await editor().waitFor({ state: 'detached' })
}

async function startTask(): Promise<void> {
  await startButton(page).click()
  await button('Pause Translation').waitFor()
}

/**
 * Has the local service learn a keyword for the newest task, so a task must have been started. The
 * pointer is left on the notice.
 */
async function learn(keyword: Partial<KeywordEntry>): Promise<void> {
  await fetch(`${stage.service.url}/_local/tasks/${task()!.id}/keyword`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(keyword),
  })
  // Under the pointer it waits, however slow the machine is.
  await page.getByRole('status').filter({ hasText: keyword.hotWord }).hover()
}

/** Two notices that stay. */
async function showNotices(): Promise<void> {
  await page.evaluate(() => {
    const { showMessage, showPersistent } = window.__toastDemo as Record<string, (text: string) => void>
    showMessage!('Another microphone is used.')
    showPersistent!('Playback is behind.')
  })
  await page.getByText('Playback is behind.').waitFor()
}

/**
 * Names the pairs of elements whose boxes overlap. `slice(at + 1)` takes each pair once and no
 * element with itself. Touching edges do not count: a box from 0 to 100 and one from 100 to 200
 * fail at `100 < 100`. Selectors without a match add no box, so a test has to wait for its notices
 * first, or an empty result proves nothing.
 */
const findOverlaps = (among: string[]): Promise<string[]> =>
  page.evaluate((selectors) => {
    const boxes = selectors
      .flatMap((selector) => [...document.querySelectorAll(selector)])
      .map((one) => ({ name: one.className, box: one.getBoundingClientRect() }))
    return boxes.flatMap(({ name, box }, at) =>
      boxes
        .slice(at + 1)
        .filter(
          ({ box: { left, right, top, bottom } }) =>
            box.left < right && left < box.right && box.top < bottom && top < box.bottom,
        )
        .map((other) => `${name} and ${other.name}`),
    )
  }, among)

it('starts and resumes a task with what was typed, also right after the page has loaded', async () => {
  await openEditor()
  await field('Keywords').pressSequentially('Kestrel,handover=移交')
  // The comma separates the two keywords, and Enter completes the last.
  await field('Keywords').press('Enter')
  await field('Context').fill('I install warehouse equipment.')
  await expect.poll(tags).toEqual(['Kestrel', 'handover = 移交'])
  await expectAccessible(page, 'the editor')
  await closeEditor()
  await expect.poll(() => stored().context).toBe('I install warehouse equipment.')

  // The settings take two seconds to load after the reload, so the start is pressed before they
  // are there and must carry them all the same.
  await cause(stage.service, { http: { path: CONFIG, method: 'GET', delayMs: 2000 } })
  await page.reload()
  await startTask()
  expect(task()!.start).toMatchObject({
    personalizationIntent: true,
    aiContextData: {
      knowledgeBaseType: 'personal',
      keywords: 'Kestrel,handover = 移交',
      context: 'I install warehouse equipment.',
    },
  })

  await openEditor()
  await field('Context').click()
  await page.getByText('Cannot modify AI configuration during translation task').waitFor()
  expect(await field('Keywords').isDisabled()).toBe(true)
  await expectAccessible(page, 'the locked editor')
  await closeEditor()

  await button('Pause Translation').click()
  await button('Resume Translation').waitFor()
  await openEditor()
  await button('Delete Kestrel').click()
  await field('Context').fill('Today: customs.')
  // Left without Enter: closing the editor has to take over what still stands in the field.
  await field('Keywords').fill('Ningbo')
  // Saving the keyword lasts longer than the way to the resume button, so the resume must not go
  // out with the old list.
  await cause(stage.service, { http: { path: `${CONFIG}/keywords`, method: 'POST', delayMs: 1500 } })
  await closeEditor()
  await button('Resume Translation').click()
  await expect
    .poll(() => task()!.messages.find(({ action }) => action === 'resume')?.data, { timeout: 10_000 })
    .toMatchObject({
      keywordResumeMode: 'refresh',
      aiContextData: { keywords: 'handover = 移交,Ningbo', context: 'Today: customs.' },
    })
})

it('follows what another device changes, and overwrites none of it', async () => {
  const onOff = editor().getByRole('button', { name: 'Enabled' })
  await openEditor()
  await closeEditor()
  // This is the service's own record, so writing to it acts like a change from another device,
  // unknown to the page.
  const other = stored()
  other.context = 'Written on the phone.'
  await openEditor()
  await onOff.click()
  await closeEditor()
  await expect.poll(() => other.isActivated).toBe(false)
  // Only the switch was touched here, so saving it must not send back an older context.
  expect(other.context).toBe('Written on the phone.')

  // The page is not reloaded, so the start has to fetch these values itself.
  Object.assign(other, {
    isActivated: true,
    context: 'Written later.',
    keywordEntries: [{ hotWord: 'Kestrel', source: 'manual' }],
  })
  await startTask()
  expect(task()!.start).toMatchObject({
    aiContextData: { keywords: 'Kestrel', context: 'Written later.' },
  })
})

it('keeps the notice of a learned keyword off the settings', async () => {
  await startTask()
  await learn({ hotWord: 'Kestrel' })
  // Under the pointer it would stay for ever.
  await button('Undo').hover()
  // A real click would move the pointer off the notice. The bare event leaves it there, so the
  // notice has to go because of the settings.
  await button('Profile').dispatchEvent('click')
  await page.getByRole('dialog', { name: 'Settings', exact: true }).waitFor()
  await page.locator('.keyword-feedback').waitFor({ state: 'detached' })
})

it('leaves the task’s buttons in reach on a phone while it tells of a learned keyword', async () => {
  await page.setViewportSize({ width: 390, height: 844 })
  await startTask()
  await learn({ hotWord: 'Kestrel' })
  const covered = await page.locator('.assistant-button').evaluate(async (assistant) => {
    // The place is measured only when the button has stopped moving.
    await Promise.all(assistant.getAnimations().map(({ finished }) => finished))
    const end = document.querySelector('.is-stop')!.getBoundingClientRect()
    // The gap from the assistant's left edge to the stop button's right edge, negative when they
    // stand apart: 300 - 320 gives -20.
    return end.right - assistant.getBoundingClientRect().left
  })
  expect(covered).toBeLessThan(0)
})

it.each([1200, 390])('shows every notice of a task in a place of its own, %i px wide', async (width) => {
  stage.service.world.settings.notices = [
    {
      id: 7,
      title: 'Maintenance on Sunday',
      content: 'From 02:00 to 03:00.',
      actionUrl: 'https://example.com',
    },
  ]
  await page.setViewportSize({ width, height: 844 })
  // The page had loaded before the notice was set, so it has to load again to get it.
  await page.reload()
  await button('View details').waitFor()
  await startTask()
  await learn({ hotWord: 'Kestrel' })
  await showNotices()
  const notices = [
    '.app-header :is(.mode-control, .audio-source, .round-control)',
    '.service-notice',
    '.keyword-feedback',
    '.el-message',
    '.persistent-toast',
    '.translate-panels-item:not(.is-hidden) .panel-head',
  ]
  // Polled, since the notices may still be moving into place.
  await expect.poll(() => findOverlaps(notices)).toEqual([])
})

it.each([1200, 390])('covers no words of a young transcript with notices, %i px wide', async (width) => {
  await page.setViewportSize({ width, height: 844 })
  await startTask()
  // A press that comes sooner still counts as one of a double click on Start.
  await readUntil(page, 0, 'Good morning, everyone')
  // The text stands still, so a covered row stays covered.
  await button('Pause Translation').click()
  await button('Resume Translation').waitFor()
  await showNotices()
  const rows = '.translate-panels-item:not(.is-hidden) .transcript-row'
  await expect.poll(() => findOverlaps(['.el-message', '.persistent-toast', rows])).toEqual([])
  await expectAccessible(page, 'the notices')
})

it('tells of a learned keyword, which can be undone or corrected, and remembers the task', async () => {
  await startTask()
  await learn({ hotWord: 'Kestrel' })
  await expectAccessible(page, 'the feedback')
  // The keyword is stored before anybody confirms it; Undo has to take it out again.
  expect(storedWords()).toContain('Kestrel')
  await button('Undo').click()
  await button('Undo').waitFor({ state: 'detached' })
  expect(storedWords()).not.toContain('Kestrel')

  await learn({ hotWord: 'Ningpo', targetWord: '宁波' })
  await button('Edit').click()
  await field('Hot word').fill('Ningbo')
  await expectAccessible(page, 'the correction')
  await field('Hot word').press('Enter')
  await page.getByText('Keyword saved. Pause and resume the task to apply it.').waitFor()
  // The correction replaces the entry and keeps its translation, so the misspelt word must be
  // gone.
  expect(stored().keywordEntries[0]).toMatchObject({ hotWord: 'Ningbo', targetWord: '宁波' })
  expect(storedWords()).not.toContain('Ningpo')

  await endTask(page)
  await page.reload()
  await openEditor()
  await button('View details').click()
  await dialog('Personalization').getByRole('heading', { name: 'Background' }).waitFor()
  await expectAccessible(page, 'the memory')
  await dialog('Personalization').getByRole('button', { name: 'Close' }).click()
  await button('Personalization settings').click()
  await page.getByRole('switch', { name: 'Add to Context' }).click()
  // Waits until the switch shows its new state before the editor is closed; the next start then
  // has to go without personalisation.
  await page.getByRole('switch', { name: 'Add to Context', checked: false }).waitFor()
  await expectAccessible(page, "the memory's switches")
  await closeEditor()
  await startTask()
  expect(task()!.start).toMatchObject({ personalizationIntent: false })
})

it('imports a table of keywords, and nothing from a file that is none', async () => {
  const table = (rows: string) => `Hot word,Target word\r\n${rows}`
  async function upload(content: string | Buffer, name = 'terms.csv'): Promise<void> {
    // Waiting begins before the click, or the chooser could open unnoticed.
    const chooser = page.waitForEvent('filechooser')
    await button('Upload CSV').click()
    await (await chooser).setFiles({ name, mimeType: 'text/csv', buffer: Buffer.from(content) })
  }
  await openEditor()
  await button('Add Keywords').click()
  await expectAccessible(page, 'the keyword form')
  await field('Hot word').and(page.locator(':focus')).waitFor()

  // `word0` to `word4999` make 38,890 characters without separators, far above the limit of 2000.
  const distinctRows = Array.from({ length: 5000 }, (_, at) => `word${at},`).join('\n')
  // Content, expected message and, where it matters, the file's name. The second has a sound table
  // and is refused for its name alone; the last is a table of about 4 MB.
  const refused: [content: string | Buffer, message: string, name?: string][] = [
    ['', 'The CSV file is empty'],
    [table('a,b'), 'The file must be a CSV file', 'terms.xlsx'],
    [Buffer.from([0x50, 0x4b, 3, 4, 0, 0xff, 0x81]), 'The CSV header must be'],
    [table('?!,\n'.repeat(5000)), 'No valid keywords recognized'],
    [table(distinctRows), 'would exceed the 2000-character limit'],
    [table('a,b\n'.repeat(1_000_000)), 'Unable to read or parse this CSV file'],
  ]
  for (const [content, message, name] of refused) {
    await upload(content, name)
    await page.getByRole('alert').filter({ hasText: message }).waitFor()
    expect(await button('Add').isDisabled(), message).toBe(true)
    // Clears the form, so that the next file does not meet the message of this one.
    await button('Remove file').click()
  }

  // In Latin-1 the é is a single byte that is not valid UTF-8 here, so the import must cope with
  // both encodings. The header counts as row 1, which makes `,lost` row 4; the sound rows are
  // still imported.
  await upload(Buffer.from(table('café,\nsite plan,Lageplan\n,lost\n'), 'latin1'))
  await page.getByText('Row 4: Hot word is required').waitFor()
  await expectAccessible(page, 'the import')
  await button('Add').click()
  await expect.poll(tags).toEqual(['café', 'site plan = Lageplan'])
  expect(storedWords()).toEqual(['café', 'site plan'])
})

it('keeps what was typed when saving fails, and sends it again', async () => {
  const failNext = (method: string, path: string) =>
    cause(stage.service, { http: { method, path, status: 500 } })
  await openEditor()
  await button('Add Keywords').click()
  await field('Hot word').fill('Kestrel')
  await failNext('POST', `${CONFIG}/keywords`)
  await button('Add').click()
  await page.getByText('Could not save. Please retry').waitFor()
  // The form has kept the word, and the planned failure is used up, so the same press now
  // succeeds.
  await button('Add').click()
  await dialog('Add Keywords').waitFor({ state: 'detached' })
  expect(storedWords()).toEqual(['Kestrel'])

  await field('Context').fill('Not to be lost.')
  await failNext('PATCH', CONFIG)
  // Set up before the closing that triggers the save, and awaited after it, so the editor reopens
  // only when the refusal has arrived.
  const refusal = page.waitForResponse((response) => response.status() === 500)
  await closeEditor()
  await refusal
  await openEditor()
  expect(await field('Context').inputValue()).toBe('Not to be lost.')
  // Closing again, with nothing typed anew, must send the context that was refused.
  await closeEditor()
  await expect.poll(() => stored().context).toBe('Not to be lost.')
})
