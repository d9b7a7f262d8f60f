/*
 * Walks the phone version of the onboarding, and the guides of the modes, against a locally run
 * service. Each test calls arrive, which sets the shared visitor and page, and most then use
 * goToKeywords to get from the first page to the keyword review. That shared walk also chooses
 * German and the legal field, which is why later checks expect "Guten Morgen" and legal terms.
 * Speech is set to tones, so a test can turn the pitches it hears back into text.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readMark } from '../local/service/speech/markedTones'
import { expectAccessible } from './support/accessibility'
import {
  answerSignIn,
  comeBack,
  endTask,
  openSettings,
  readUntil,
  signIn,
  startButton,
} from './support/journey'
import { listenTo } from './support/listener'
import { putIntoPhone } from './support/phone'
import { button, dialog } from './support/presentation'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './support/stage'
import { cause } from './support/tasks'

vi.setConfig({ testTimeout: 150_000 })

const PHONE = { width: 390, height: 844, hasTouch: true }

let stage: Stage
let visitor: Visitor
let page: Page
beforeEach(async () => {
  stage = await openStage()
  Object.assign(stage.service.world.settings, { onboarding: 'treatment', speech: 'tones' })
})
afterEach(async () => {
  await visitor.close()
  await stage.close()
  // Thrown after the closing, with the problems as the message, so the failure shows them line by
  // line.
  if (visitor.problems.length > 0) throw new Error(visitor.problems.join('\n'))
})

async function arrive(options: VisitorOptions = {}): Promise<void> {
  // Options come last and win: a width of 1200 replaces 390, while the height of 844 and the touch
  // screen stay.
  visitor = await openVisitor(stage, { ...PHONE, ...options })
  page = visitor.page
  await page.emulateMedia({ reducedMotion: 'reduce' })
}

const see = (name: string) => page.getByRole('heading', { name, exact: true, level: 1 }).waitFor()
/**
 * Anchored at the start alone, so whatever follows the language name in the label is accepted.
 */
const language = (side: string, name: string) =>
  page.getByRole('radiogroup', { name: side }).getByRole('radio', { name: new RegExp(`^${name}`) })
const agree = () => dialog(page, 'AI data sharing').getByRole('button', { name: 'Agree' }).click()

/** Presses a button of the flow and waits for the page that it leads to. */
async function go(name: string, to: string): Promise<void> {
  await button(page, name).click()
  await see(to)
}

async function goToKeywords(): Promise<void> {
  await button(page, 'Get started').waitFor()
  await expectAccessible(page, 'the first page')
  await go('Get started', 'Set up your microphone')
  const allow = button(page, 'Allow access')
  // The page offers the button or says that it is ready, depending on whether the microphone was
  // allowed before. isVisible answers at once without waiting, so one of the two has to be there
  // first.
  await allow.or(page.getByText('Ready for translation now')).waitFor()
  await expectAccessible(page, 'the microphone')
  if (await allow.isVisible()) await allow.click()
  await button(page, 'Next').click()
  await agree()
  await page.getByRole('button', { name: /^Online meetings/ }).click()
  await expectAccessible(page, 'the use cases')
  // An impatient double press turns one page only.
  await button(page, 'Next').dblclick()
  // Had the second click counted, the flow would already be at the fields, and this heading would
  // not be found.
  await see('Choose your languages')
  // Typing letters in the group moves to the language that starts with them. "ger" leads from
  // Japanese to German, and Enter selects it.
  await language('Target', 'Japanese').focus()
  await page.keyboard.type('ger')
  await page.keyboard.press('Enter')
  await expectAccessible(page, 'the languages')
  await go('Next', 'Choose your field')
  await button(page, 'Legal Services').click()
  await expectAccessible(page, 'the fields')
  await go('Next', 'Check your AI Assistant settings')
  await page.getByRole('textbox', { name: 'Keywords:' }).fill('Kestrel')
  await page.keyboard.press('Enter')
  await expectAccessible(page, 'the keywords')
}

it('leads from an empty profile through a trial and the sign-in to a task with what was chosen', async () => {
  await arrive()
  await putIntoPhone(visitor.context, 'ios')
  const heard = await listenTo(page)
  await page.goto(stage.client.url)
  await goToKeywords()
  await go('Next', 'Try real-time translation')
  await readUntil(page, 0, 'Guten Morgen')
  // Each clip carries a list of pitches, and each pitch is looked up as a mark in the service's
  // world. An unknown pitch gives undefined, which join turns into an empty piece, so stray sounds
  // don't break the search.
  const heardText = async () =>
    (await heard()).flatMap(({ hertz }) => hertz.map((pitch) => readMark(stage.service.world, pitch)?.text))
  await expect.poll(async () => (await heardText()).join(), { timeout: 30_000 }).toContain('Guten Morgen')
  await expectAccessible(page, 'the trial')

  // Another pair stops the trial, and costs none of the reviewed keywords.
  await button(page, /^Choose your languages/).click()
  await language('Target', 'French').click()
  await page.keyboard.press('Escape')
  // This button returns when the trial has stopped.
  await button(page, 'Start Translation').waitFor()
  await go('Back', 'Check your AI Assistant settings')
  expect(await page.getByRole('main').innerText()).toContain('Kestrel')
  await go('Next', 'Try real-time translation')
  await go('Next', 'Sign up for benefits')
  await expectAccessible(page, 'the last page')
  await button(page, 'Next').click()
  await answerSignIn(page)
  await button(page, 'Import and continue').click()
  await startButton(page).click()

  const start = () => JSON.stringify([...stage.service.world.tasks.values()].at(-1)?.start ?? '')
  // The pair chosen last has to win: French was picked during the trial, after German.
  await expect.poll(start, { timeout: 30_000 }).toContain('en-fr')
  // "liability" was not typed here and stems from the generated legal terms; "Kestrel" was typed
  // and comes after it.
  expect(start()).toMatch(/liability.*Kestrel/)
})

it('takes up the same place after a reload, without opening the microphone by itself', async () => {
  await arrive()
  await page.goto(stage.client.url)
  await goToKeywords()
  await page.reload()
  await page.getByText('Kestrel').waitFor()
  await go('Next', 'Try real-time translation')
  await page.reload()
  // The step is back but the trial is not running, since the next line still has to press the
  // start button.
  await page.getByText('Try saying:').waitFor()
  await button(page, 'Start Translation').click()
  await readUntil(page, 0, 'Guten Morgen')
  await go('Back', 'Check your AI Assistant settings')
  await page.getByText('Kestrel').waitFor()
})

it('can be skipped to the home screen with a refused microphone and a dead trial service', async () => {
  await arrive({ microphone: 'refused' })
  await page.goto(stage.client.url)
  await go('Skip', 'Set up your microphone')
  // Far more failures than the flow can use up by repeating a request, so the trial stays
  // unavailable to the end.
  await cause(stage.service, { http: { path: '/onboarding/sessions', status: 503, times: 100 } })
  await button(page, 'Allow access').click()
  await page.getByText('allow the microphone and try again').waitFor()
  // A refusal blocks "Next" and leaves "Skip" as the way on.
  expect(await button(page, 'Next').isDisabled()).toBe(true)
  await button(page, 'Skip').click()
  await agree()
  await see('Choose your use case')
  // The last title is reached although no trial session can be created, and the notice appears on
  // that page.
  for (const title of ['Choose your languages', 'Choose your field', 'Try real-time translation'])
    await go('Skip', title)
  await page.getByText('The trial is temporarily unavailable.').waitFor()
  await go('Skip', 'Sign up for benefits')
  await button(page, 'Skip').click()
  await button(page, 'Sign Up/In').waitFor()
  await page.reload()
  await button(page, 'Sign Up/In').waitFor()
})

it('opens each guide by itself once and from the help page, and restarts the onboarding there', async () => {
  await arrive({ width: 1200, firstLaunch: true })
  // Marks the onboarding as done before the client starts, so that the user guide comes up
  // instead.
  await page.addInitScript(`localStorage.setItem('mobile_onboarding_v1_complete', 'true')`)
  await page.goto(stage.client.url)
  await dialog(page, 'User Guide').getByRole('button', { name: 'Skip' }).click()
  await signIn(page)
  // The first visit to a mode opens its guide unasked. It must be closed before the other controls
  // can be used.
  for (const mode of ['Presentation mode', 'Call mode']) {
    await button(page, mode).click()
    await dialog(page, mode).getByRole('button', { name: 'Close' }).click()
    await dialog(page, mode).waitFor({ state: 'detached' })
  }
  await button(page, 'Translation mode').click()

  const settings = await openSettings(page, 'Help')
  // Name, number of pages and label of the last button. Six pages take five presses of "Next"
  // before "Complete".
  const guides = [
    ['Translation mode', 6, 'Complete'],
    ['Presentation mode', 7, 'Complete'],
    ['Call mode', 5, 'Confirm'],
  ] as const
  for (const [name, steps, last] of guides) {
    await settings.getByRole('group', { name }).getByRole('button', { name: 'Quick guide' }).click()
    const guide = dialog(page, name)
    for (let step = 1; step < steps; step += 1) await guide.getByRole('button', { name: 'Next' }).click()
    // An image that is still loading or has failed has a natural width of 0. Polling gives slow
    // pictures time, while a broken one keeps the count above 0.
    const missingPictures = () =>
      guide
        .locator('img')
        .evaluateAll((all: HTMLImageElement[]) => all.filter((one) => !one.naturalWidth).length)
    await expect.poll(missingPictures).toBe(0)
    await expectAccessible(page, name)
    await guide.getByRole('button', { name: last }).click()
    await guide.waitFor({ state: 'detached' })
  }

  // The guides were checked at a width of 1200; the steps below belong to the phone version.
  await page.setViewportSize(PHONE)
  await page.getByRole('button', { name: /^Restart onboarding/ }).click()
  expect(await button(page, 'Already signed in').isDisabled()).toBe(true)
  await go('Get started', 'Set up your microphone')
  await button(page, 'Close').click()
  await startButton(page).waitFor()
  // A replay that is closed early must not leave a draft to be taken up later.
  expect(await page.evaluate(`localStorage.getItem('onboarding_mobile_draft_v1')`)).toBeNull()
})

it('hears the person in a trial after a meeting', async () => {
  // Without the treatment setting the visitor comes straight to a meeting, which uses the
  // microphone before the trial does.
  stage.service.world.settings.onboarding = 'control'
  await arrive()
  await comeBack(page, stage)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await endTask(page)
  await openSettings(page, 'Help')
  await page.getByRole('button', { name: /^Restart onboarding/ }).click()
  await goToKeywords()
  await go('Next', 'Try real-time translation')
  // German output shows that the trial hears the microphone again after the meeting has ended.
  await readUntil(page, 0, 'Guten Morgen')
})
