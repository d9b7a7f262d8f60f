/*
 * Walks through the screens of a guest and of a signed-in person, in two colour schemes and two
 * widths, and checks the accessibility of what opens on the way. Each combination starts with a
 * guest in a reset world; the cases after that share one page and one sign-in, made when first
 * needed. A failed case closes the visitor, so the next one begins afresh. The helpers read the
 * shared `page` when they are called and so follow each new visitor.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest'
import type { Locator, Page } from 'playwright-core'
import { expectAccessible } from './support/accessibility'
import { readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

let stage: Stage
let page: Page
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())

/**
 * A string matches part of a name, in upper or lower case, and the first match is taken. `dialog`
 * wants the whole name.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name }).first()
const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })

/** Opens something with its button, checks it and all that is done inside, and leaves it with Escape. */
async function visit(opener: string | RegExp | Locator, inside?: () => Promise<void>): Promise<void> {
  const dialogs = page.getByRole('dialog')
  // Counting from the present number lets visits nest. Inside the languages one dialog is open, so
  // the script menu must make it two and Escape must bring it back to one. Whatever `inside` opens
  // it must also close, or the last count will not fit.
  const before = await dialogs.count()
  await (typeof opener === 'string' || opener instanceof RegExp ? button(opener) : opener).click()
  await expect.poll(() => dialogs.count(), { message: `${opener} opens` }).toBe(before + 1)
  await expectAccessible(page, String(opener))
  await inside?.()
  await page.keyboard.press('Escape')
  await expect.poll(() => dialogs.count(), { message: `Escape leaves ${opener}` }).toBe(before)
}

/** A finger needs 44 px: 21 px from its middle, in every direction, a press still reaches the control. */
async function expectRoomForFinger(control: Locator): Promise<void> {
  const missedSides = () =>
    control.evaluate((element) => {
      // A control 24 px wide with its middle at 100 reaches from 88 to 112 but is probed at 79 and
      // 121. It passes only if something belonging to it catches the press out there. A point
      // outside the window finds no element and counts as missed.
      const { x, y, width, height } = element.getBoundingClientRect()
      const sides = { left: [-21, 0], right: [21, 0], top: [0, -21], bottom: [0, 21] } as const
      // Leaves the names of the sides that failed, so the message of a failure says where room is
      // lacking.
      return Object.entries(sides).flatMap(([side, [dx, dy]]) =>
        element.contains(document.elementFromPoint(x + width / 2 + dx, y + height / 2 + dy)) ? [] : side,
      )
    })
  await expect.poll(missedSides, { message: String(control) }).toEqual([])
}

// Touch goes with the narrow width here, so the cases also use `hasTouch` to tell the phone layout
// from the wide one.
describe.each([
  { colorScheme: 'light', width: 1200, hasTouch: false },
  { colorScheme: 'dark', width: 1200, hasTouch: false },
  { colorScheme: 'light', width: 390, hasTouch: true },
  { colorScheme: 'dark', width: 390, hasTouch: true },
] as const)('$colorScheme, $width px', { timeout: 120_000 }, (screen) => {
  let visitor: Visitor | undefined
  let isSignedIn = false

  async function leave(): Promise<void> {
    isSignedIn = false
    await visitor?.close()
  }

  async function arriveAsGuest(): Promise<void> {
    // The old visitor goes first, so that no open page is still using the world when it is reset.
    await leave()
    stage.service.world.reset()
    visitor = await openVisitor(stage, screen)
    page = visitor.page
    await page.goto(stage.client.url)
    await startButton(page).waitFor()
  }

  /** The cases of a screen share one page and one sign-in, so each closes what it opens. */
  async function arriveSignedIn(): Promise<void> {
    if (isSignedIn) return
    await arriveAsGuest()
    await signIn(page)
    // Set after the sign-in has succeeded; if that fails, the next case tries again from the
    // start.
    isSignedIn = true
  }

  // A failed case may leave dialogs open, which would upset the cases that share its page.
  afterEach(({ task }) => (task.result?.state === 'fail' ? leave() : undefined))
  afterAll(leave)

  it('lets everybody find the way to an account', async () => {
    await arriveAsGuest()
    await expectAccessible(page, 'the home screen of a guest')
    await button('Sign Up/In').click()
    await dialog('Select server region').waitFor()
    await expectAccessible(page, 'the choice of a region')
    await dialog('Select server region').getByRole('button', { name: 'Cancel' }).click()
    await dialog('Select server region').waitFor({ state: 'detached' })
    // Cancel closes just the question about the region; the sign-in still has to follow.
    await dialog('Welcome to Vavuze ZI').waitFor()
    await expectAccessible(page, 'the sign-in')

    await visit('English')
    await visit(/referral code/i)
    // The box is not ticked yet, so Login opens a question about the terms. Once it is ticked
    // below, the same button gets as far as complaining about the empty fields.
    await visit('Login', async () => {
      const label = await button('Read and agree').getByText('Read and agree').boundingBox()
      expect(label!.height, 'one line').toBeLessThan(30)
    })
    await page.getByRole('checkbox').check()
    await button('Login').click()
    await page.getByRole('alert').first().waitFor()
    await expectAccessible(page, 'the sign-in with empty fields')
  })

  it('lets everybody prepare a task', async () => {
    await arriveSignedIn()
    await expectAccessible(page, 'the home screen')
    // The tip for a first start covers no control.
    await page.getByText('Click to start real-time translation').waitFor()
    for (const name of ['Translation mode', 'Call mode', 'Presentation mode']) {
      // A trial click checks that the button could be pressed at that point, without pressing it.
      // A tip lying over it would make this fail.
      await button(name).click({ trial: true })
    }
    if (screen.hasTouch) {
      for (const control of [
        button('EN ZH'),
        page.getByRole('button', { name: /^Voice playback/ }).nth(1),
        button('More'),
      ]) {
        await expectRoomForFinger(control)
      }
    }
    await visit(/^Vavuze ZI/)
    await visit('Select Audio Source')
    await visit('More')
    await visit('EN ZH', async () => {
      await visit(page.getByRole('button', { name: 'Chinese script', disabled: false }))
      // `Two way` comes last, so that is the mode in which the next cases find the page.
      for (const name of ['One way', 'Multilingual', 'Two way']) {
        await page.getByRole('button', { name }).click()
        await expectAccessible(page, name)
      }
      await button(/Dorvin/).click()
      await expectAccessible(page, 'the models')
      // Leaves the models; `visit` then sends an Escape of its own for the dialog around them.
      await page.keyboard.press('Escape')
    })
  })

  it('lets everybody change the settings', async () => {
    await arriveSignedIn()
    await button('Profile').click()
    await dialog('Settings').waitFor()
    await expectAccessible(page, 'the settings')
    await visit('Log out')
    await button('General').click()
    await visit(/Nickname/)
    // On the phone layout an opened section has to be left before the button of the next one can
    // be reached.
    if (screen.hasTouch) await button(/^Back/).click()
    await button('Appearance').click()
    await visit('English')
    if (screen.hasTouch) await button(/^Back/).click()
    await page.keyboard.press('Escape')
    await dialog('Settings').waitFor({ state: 'hidden' })
  })

  it('lets everybody correct a speaker', async () => {
    await arriveSignedIn()
    await visit('More', () => button('Speaker diarization activated').click())
    await startButton(page).click()
    await readUntil(page, 0, 'Good morning')
    const speaker = page.locator('button.speaker').first()
    await speaker.waitFor()
    // A running task adds sentences, which could move the speaker's button while it is measured
    // and clicked.
    await button('Pause Translation').click()
    await button('Resume Translation').waitFor()
    await expectAccessible(page, 'a paused task')
    if (screen.hasTouch) await expectRoomForFinger(speaker)
    await speaker.click()
    await dialog('Change Speaker').waitFor()
    for (const action of ['Color', 'Rename', 'Delete']) await visit(action)
    await page.keyboard.press('Escape')
    await dialog('Change Speaker').waitFor({ state: 'hidden' })
    // Escape declines the question, so the task remains paused. This is the last case, and closing
    // the visitor clears it away.
    await visit('End Translation')
  })
})
