/*
 * Takes a presenter and viewers through presentation mode up to the points where a test takes
 * over. The presenter's way ends at the choice of languages; a viewer's runs through `followLink`
 * and then `enterIn`, which expects the dialog that follows the sign-in. Apart from these,
 * `withCameraOn` turns an image into a video file and answers a stage whose browser arguments name
 * it. Those arguments count only at launch, so the browser must be opened with the returned stage.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { answerSignIn, comeBack, startButton } from './journey'
import type { Stage } from './stage'

/** A name of this machine on which a viewer is let in by ticket only, unlike on `localhost` and `127.0.0.1`. */
export const strictOrigin = (stage: Stage): string => `http://rovuze.localhost:${stage.client.port}`

/**
 * `exact` applies to strings only; a regular expression matches as it is written.
 */
export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })
export const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

export async function choosePresentationMode(page: Page): Promise<void> {
  await button(page, 'Presentation mode').click()
  await button(page, 'Join presentation panel').waitFor()
}

/** Signs in, and goes through the dialogs up to the choice of languages. */
export async function prepareToPresent(stage: Stage, page: Page): Promise<void> {
  await comeBack(page, stage, { url: strictOrigin(stage) })
  await choosePresentationMode(page)
  await button(page, 'More').first().click()
  await button(page, 'Speaker diarization activated').click()
  await page.keyboard.press('Escape')
  await startButton(page).click()
  await button(page, 'Next').click()
}

/** From a viewer's link up to the choice of a language. */
export async function followLink(page: Page, link: string, address: string): Promise<void> {
  await page.goto(link)
  await dialog(page, 'Sign in to join viewer mode').getByRole('button', { name: 'Sign in' }).click()
  // Without `again`, this expects the question about the region too, so the page's device must not
  // have answered it before.
  await answerSignIn(page, { address })
}

export async function enterIn(page: Page, language: string): Promise<void> {
  const entry = dialog(page, 'View real-time translation panel')
  await entry.getByRole('radio', { name: language }).click()
  await entry.getByRole('button', { name: 'Open' }).click()
  await page.getByRole('log').waitFor()
}

/** A stage whose camera sees nothing but this image on a white wall. */
export async function withCameraOn(stage: Stage, page: Page, image: string): Promise<Stage> {
  const [width, height] = [640, 480]
  // Drawn in the page, which has the decoder and canvas. An image from another origin without CORS
  // would taint the canvas and make `getImageData` throw.
  const brightness = await page.evaluate(
    async (given) => {
      const picture = Object.assign(new Image(), { src: given.image })
      await picture.decode()
      const context = new OffscreenCanvas(given.width, given.height).getContext('2d')!
      context.fillStyle = '#fff'
      context.fillRect(0, 0, given.width, given.height)
      // Centred, as (640 - 300) / 2 = 170 and (480 - 300) / 2 = 90. Other proportions are
      // stretched to a square.
      context.drawImage(picture, 170, 90, 300, 300)
      const { data } = context.getImageData(0, 0, given.width, given.height)
      // Pixels are RGBA, so every fourth byte is red, which equals the brightness only for greys.
      // That leaves 640 × 480 = 307200 values.
      return Array.from(data).filter((_, at) => at % 4 === 0)
    },
    { image, width, height },
  )
  const file = join(stage.folder, 'camera.y4m')
  const header = Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420jpeg\nFRAME\n`)
  // A 4:2:0 frame is the full brightness plane and then two colour planes of a quarter each:
  // 153600 bytes, where 128 means no colour.
  writeFileSync(
    file,
    Buffer.concat([header, Buffer.from(brightness), Buffer.alloc((width * height) / 2, 128)]),
  )
  return { ...stage, microphoneArgs: [...stage.microphoneArgs, `--use-file-for-fake-video-capture=${file}`] }
}
