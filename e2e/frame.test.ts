/*
 * Shows the client on phone-sized pages: in a plain iPhone browser, and inside faked Android and
 * iOS apps. Each test opens its visitor through `openPhone`, then installs its fakes as init
 * scripts, and only then loads the client, because the scripts must run before the client's own
 * code. After that the tests act on the fake phone from within the page, and the last one compares
 * what it did with what the service received. The stage is shared by all tests, the visitor is
 * not.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { FRAME_SAMPLES } from '../local/phone'
import { LOCAL_HANDOFF_ORIGIN } from '../tools/clientBuild'
import { expectAccessible } from './support/accessibility'
import { answerSignIn, startButton } from './support/journey'
import { putIntoPhone } from './support/phone'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
afterEach(() => visitor.close())

/**
 * Also stores the visitor in the shared variable, through which `afterEach` closes it.
 */
const openPhone = async () =>
  (visitor = await openVisitor(stage, { width: 390, height: 844, hasTouch: true }))

it('offers the app in an iPhone’s browser until the offer is closed in that tab', async () => {
  const { context, page, problems } = await openPhone()
  // Set on the context instead of the page, so that the second tab below poses as an iPhone too.
  // `userAgent` has only a getter, so a plain assignment would change nothing.
  await context.addInitScript(`Object.defineProperty(navigator, 'userAgent', { value: 'iPhone Mobile' })`)
  await page.goto(stage.client.url)
  const banner = page.getByRole('region', { name: 'Open app prompt' })
  expect(await banner.getByRole('link', { name: 'Open App' }).getAttribute('href')).toBe(
    `${LOCAL_HANDOFF_ORIGIN}/home?region=global&source=web`,
  )
  const box = (await banner.boundingBox())!
  // 16 px are left free on each side: 390 - 2 × 16 = 358 wide, and the bottom edge lies at 844 -
  // 16 = 828.
  expect([box.x, box.width, Math.round(box.y + box.height)]).toEqual([16, 358, 828])
  expect(await banner.getAttribute('data-hidden-by-calendar')).toBe('')
  await expectAccessible(page)

  await banner.getByRole('button', { name: 'Close' }).press('Enter')
  await banner.waitFor({ state: 'detached' })
  await page.reload({ waitUntil: 'networkidle' })
  // A trial click waits until the button could be clicked without clicking it. That proves the
  // page is ready and the button uncovered, which matters because `count` below does not wait.
  await startButton(page).click({ trial: true })
  expect(await banner.count()).toBe(0)

  // A tab of the same context shares cookies and local storage but has its own session storage, so
  // the offer must appear again here.
  const otherTab = await context.newPage()
  await otherTab.goto(stage.client.url)
  await otherTab.getByRole('region', { name: 'Open app prompt' }).waitFor()
  expect(problems).toEqual([])
})

it('says what the microphone is for while Android asks for it', async () => {
  const { context, page, problems } = await openPhone()
  await putIntoPhone(context, 'android', ['mobile_native_audio'])
  // `hold` keeps `startCapture` pending and returns the function that lets it go. Registered as a
  // listener, that function runs when the test dispatches `allow`, so the banner can be examined
  // for as long as needed.
  await context.addInitScript(`
    fakePhone.permission.status = 'prompt'
    addEventListener('allow', fakePhone.mobileAudio.hold('startCapture'))`)
  await page.goto(stage.client.url)
  const privacy = page.getByRole('dialog', { name: 'Rovuze Privacy Policy' })
  const agree = privacy.getByRole('button', { name: 'Agree', exact: true })
  // Agreeing with the box unticked must only bring up the hint; the second click, after ticking,
  // counts.
  await agree.click()
  await page.getByText('Please read and agree to the terms before continuing to use').waitFor()
  await privacy.getByRole('checkbox').check()
  await agree.click()
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  // The same terms were accepted a moment ago.
  await page.getByRole('checkbox', { checked: true }).waitFor()
  await answerSignIn(page, { address: 'android@example.com', again: true })
  await startButton(page).click()
  const banner = page.getByRole('alert').filter({ hasText: 'Microphone Permission Usage' })
  await banner.waitFor()
  await expectAccessible(page)

  await page.evaluate(() => dispatchEvent(new Event('allow')))
  await banner.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Pause Translation' }).waitFor()
  expect(problems).toEqual([])
})

it('leads from an iPhone’s widget through the sign-in to a task, which the lock screen pauses', async () => {
  const { context, page, problems } = await openPhone()
  await putIntoPhone(context, 'ios', [
    'mobile_native_audio',
    'ios_widget_language_sync',
    'ios_widget_data_sync',
    'ios_translation_activity',
    'ios_translation_activity_controls',
  ])
  // The launch address has to be there before the client loads. It asks for the records, which the
  // page reaches only after the sign-in.
  await context.addInitScript(`fakePhone.app.launchUrl = 'vavuzezi://widget?target=records'`)
  await page.goto(stage.client.url)
  await answerSignIn(page)
  await page.waitForURL('**/global/trans-task')
  await expect
    .poll(() => page.evaluate(() => [fakePhone.rovaraDir.widgetLanguage, fakePhone.rovaraDir.widgetSnapshot]))
    .toMatchObject(['en-US', { usedSeconds: 0, sourceLanguage: expect.any(String) }])

  await page.evaluate(() => fakePhone.app.openUrl('vavuzezi://widget?target=translate'))
  await startButton(page).click()
  await page.getByRole('dialog', { name: 'AI data sharing' }).getByRole('button', { name: 'Agree' }).click()
  const phase = () => page.evaluate(() => fakePhone.rovaraDir.activity?.phase)
  await expect.poll(phase).toBe('translating')
  const id = Number(await page.evaluate(() => fakePhone.rovaraDir.activity?.taskID))
  // Three frames, each filled with one value of its own. Finding them joined in the received sound
  // shows that they arrived complete, in this order and with nothing in between.
  const spoken = [1000, 2000, 3000]
  await page.evaluate((values) => values.forEach((value) => fakePhone.mobileAudio.speak(value)), spoken)
  const sound = Buffer.concat(
    spoken.map((value) => Buffer.from(new Int16Array(FRAME_SAMPLES).fill(value).buffer)),
  )
  await expect.poll(async () => (await receivedSound(stage.service, id)).includes(sound)).toBe(true)

  // The page reports the control as completed once it has dealt with the press. Only then are the
  // phase and the service's state read, which is why neither is polled. The match also demands
  // exactly one report.
  await page.evaluate(() => fakePhone.rovaraDir.pressActivityButton('pause'))
  await expect
    .poll(() => page.evaluate(() => fakePhone.rovaraDir.callsOf('completeTranslationActivityControl')))
    .toMatchObject([{ accepted: true }])
  expect(await phase()).toBe('paused')
  expect((await listTasks(stage.service)).find((task) => task.id === id)?.state).toBe('paused')
  expect(problems).toEqual([])
})
