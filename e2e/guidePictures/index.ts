/**
 * Takes the pictures of the guides and of the help page from the running client:
 * `node --import tsx e2e/guidePictures/index.ts [translation] [presentation] [call] [enterprise]`.
 */
import type { Page } from 'playwright-core'
import { askToJoin, slide } from '../support/call'
import { endTaskAtRecord, openSpeechSettings, signIn, startButton } from '../support/journey'
import { button, choosePresentationMode, dialog, enterIn, followLink } from '../support/presentation'
import { closeBrowsers, openStage, openVisitor, type Visitor } from '../support/stage'
import { buildClient, LOCAL_API_BASE } from '../../tools/clientBuild'
import { boxOf, centred, closeUp, FRAME, type Placed, saveLayer, savePicture, shoot } from './camera'

/**
 * Both folders are relative to the working directory, so the script has to be started from the
 * root of the repository.
 */
const GUIDES = 'client/features/onboarding/guides/pictures'
const COVERS = 'client/features/settings/help/covers'
const WINDOW = { width: 1040, height: 640 }
const PHONE = { width: 390, height: 760, hasTouch: true }

await buildClient(LOCAL_API_BASE)
const stage = await openStage()
/**
 * The painter's page is the canvas for the composed pictures. It is kept out of `visitors`, which
 * is emptied after each guide, and so lasts for the whole run.
 */
const painter = await openVisitor(stage)
const visitors: Visitor[] = []

const picture = (name: string, ...placed: Placed[]) => savePicture(painter.page, `${GUIDES}/${name}`, placed)
/**
 * Covers are smaller than guide pictures: a scale of 0.75 makes the 536 px wide frame 402 px wide,
 * where the default of 2 makes it 1072.
 */
const cover = (name: string, ...placed: Placed[]) =>
  savePicture(painter.page, `${COVERS}/help-${name}`, placed, FRAME, 0.75)

async function arrive(size = WINDOW): Promise<Page> {
  visitors.push(await openVisitor(stage, size))
  return visitors.at(-1)!.page
}

async function arriveSignedIn(address: string): Promise<Page> {
  const page = await arrive()
  await page.goto(stage.client.url)
  await signIn(page, { address })
  return page
}

/**
 * Both boxes are measured after the shot, when `shoot` has hidden the tips and let the page
 * settle, so the ring fits what was pictured. Only the horizontal place of the part counts, as its
 * height is replaced by that of the whole shot. With a 640 px high window at a zoom of 0.68 the
 * shot is 435 px high, more than the frame's 290, so its top is shown, 11 px from the edge.
 */
async function pictureOf(page: Page, name: string, part: string, zoom: number, ringed: string) {
  await page.locator(part).first().waitFor()
  const shot = await shoot(page)
  const ring = await boxOf(page.locator(ringed))
  const box = await boxOf(page.locator(part))
  await picture(name, closeUp(shot, { ...box, y: 0, height: shot.height }, zoom, ring))
}

/**
 * The pause lets the dialog come to rest, because its box is measured before `shoot` does its own
 * waiting.
 */
async function dialogPicture(page: Page, name: string): Promise<void> {
  await page.waitForTimeout(500)
  await picture(name, centred(await shoot(page, await boxOf(page.locator('.base-dialog-container')))))
}

const POPUP = '.floating-box[role=dialog]'
/**
 * Finds the trigger of whichever popup is open, so the ring needs no selector for each one.
 */
const OPEN_TRIGGER = '[aria-expanded=true]'

async function translation(): Promise<void> {
  const page = await arriveSignedIn('hannah@example.com')
  await page.locator('.audio-source').click()
  await pictureOf(page, 'img_welcome1', POPUP, 0.68, '.audio-source')
  await page.keyboard.press('Escape')
  await page.locator('.language-trigger').first().click()
  await pictureOf(page, 'img_welcome2', POPUP, 0.58, OPEN_TRIGGER)
  await page.keyboard.press('Escape')

  await page.locator('.assistant-button').click()
  await page
    .getByRole('textbox', { name: 'Context', exact: true })
    .fill('Weekly call with our partners in Ningbo.')
  for (const keyword of ['Ningbo', 'lead time = 交货周期', 'customs clearance = 清关', 'FOB']) {
    await dialog(page, 'AI Assistant')
      .getByRole('textbox', { name: /keyword/i })
      .first()
      .fill(keyword)
    await page.keyboard.press('Enter')
  }
  await dialogPicture(page, 'img_welcome5')
  await dialog(page, 'AI Assistant').getByRole('button', { name: 'Close' }).click()

  const whole = { x: 0, y: 0, ...WINDOW }
  const start = await boxOf(startButton(page))
  // The small part at the upper left serves to hold the shot there. At 0.7 centring would put it
  // at x = (536 - 420) / 2 = 58, which `closeUp` limits to the margin of 22; y comes out at 22 as
  // well.
  await picture('img_welcome3', closeUp(await shoot(page), { ...whole, width: 600, height: 100 }, 0.7, start))
  await startButton(page).click()
  // Counting starts at 0, so this waits for the fourth sentence and the cover has some text to
  // show.
  await page.locator('.source-text [data-anchor]').nth(3).waitFor()
  await cover('translation', closeUp(await shoot(page), { ...whole, width: 400, height: 100 }, 0.8))
  await openSpeechSettings(page)
  await pictureOf(page, 'img_welcome4', POPUP, 0.58, OPEN_TRIGGER)
  await page.keyboard.press('Escape')
  await endTaskAtRecord(page)
  await button(page, 'Start Summary').click()
  await page.waitForTimeout(8000)
  // At 0.47 the whole width fits: 1040 × 0.47 is about 489 px, which with both margins stays
  // within 536, so the shot is centred sideways and only its lower end is cut.
  await picture('img_welcome6', closeUp(await shoot(page), { ...whole, height: 100 }, 0.47))
}

/** Each window has the proportions of its layer in `presentationSteps.ts`. */
async function presentation(): Promise<void> {
  const page = await arriveSignedIn('omar@example.com')
  // Fits the window's height to the layer's proportions: a layer of 672 by 362 in a window 1500 px
  // wide needs 1500 × 362 / 672, rounded to 808. A wider window makes everything in the layer look
  // smaller.
  const layer = async (name: string, width: number, height: number, windowWidth: number) => {
    await page.setViewportSize({ width: windowWidth, height: Math.round((windowWidth * height) / width) })
    await saveLayer(page, `${GUIDES}/${name}`, width)
  }
  await choosePresentationMode(page)
  await layer('step-02-start', 672, 362, 1500)
  await startButton(page).click()
  await layer('step-03-enable', 734, 454, 1100)
  await button(page, 'Next').click()
  await layer('step-04-language', 588, 364, 1400)
  await button(page, 'Start').click()
  const share = dialog(page, 'Presentation mode')
  // Must be read before the next layer is saved, because `shoot` replaces the local address in the
  // page's text with an invented one that leads nowhere.
  const link = (await share.getByText('/speech-share/').textContent())!
  await button(page, 'QR code').click()
  await page.waitForTimeout(500)
  const box = await boxOf(share)
  const width = box.width - 12
  // Cuts 6 px off the left, right and top of the dialog and derives the height from the layer's
  // 222 by 286. A dialog 456 px wide would give a card of 444 by 572.
  const card = { x: box.x + 6, y: box.y + 6, width, height: (width * 286) / 222 }
  await saveLayer(page, `${GUIDES}/step-05-phone`, 222, card)
  await page.keyboard.press('Escape')

  const viewer = await arrive({ ...PHONE, height: 584 })
  await followLink(viewer, link, 'lin@example.com')
  await enterIn(viewer, 'Japanese')
  await viewer.locator('.source-text [data-anchor]').nth(1).waitFor()
  await saveLayer(viewer, `${GUIDES}/step-06-audience`, 161)
  // Taken out of the order of the steps: by now a viewer has entered and sentences have been
  // spoken, so the host's page has something to show.
  await layer('step-01-intro', 672, 362, 1040)
  await layer('step-05-desktop', 994, 496, 1040)
  await layer('step-06-host', 484, 251, 1040)
  await cover(
    'presentation',
    { shot: await shoot(page), x: 22, y: 40, zoom: 0.55 },
    { shot: await shoot(viewer), x: 320, y: 22, zoom: 0.5 },
  )
  await button(page, 'End Translation').click()
  await layer('step-07-end', 675, 418, 1160)
}

async function call(): Promise<void> {
  const host = await arriveSignedIn('ada@example.com')
  // The middle of the window: 290 px remain on either side of 460 in 1040. It reaches down to 690,
  // which is why the window is made 740 high first.
  const middle = { x: 290, y: 130, width: 460, height: 560 }
  await host.setViewportSize({ ...WINDOW, height: 740 })
  await button(host, 'Call mode').click()
  await button(host, /^Start call/).waitFor()
  const setup = centred(await shoot(host, middle))
  await picture('step-1', setup)
  await cover('call', setup)
  await button(host, /^Start call/).click()
  // Read before the dialog is pictured, for `dialogPicture` swaps the address in the text. The
  // text carries no scheme, so one is put in front when the guest follows it.
  const link = await dialog(host, 'Invite someone')
    .getByRole('button', { name: /\/call\// })
    .innerText()
  await dialogPicture(host, 'step-2')

  const guest = await arrive(PHONE)
  await guest.goto(`http://${link.trim()}`)
  await guest.getByRole('textbox', { name: 'Your name' }).fill('Li Wei')
  // Pictured before asking to join, as the form is then replaced by the waiting page that forms
  // the right half of step 3.
  const form = await shoot(guest)
  await askToJoin(guest, 'Li Wei')
  await button(host, 'Slide to answer').waitFor()
  // At 0.44 each phone is about 172 px wide, so the first ends near 256 and the second begins at
  // 280. Their lower ends reach beyond the frame and are cut off.
  await picture(
    'step-3',
    { shot: form, x: 84, y: 18, zoom: 0.44 },
    { shot: await shoot(guest), x: 280, y: 18, zoom: 0.44 },
  )
  await picture('step-4', centred(await shoot(host, { ...middle, y: 200, height: 410 })))
  await slide(host)
  await host.getByText('We can hear you clearly in Ningbo.').first().waitFor()
  await picture(
    'step-5',
    { shot: await shoot(host), x: 22, y: 40, zoom: 0.45 },
    { shot: await shoot(guest), x: 350, y: 22, zoom: 0.42 },
  )
}

async function enterprise(): Promise<void> {
  const page = await arriveSignedIn('ravel@example.com')
  for (const name of ['Profile', 'Create', 'Create organization']) await button(page, name).click()
  await dialog(page, 'Create Organization').getByRole('textbox', { name: 'Name' }).fill('Ravel & Sons')
  await button(page, 'Confirm').click()
  await page.getByRole('heading', { name: 'Dashboard', level: 1 }).waitFor()
  await page.waitForTimeout(2000)
  await cover('enterprise', { shot: await shoot(page), x: 22, y: 22, zoom: 0.6 })
}

const wanted = process.argv.slice(2)
try {
  for (const take of [translation, presentation, call, enterprise]) {
    // The function names double as arguments: `translation call` takes those two guides, and no
    // argument takes them all.
    if (wanted.length > 0 && !wanted.includes(take.name)) continue
    // A failing guide is reported and sets the exit code, but the others are still taken.
    await take().catch((error: unknown) => {
      console.error(`The pictures of "${take.name}" are incomplete:`, error)
      process.exitCode = 1
    })
    // `splice(0)` empties the list while handing over its visitors, so the next guide starts with
    // none. This runs after a failure too, since the error was caught above.
    for (const visitor of visitors.splice(0)) await visitor.close()
  }
} finally {
  await closeBrowsers()
  await stage.close()
}
