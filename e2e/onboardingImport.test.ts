/*
 * Checks what a sign-in makes of the results of an onboarding. Instead of clicking through the
 * steps, arriveFromOnboarding plants their results in the service's world and in the browser's
 * localStorage. The tests then sign in, answer the dialogs and compare the account in that same
 * world. Stage and visitor are new for each test, so accounts and sessions don't carry over.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { assistantOf, putKeywords } from '../local/service/keywords'
import { createSession, trialSessions } from '../local/service/onboarding/sessions'
import { expectAccessible } from './support/accessibility'
import { signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

const ADDRESS = 'ada@example.com'
/**
 * The stored trial session lies under this key and has to disappear with a successful import.
 */
const TRIAL_KEY = 'onboarding_trial_v1_global'

let stage: Stage
let visitor: Visitor

beforeEach(async () => {
  stage = await openStage()
  visitor = await openVisitor(stage)
})
afterEach(async () => {
  await visitor.close()
  await stage.close()
})

const dialog = (name: string) => visitor.page.getByRole('dialog', { name })
/**
 * Looked up anew on each call, also before the sign-in, where a test prepares or changes the
 * account from outside the browser.
 */
const account = () => assistantOf(stage.service.world, stage.service.world.userId(ADDRESS))
/**
 * An entry with a translation shows as the translation alone: "latency = 遅延" gives "遅延", and "api"
 * gives "api".
 */
const savedKeywords = () => account().keywordEntries.map(({ hotWord, targetWord }) => targetWord ?? hotWord)
/**
 * Looks at the first user, which is enough while a test signs in one person. Before that it gives
 * undefined, which a poll can wait out.
 */
const sourceOfUser = () => [...stage.service.world.users.values()][0]?.source

/** The device as an onboarding leaves it: reviewed knowledge, a language pair, and a finished trial. */
async function arriveFromOnboarding(): Promise<void> {
  const { world } = stage.service
  world.settings.onboarding = 'treatment'
  // The service and the browser must know the same session, so it is created in the world first
  // and then stored below. Its pair equals the stored language preference.
  const session = Object.assign(createSession(world, 'de', 'ja'), { closed: true })
  const stored = {
    mobile_onboarding_v1_complete: 'true',
    mobile_onboarding_post_login: 'knowledge',
    mobile_onboarding_pending_knowledge: JSON.stringify({
      keywords: ['latency = 遅延', 'api'],
      context: 'I lead a platform team.',
    }),
    onboarding_language_preference_v1: JSON.stringify({ source: 'de', target: 'ja', savedAt: Date.now() }),
    [TRIAL_KEY]: JSON.stringify(session),
  }
  // localStorage belongs to an origin, so the client has to be open before the entries can be
  // written. The reload then lets it start with them.
  await visitor.page.goto(stage.client.url)
  await visitor.page.evaluate((entries) => void Object.assign(localStorage, entries), stored)
  await visitor.page.reload()
  await startButton(visitor.page).waitFor()
}

it('merges the reviewed knowledge into the account, asks where the user heard of us, and starts a task with it', async () => {
  const { page } = visitor
  const { world } = stage.service
  // With no source on record, the survey is asked after the import.
  world.settings.registrationSource = null
  putKeywords(account(), [{ hotWord: 'API', source: 'manual' }])
  await arriveFromOnboarding()
  await signIn(page, { address: ADDRESS })

  const offer = dialog('Import your setup?')
  // Left without Enter on purpose: text still standing in the field has to be imported too.
  await offer.getByRole('textbox', { name: 'Keywords:' }).fill('rollback')
  await expectAccessible(page)
  // Another device changes the account while the offer is open.
  account().context = 'We build wind turbines.'
  // This first confirmation meets an account that has changed since the offer was shown, so it
  // brings a notice. The second one imports.
  await offer.getByRole('button', { name: 'Import and continue' }).click()
  await offer.getByText('Your account setup changed.').waitFor()
  await offer.getByRole('button', { name: 'Import and continue' }).click()
  // The account's own "API" stays first and swallows the imported "api", which differs in case
  // alone. Then follow the translated term and the one typed last.
  await expect.poll(savedKeywords).toEqual(['API', '遅延', 'rollback'])
  expect(account().context).toBe('We build wind turbines.\n\nI lead a platform team.')
  expect(trialSessions(world).size).toBe(0)

  const survey = dialog('How did you hear about us?')
  await survey.getByRole('checkbox', { name: 'YouTube' }).check()
  await survey.getByRole('checkbox', { name: 'Other' }).check()
  // Typed without choosing a field, so ticking "Other" must have moved the focus into its text
  // box.
  await page.keyboard.type('Podcast')
  await expectAccessible(page)
  await page.keyboard.press('Enter')
  await survey.waitFor({ state: 'detached' })
  expect(sourceOfUser()).toBe('youtube,Other-Podcast')

  // Listens before the click, so the start message can't slip by. Further matching frames change
  // nothing, because a promise settles once.
  const started = new Promise<string>((resolve) =>
    page.on('websocket', (socket) =>
      socket.on(
        'framesent',
        ({ payload }) => String(payload).includes('"start"') && resolve(String(payload)),
      ),
    ),
  )
  await startButton(page).click()
  for (const part of ['de-ja', 'rollback', 'I lead a platform team.']) expect(await started).toContain(part)
  expect(await page.evaluate((key) => localStorage.getItem(key), TRIAL_KEY)).toBeNull()
  expect(visitor.problems).toEqual([])
})

it.each(['before the sign-in', 'while the offer is open'])(
  'imports the knowledge although the trial expired %s',
  async (moment) => {
    // Empties the service's sessions while the browser still holds its stored copy.
    const expire = (): void => trialSessions(stage.service.world).clear()
    await arriveFromOnboarding()
    if (moment === 'before the sign-in') expire()
    await signIn(visitor.page, { address: ADDRESS })

    const confirm = dialog('Import your setup?').getByRole('button', { name: 'Import and continue' })
    await confirm.waitFor()
    // In the first case the sessions are already gone and this changes nothing; in the second, the
    // trial ends between the offer and the confirmation.
    expire()
    await confirm.click()
    await visitor.page.getByText('Keywords and context imported successfully.').waitFor()
    expect(savedKeywords()).toEqual(['遅延', 'api'])
    expect(account()).toMatchObject({ isActivated: true, context: 'I lead a platform team.' })
  },
)

it('asks a new account that saw no onboarding only the survey, and fetches none of the rest', async () => {
  const { page } = visitor
  const fetched: string[] = []
  // Registered before the first load, so the files of the start page are recorded as well.
  page.on('request', (request) => fetched.push(request.url()))
  stage.service.world.settings.registrationSource = null
  await page.goto(stage.client.url)
  await signIn(page)

  await dialog('How did you hear about us?').getByRole('button', { name: 'Skip' }).click()
  await expect.poll(sourceOfUser).toBe('unknown')
  const ofOnboarding = /(Desktop|Mobile)Onboarding|OnboardingView|PostLogin|intro|-(guide|speaker)/
  // Compares the list instead of its length, so a failure names the files that were fetched
  // needlessly.
  expect(fetched.filter((url) => ofOnboarding.test(url))).toEqual([])
})
