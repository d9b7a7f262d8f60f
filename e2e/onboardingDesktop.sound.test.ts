/*
 * Walks the desktop onboarding in a browser page against a locally run service, from the first
 * page through the trial and the sign-in to a started task. The stage is opened before each test,
 * while the test itself opens its visitor through visit or, with a planted draft, through resume.
 * Both fill the shared visitor and page variables that the small helpers read when called, so no
 * helper that touches the page works before one of them has run. Results are read from the page,
 * from its localStorage and from the world object of the service.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { assistantOf } from '../local/service/keywords'
import { TRIAL_SCRIPT } from '../local/service/onboarding/content'
import { expectAccessible } from './support/accessibility'
import { answerSignIn, openSettings, readUntil, startButton } from './support/journey'
import { listenTo } from './support/listener'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './support/stage'
import { cause } from './support/tasks'

/**
 * Fits both expect.poll and Playwright's own calls, because both take a timeout in milliseconds
 * under this name.
 */
const PATIENCE = { timeout: 30_000 }
/**
 * The localStorage key under which resume plants a draft, and which has to be gone once the setup
 * has been imported and a task has started.
 */
const DRAFT_KEY = 'onboarding_desktop_draft_v1'
const REVIEW = 'Check your AI Assistant settings'

// The guide and the trial's sentences come at the pace of speech.
vi.setConfig({ testTimeout: 150_000 })

let stage: Stage
let visitor: Visitor
let page: Page

beforeEach(async () => {
  stage = await openStage()
  // Set before any visitor exists, so that the client's first load already finds it.
  stage.service.world.settings.onboarding = 'treatment'
})
afterEach(async () => {
  await visitor.close()
  await stage.close()
  // Checked after both have closed, so that recorded problems fail the test without leaving the
  // browser or the service open.
  expect(visitor.problems).toEqual([])
})

/**
 * Playwright ignores exact for a regular expression, so patterns have to bring their own anchors.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const dialog = (name: string) => page.getByRole('dialog', { name })
const arriveAt = (name: string) => page.getByRole('heading', { name, level: 1 }).waitFor()
/**
 * The label of a language ends in a two-letter code, such as "German de". The anchors keep a name
 * from matching a longer label that merely contains it, and the group tells the source side from
 * the target side.
 */
const language = (side: string, name: string) =>
  page.getByRole('radiogroup', { name: side }).getByRole('radio', { name: new RegExp(`^${name} [a-z]{2}$`) })
/**
 * Sent as text because openedTracks exists in the page alone. A stopped track has the state
 * "ended" and drops out of the count, so 0 means that each recorded track was released.
 */
const openMicrophones = () =>
  page.evaluate<number>(`openedTracks.filter((track) => track.readyState === 'live').length`)

async function visit(options: VisitorOptions = {}): Promise<void> {
  visitor = await openVisitor(stage, options)
  page = visitor.page
  // Runs before the client's own scripts on each load, so the list starts empty again after a
  // reload. The braces keep "open" out of the global scope, where it would hide window.open, and
  // bind is needed because getUserMedia fails when it is called without its object.
  await page.addInitScript(`{
    window.openedTracks = []
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = (wish) => open(wish).then((stream) => (openedTracks.push(...stream.getTracks()), stream))
  }`)
}

async function resume(draft: object): Promise<void> {
  await visit()
  // This script runs again on each reload. The ??= writes the draft while the key is absent and
  // otherwise leaves what the client has stored since, without which the tests that reload would
  // get the first draft back.
  await page.addInitScript(
    ([key, text]) => void (localStorage[key!] ??= text),
    [DRAFT_KEY, JSON.stringify(draft)],
  )
  await page.goto(stage.client.url)
}

/** By the keyboard alone: Tab until the button has the focus, then Enter. */
async function press(name: string | RegExp, nextHeading?: string): Promise<void> {
  // A disabled button can't take the focus, so tabbing before it is enabled would use up the limit
  // below.
  await expect.poll(() => button(name).isEnabled(), PATIENCE).toBe(true)
  // The focus is checked before the first Tab, so a button that already has it gets Enter at once.
  // At most 60 Tabs are pressed; then the expectation fails instead of circling the page
  // endlessly.
  for (
    let tabs = 0;
    !(await button(name).evaluate((element) => element === document.activeElement));
    tabs++
  ) {
    expect(tabs).toBeLessThan(60)
    await page.keyboard.press('Tab')
  }
  await page.keyboard.press('Enter')
  if (nextHeading) await arriveAt(nextHeading)
}

const agreeToUpload = () => dialog('AI data sharing').getByRole('button', { name: 'Agree' }).click()

async function addKeyword(keyword: string): Promise<void> {
  // fill replaces whatever stands in the field, and Enter turns it into an entry. Text without the
  // Enter stays a half-typed edit, which the reload test relies on.
  await page.getByRole('textbox', { name: /^Keywords/ }).fill(keyword)
  await page.keyboard.press('Enter')
}

it('leads from an empty profile through a trial and the sign-in to a task with the chosen languages and keywords', async () => {
  await visit()
  const heardClips = await listenTo(page)
  await page.goto(stage.client.url)
  await press('Get started', 'Set up your device')
  await press('Allow access')
  // The new heading takes the focus. Waiting for that keeps a late move of the focus from
  // disturbing the tabbing of the next press.
  await page.locator('h1:focus').waitFor()
  await press('Next', 'Speak to test your microphone')
  await page.locator('.level-bars .is-lit').first().waitFor()
  await press('Yes, next', 'Play the audio to test your speaker')
  // Leaving the microphone test must have stopped its tracks.
  expect(await openMicrophones()).toBe(0)
  await expectAccessible(page)
  await press('Yes, next', 'Choose your use case')
  await press(/^Online meetings/)
  await press('Next', 'Choose your languages')
  await language('Target', 'German').click()
  await expectAccessible(page)
  await press('Next', 'Choose your field')
  await press('Healthcare')
  // No heading is given, because the consent dialog comes before the next page.
  await press('Next')
  await agreeToUpload()
  await arriveAt(REVIEW)
  await addKeyword('triage = Ersteinschätzung')
  await expectAccessible(page)

  await press('Next', 'Real-time Translation')
  await button('Pause Translation').waitFor()
  // Earlier steps, such as the speaker test, may already have played clips. Growth beyond this
  // number is what shows that the trial speaks.
  const clipsBeforeTrial = (await heardClips()).length
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.en)
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.de)
  await expect.poll(async () => (await heardClips()).length, PATIENCE).toBeGreaterThan(clipsBeforeTrial)
  await expectAccessible(page)
  await press('Next', 'Sign up for benefits')
  await expect.poll(openMicrophones).toBe(0)

  await press('Next')
  await answerSignIn(page)
  await dialog('Import your setup?').getByRole('button', { name: 'Import and continue' }).click()
  await dialog('Import your setup?').waitFor({ state: 'detached' })
  await startButton(page).click()
  // Takes the task added last. While there is none the text is "null", so the poll below goes on
  // instead of failing on a missing value.
  const start = () => JSON.stringify([...stage.service.world.tasks.values()].at(-1)?.start ?? null)
  await expect.poll(start, PATIENCE).toContain('en-de')
  // The first keyword was not typed in this test and has to come from the generated ones; the
  // second was added by hand and must arrive together with its translation.
  for (const keyword of ['blood pressure', 'triage = Ersteinschätzung']) expect(start()).toContain(keyword)
  expect(await page.evaluate((key) => localStorage.getItem(key), DRAFT_KEY)).toBeNull()
})

it('lets somebody who refuses the microphone skip to the home screen, for good, though the intro’s media stall', async () => {
  await visit({ microphone: 'refused' })
  // A handler that neither answers nor continues leaves the request pending, so these files never
  // finish loading.
  await page.route(/intro[^/]*\.(?:mp3|webp)$/, () => undefined)
  // The load event could wait for the stalled files until the timeout, so the arrival of the
  // document is enough here.
  await page.goto(stage.client.url, { waitUntil: 'commit' })
  await button('Get started').click()
  await button('Allow access').click()
  await page.getByText('Click the icon in the address bar').waitFor()
  expect(await button('Next').isEnabled()).toBe(false)
  await expectAccessible(page)
  await press('Skip', 'Speak to test your microphone')
  await page.getByText('Click the icon in the address bar').waitFor()
  // A string name matches as a part of the heading, regardless of case: "test your speaker" finds
  // "Play the audio to test your speaker".
  for (const heading of ['test your speaker', 'use case', 'languages', 'field', 'Real-time Translation']) {
    await button('Skip').click()
    await arriveAt(heading)
  }
  await agreeToUpload()
  await page.getByText('Click the icon in the address bar').waitFor()
  await press('Skip', 'Sign up for benefits')
  await press('Skip')
  await button('Sign Up/In').waitFor()
  // The second look at the home screen shows that the skipping was remembered and not just a state
  // of the open page.
  await page.reload()
  await button('Sign Up/In').waitFor()
})

it('keeps the step, the answers and the edits over a reload, and doesn’t reopen the microphone by itself', async () => {
  await resume({ step: 'field', source: 'zh', target: 'en', field: 'legal' })
  // The first content request stays unanswered, so the reload falls into the middle of the
  // generation. Later requests pass, as times is 1.
  await page.route('**/content', () => undefined, { times: 1 })
  // Created before the click, since a request sent earlier than the wait would be missed.
  const asked = page.waitForRequest('**/content')
  await button('Next').click()
  await agreeToUpload()
  await asked
  await page.reload()
  await arriveAt('Choose your field')
  // The consent given before the reload still holds, so no dialog is answered this time.
  await button('Next').click()
  await addKeyword('Kestrel')
  const field = page.getByRole('textbox', { name: /^Keywords/ })
  await field.fill('half typ')
  await page.reload()
  await arriveAt(REVIEW)
  await page.getByText('Kestrel').waitFor()
  expect(await field.inputValue()).toBe('half typ')
  await button('Next').click()
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.en)

  await page.reload()
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.en)
  await expect.poll(() => button('Start Translation').isEnabled(), PATIENCE).toBe(true)
  // Counts the tracks opened since the reload, stopped ones included, so even a brief opening of
  // the microphone would show.
  expect(await page.evaluate('openedTracks.length')).toBe(0)
  await press('Back', REVIEW)
  await page.getByText('Kestrel').waitFor()
})

it('restarts the trial once for another microphone, and waits for the user after a change of pair', async () => {
  await resume({ step: 'glossary', keywords: ['Kestrel', 'latency = 遅延'] })
  // Counts from here on. The trial opens the first socket and the change of microphone the second.
  let sockets = 0
  page.on('websocket', () => (sockets += 1))
  await button('Next').click()
  await agreeToUpload()
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.ja)
  await button('Microphone').click()
  await page.getByRole('radio', { name: 'Fake Audio Input 2' }).click()
  await page.keyboard.press('Escape')
  await expect.poll(() => sockets, PATIENCE).toBeGreaterThan(1)
  await button('Pause Translation').waitFor()
  const paragraphs = () => page.getByRole('log').getByRole('paragraph').count()
  // The inner count is taken once, before the polling starts, and serves as the base. More
  // paragraphs than that show that the trial goes on after the restart.
  await expect.poll(paragraphs, PATIENCE).toBeGreaterThan(await paragraphs())
  // Checked after new text has arrived, so a needless third connection up to then would be
  // noticed.
  expect(sockets).toBe(2)
  expect(await page.evaluate('openedTracks.at(-1).label')).toBe('Fake Audio Input 2')

  await button(/^Choose your languages/).click()
  await language('Target', 'French').click()
  await page.keyboard.press('Escape')
  // A change of pair, unlike a change of microphone, stops the trial and releases the microphone
  // until the user starts again.
  await expect.poll(openMicrophones).toBe(0)
  await button(/^Choose your languages.*fr$/i).waitFor()
  await button('Start Translation').click()
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.fr)
  // The Japanese translation is no use in French, also after a reload. The person's list keeps it.
  await page.reload()
  const sent = page.waitForRequest('**/knowledge')
  await button('Start Translation').click(PATIENCE)
  // "latency = 遅延" is sent as "latency", while "Kestrel" has no translation to lose.
  expect((await sent).postDataJSON().keywords).toEqual(['Kestrel', 'latency'])
  await press('Back', REVIEW)
  await page.getByText('latency = 遅延').waitFor()
})

it('imports no keyword that was removed after the trial, and signs in once although the profile can’t be loaded', async () => {
  await resume({ step: 'glossary', keywords: ['Kestrel', 'Ningbo'] })
  await button('Next').click()
  await agreeToUpload()
  await readUntil(page, 0, TRIAL_SCRIPT[0]!.text.ja)
  await press('Back', REVIEW)
  await button('Delete Ningbo').click()
  await press('Next', 'Real-time Translation')
  await press('Next', 'Sign up for benefits')

  // Two failures cover the first attempt to load the profile and one repetition. The sign-in is
  // answered once below, so a client that asked for it again would get stuck.
  await cause(stage.service, { http: { path: '/user/info', status: 500, times: 2 } })
  await press('Next')
  await answerSignIn(page)
  const offer = dialog('Import your setup?')
  await offer.getByText('Kestrel').waitFor()
  await offer.getByRole('button', { name: 'Import and continue' }).click()
  await offer.waitFor({ state: 'detached' })
  const [user] = stage.service.world.users.values()
  const words = assistantOf(stage.service.world, user!.id).keywordEntries.map(({ hotWord }) => hotWord)
  // "Ningbo" was part of the trial's first start, so an import from that earlier state would bring
  // it back.
  expect(words).toEqual(['Kestrel'])
  // The profile comes later by itself.
  await openSettings(page)
  await page.getByText('ada', { exact: true }).first().waitFor()
})

it('offers a retry after a declined consent and a failed generation, keeps what was typed, and lets go of a silent service', async () => {
  await resume({ step: 'field', field: 'finance' })
  // Cancelling the consent sends no content request, so this single failure is left for the first
  // "Try again". The second one reaches the service.
  await page.route('**/onboarding/sessions/*/content', (route) => route.abort(), { times: 1 })
  await button('Next').click()
  await dialog('AI data sharing').getByRole('button', { name: 'Cancel' }).click()
  await page.getByText('You did not agree to AI data sharing').waitFor()
  await button('Try again').click()
  await agreeToUpload()
  await page.getByText('Generation failed.').waitFor()
  await addKeyword('Kestrel')
  await button('Try again').click()
  await page.getByText('We generated keywords and context').waitFor()
  await page.getByText('1 term').waitFor()

  // From here on no session request gets an answer. Playwright asks the newest matching route
  // first, so this one also covers the content requests.
  await page.route('**/onboarding/sessions/**', () => undefined)
  await press('Skip', 'Real-time Translation')
  await press('Skip', 'Sign up for benefits')
  await press('Skip')
  await button('Sign Up/In').waitFor({ timeout: 10_000 })
  // The typed keyword must outlast the silent service, waiting in localStorage for a later
  // sign-in.
  expect(await page.evaluate(() => localStorage.mobile_onboarding_pending_knowledge)).toContain('Kestrel')
})

it('stands still for reduced motion, signs in from the first page, and closes a replay', async () => {
  await visit()
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.goto(stage.client.url)
  await button('Get started').waitFor()
  // Runs inside the page. The end time is in milliseconds and includes the delay; an endless
  // animation has Infinity and is counted, while one of 150 ms is not.
  const lastingAnimations = () =>
    document
      .querySelector('[data-desktop-onboarding]')!
      .getAnimations({ subtree: true })
      .filter(({ effect }) => Number(effect?.getComputedTiming().endTime) > 200).length
  expect(await page.evaluate(lastingAnimations)).toBe(0)

  await press('Have an account? Log in')
  await agreeToUpload()
  await answerSignIn(page)
  const settings = await openSettings(page, 'Help')
  await settings.getByRole('button', { name: /^Restart onboarding/ }).click()
  await press('Get started', 'Set up your device')
  await press('Close')
  await startButton(page).waitFor()
})

it('asks for the region once in a preview', async () => {
  await visit()
  // The address opens the last step directly, without a draft or a trial before it.
  await page.goto(new URL('?onboardingStep=complete&onboardingState=ready', stage.client.url).href)
  await button('Next').click()
  await answerSignIn(page)
  await dialog('Import your setup?').waitFor()
})
