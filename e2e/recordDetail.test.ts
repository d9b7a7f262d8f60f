import { readFile } from 'node:fs/promises'
import type { Page, Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest'
import { applyFaults, type Faults } from '../local/service/faults'
import { saveProfile } from '../local/service/records/edits'
import { allGrants } from '../local/service/records/grants'
import { changeRecord } from '../local/service/records/record'
import { samplesOf } from '../local/service/records/meetings'
import { seedRecords } from '../local/service/records/samples'
import { storeSummary, summariesOf } from '../local/service/records/summaries'
import { expectAccessible } from './support/accessibility'
import { readDocument, readZip } from './support/files'
import { comeBack } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './support/stage'

const TITLE = 'Budget review, second half'
const MARKUP = '<img src=x onerror=alert(1)><b>bold</b>'

let stage: Stage
let visitor: Visitor
let page: Page
let ids: number[]

beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
afterEach(async () => {
  await visitor.close()
  expect(visitor.problems).toEqual([])
})

const ask = (faults: Faults) => applyFaults(stage.service.world, faults)
const original = () => page.getByRole('region', { name: 'Original', exact: true })
const summary = () => page.getByRole('region', { name: 'AI Summary' })
const tool = (name: string) => original().getByRole('button', { name, exact: true })
const speaker = (name: string) => original().getByRole('button', { name }).first()
const field = (name: string) => page.getByRole('textbox', { name })
const entry = (name: string | RegExp) =>
  page.getByRole('menu').last().getByText(name, { exact: true }).locator('..')
const clipboard = () => page.evaluate(() => navigator.clipboard.readText())
const told = (text: string) => page.getByText(text, { exact: true }).last().waitFor()

async function arrive(options: VisitorOptions = {}): Promise<void> {
  stage.service.world.reset()
  ids = seedRecords(stage.service.world, { target: 'ada@example.com', library: 'dozen' })
  visitor = await openVisitor(stage, options)
  page = visitor.page
  await visitor.context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await comeBack(page, stage)
}

async function openRecord(query = `id=${ids[0]}`): Promise<void> {
  await page.goto(new URL(`/global/trans-task?${query}`, stage.client.url).href)
  await original().locator('time').first().waitFor()
}

async function choose(...names: (string | RegExp)[]): Promise<void> {
  await tool('More').click()
  for (const name of names) await entry(name).click()
}

async function chooseSummaryLanguage(from: string, to: string): Promise<void> {
  await summary().getByRole('button', { name: from }).click()
  await page.getByRole('menuitemradio', { name: to }).click()
}

async function downloaded(act: () => Promise<void>): Promise<[name: string, content: Buffer]> {
  const [download] = await Promise.all([page.waitForEvent('download'), act()])
  return [download.suggestedFilename(), await readFile(await download.path())]
}

describe('a record', { timeout: 120_000 }, () => {
  it('is corrected with undo, keeps the edits through a failed save, and stands after a reload', async () => {
    await arrive()
    await openRecord()
    await expectAccessible(page, 'a record')
    await tool('Edit').press('Enter')
    await expect.poll(() => page.locator('textarea:focus').count()).toBe(1)
    await page.keyboard.type('Corrected. ')
    await field('Original 00:09').fill('A mistake')
    await tool('Undo').click()
    expect(await field('Original 00:09').inputValue()).not.toBe('A mistake')
    await expectAccessible(page, 'a record being edited')

    const path = `/trans_task/${ids[0]}/paragraph/confirm`
    ask({ http: { path, code: 500, msg: 'Try again later' } })
    let held: Route | undefined
    await page.route(`**${path}`, (route) => (held = route), { times: 1 })
    await tool('Confirm').click()
    await expect.poll(() => held).toBeDefined()
    expect(await field('Original 00:00').isEditable()).toBe(false)
    await held!.continue()
    await told('Try again later')
    expect(await field('Original 00:00').inputValue()).toMatch(/^Corrected\. /)

    await tool('Confirm').click()
    await told('Transcript updated')
    // The layout changes with the window, and must not fall back to the record as it was loaded.
    await page.setViewportSize({ width: 700, height: 800 })
    await summary().waitFor({ state: 'hidden' })
    expect(await original().textContent()).toContain('Corrected. ')
    await openRecord()
    expect(await original().textContent()).toContain('Corrected. ')
    expect(await original().textContent()).not.toContain('A mistake')
  })

  it('is searched and printed by the browser to its end', async () => {
    await arrive()
    const target = 'ada@example.com'
    const [id] = seedRecords(stage.service.world, { target, library: 'long', paragraphs: 600 })
    await openRecord(`id=${id}`)
    const lastTime = '1:29:51'
    await expect.poll(() => page.evaluate(`find('${lastTime}')`)).toBe(true)
    const pdf = (await page.pdf()).toString('latin1')
    const sheets = pdf.match(/\/Type\s*\/Page\b/g)
    expect(sheets!.length).toBeGreaterThan(20)
  })

  it('opens within seconds on a thin line, however long it is', async () => {
    await arrive()
    seedRecords(stage.service.world, { target: 'ada@example.com', library: 'long' })
    await openRecord()
    await page.waitForLoadState('networkidle')
    const protocol = await visitor.context.newCDPSession(page)
    const line = { offline: false, latency: 150, downloadThroughput: 50_000, uploadThroughput: 50_000 }
    await protocol.send('Network.emulateNetworkConditions', line)
    await page.getByRole('button', { name: 'All-day workshop', exact: true }).click()
    await original().getByRole('heading', { name: 'All-day workshop' }).waitFor({ timeout: 20_000 })
  })

  it('keeps unsaved edits when it is left, and asks only before a reload that would take them', async () => {
    await arrive()
    await openRecord(`id=${ids[0]}&from=translation-end`)
    const button = (name: string) => page.getByRole('button', { name, exact: true })
    const asked: string[] = []
    page.on('dialog', (question) => {
      asked.push(question.type())
      void question.dismiss()
    })
    async function leaveWith(text: string): Promise<void> {
      await field('Original 00:00').fill(text)
      await button('Safety briefing for visitors').click()
      await told('Your unsaved changes are kept. You’ll find them where you made them.')
      await original().getByRole('heading', { name: 'Safety briefing for visitors' }).waitFor()
    }
    async function resume(): Promise<string> {
      await button(TITLE).click()
      await button('Continue editing').click()
      return field('Original 00:00').inputValue()
    }
    await tool('Edit').click()
    await leaveWith('Half a thought')
    await page.reload()
    expect([await resume(), ...asked]).toEqual(['Half a thought'])

    await page.evaluate(() => {
      Storage.prototype.setItem = () => {
        throw new DOMException('The storage is full', 'QuotaExceededError')
      }
    })
    await leaveWith('The whole thought')
    await page.evaluate(() => void setTimeout(() => location.reload()))
    await expect.poll(() => asked).toEqual(['beforeunload'])
    expect(await resume()).toBe('The whole thought')
    await button('Close').click()
    await original().waitFor({ state: 'detached' })
  })

  it('renames a speaker for good, and copies what its filters show', async () => {
    await arrive({ colorScheme: 'dark' })
    await openRecord()
    await speaker('Hannah').click()
    const row = page.getByRole('radio', { name: 'Hannah' }).locator('..')
    await row.getByRole('button', { name: 'Rename' }).click()
    await field('Rename').fill('Grace')
    await Promise.all([page.waitForResponse(/detail\/speaker/), page.keyboard.press('Enter')])
    await openRecord()
    await speaker('Grace').waitFor()

    await choose(/^Text filters/, 'Chinese zh')
    await expect.poll(() => entry('Chinese zh').getAttribute('aria-checked')).toBe('false')
    await expectAccessible(page, 'the text filters')
    await tool('Copy Original').click()
    await told('Copy successful')
    const blocks = (await clipboard()).trimEnd().split('\n\n')
    expect(blocks).toHaveLength(24)
    expect(blocks).toContain('Grace :Good morning, everyone, and thank you for joining on time.')
  })

  it('streams a summary, which stays under its language when another is chosen', async () => {
    await arrive()
    storeSummary(stage.service.world, ids[0]!, 'de', 'Die Zusammenfassung')
    await openRecord()
    ask({ answer: { to: 'summary_midway', omit: true } })
    await summary().getByRole('button', { name: 'Start Summary' }).click()
    await summary().getByRole('heading', { name: 'Key points' }).waitFor()
    // The button went, and the focus with it to what took its place.
    await summary().getByRole('group', { name: 'Summary' }).and(page.locator(':focus')).waitFor()
    // The service's own stream has to stall before this test speaks in its place.
    await expect.poll(() => stage.service.world.socketFaults).toEqual([])
    await chooseSummaryLanguage('English', 'German')
    await summary().getByText('Die Zusammenfassung').waitFor()
    ask({ send: { action: 'ai_result', data: { text: 'Still in English' } } })
    ask({ send: { action: 'finish' } })
    await told('Summary Completed')
    await summary().getByRole('button', { name: 'Copy Summary' }).click()
    await expect.poll(clipboard).toBe('Die Zusammenfassung')

    await chooseSummaryLanguage('German', 'English')
    await summary().getByRole('button', { name: 'Start Summary' }).click()
    await summary().getByRole('heading', { name: 'In closing' }).waitFor()
    await summary().getByRole('button', { name: 'English' }).click()
    await expectAccessible(page, 'a summary and its languages')
    await expect.poll(() => summariesOf(stage.service.world, ids[0]!)).toHaveLength(2)
    await openRecord()
    await summary().getByRole('heading', { name: 'In closing' }).waitFor()
  })

  it('is summarised only once its meeting has ended', async () => {
    await arrive()
    const meeting = samplesOf(stage.service.world).get(ids[0]!)!
    const { endedAt } = meeting
    meeting.endedAt = 0
    await openRecord()
    await summary().getByText('Available once the meeting has ended').waitFor()
    await expectAccessible(page, 'the record of a meeting that runs')
    expect(await summary().getByRole('button', { name: 'Start Summary' }).count()).toBe(0)
    expect(await tool('Edit').count()).toBe(0)
    await choose(/^Text filters/, 'Chinese zh')
    await page.keyboard.press('Escape')
    await page.keyboard.press('Escape')
    const translations = original().locator('.detail-target')
    const shown = await translations.count()
    await choose('Rename')
    await page.locator('input:focus').waitFor()
    await page.keyboard.type('Half a name')
    meeting.endedAt = endedAt
    const otherWindow = await visitor.context.newPage()
    await otherWindow.goto(stage.client.url)
    await otherWindow.evaluate(() => localStorage.setItem('transTaskRefresh', String(Date.now())))
    await page.getByText('Start Summary').waitFor()
    expect(await page.locator('input:focus').inputValue()).toBe('Half a name')
    await page.keyboard.press('Escape')
    await tool('Edit').waitFor()
    expect(await translations.count()).toBe(shown)
  })

  it('is downloaded in every format', async () => {
    await arrive()
    storeSummary(stage.service.world, ids[0]!, 'en', '## Decisions\n\n- Testing begins on the twelfth.')
    await openRecord()
    for (const [label, ending] of Object.entries({ Markdown: 'md', DOCX: 'docx', PDF: 'pdf' })) {
      const [name, content] = await downloaded(() => choose('Download', 'Original', label))
      expect(name).toBe(`${TITLE}.${ending}`)
      const text = readDocument(name, content)
      for (const words of [TITLE, '林静', 'thank you for joining on time.', '感谢大家准时参加']) {
        expect(text).toContain(words)
      }
    }

    const [zipName, zip] = await downloaded(() => choose('Download', 'Original + Summary', 'DOCX'))
    expect(zipName).toBe(`${TITLE}-docx.zip`)
    expect(Object.entries(readZip(zip)).map(([name, content]) => readDocument(name, content))).toEqual([
      expect.stringContaining('Ningbo'),
      expect.stringContaining('Testing begins on the twelfth.'),
    ])

    await summary().getByRole('button', { name: 'Download' }).click()
    const summaryFile = await downloaded(() => entry('PDF').click())
    expect(readDocument(...summaryFile)).toMatch(/Decisions.*Testing begins on the twelfth\.$/)
  })

  it('shows markup in titles, names and summaries as text, and runs none', async () => {
    await arrive()
    const { world } = stage.service
    changeRecord(world, ids[0]!, { name: MARKUP })
    saveProfile(world, ids[0]!, { speakerId: '1', alias: MARKUP })
    const hostile = '<script>alert(1)</script><img src=x onerror=alert(1)>\n\n[A link](javascript:alert(1))'
    storeSummary(world, ids[0]!, 'de', hostile)
    page.on('dialog', (dialog) => visitor.problems.push(dialog.message()))
    await openRecord()
    await original().getByRole('heading', { name: MARKUP }).waitFor()
    await speaker(MARKUP).waitFor()
    await summary().getByRole('button', { name: 'Start Summary' }).click()
    await told('Summary Completed')
    await expect.poll(() => summary().textContent()).toContain(MARKUP)
    expect(await page.locator('img[src=x], .task-detail b').count()).toBe(0)
    expect(visitor.problems).toEqual([])

    await chooseSummaryLanguage('English', 'German')
    await summary().getByText('A link').waitFor()
    expect(await summary().locator('script, [onerror], [href]').count()).toBe(0)
    // The browser also reports a handler that it meets in the sanitiser's inert document.
    visitor.problems = visitor.problems.filter((one) => !one.startsWith('Executing inline event handler'))
  })

  it('of a presentation is withdrawn by its host, and read and removed by a viewer, at 390 px', async () => {
    await arrive({ width: 390, hasTouch: true })
    await openRecord(`id=${ids[2]}`)
    await choose('Sharing')
    await expect.poll(() => entry('Sharing').getAttribute('aria-checked')).toBe('false')
    expect([...allGrants(stage.service.world).withdrawnTaskIds]).toEqual([ids[2]])
    await entry('Download').click()
    await entry('Summary').click()
    expect(await page.getByRole('menuitem').allInnerTexts()).toEqual(['Summary', 'Markdown', 'DOCX', 'PDF'])
    await expectAccessible(page, 'a panel of the menu')

    await openRecord('sharedGrantId=1')
    expect(await tool('Edit').count()).toBe(0)
    await page.getByRole('button', { name: 'Summary', exact: true }).click()
    await summary().getByRole('heading', { name: '要点' }).waitFor()
    await expectAccessible(page, 'the summary of a shared record')
    await page.getByRole('button', { name: 'Original', exact: true }).click()
    await choose('Delete')
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
    await original().waitFor({ state: 'detached' })
    expect(allGrants(stage.service.world).byId.has(1)).toBe(false)
  })
})
