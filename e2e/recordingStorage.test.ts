import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { JSHandle } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { RecordingStorageBridge } from '@shared/desktop/recordings'
import { openDesktop, type DesktopVisitor } from './support/desktop'
import { openStage, type Stage } from './support/stage'

const scope = { userId: 4711, region: 'global' }
/** As a WAV this is more than a player reads ahead, so a seek asks for another range. */
const SECONDS = 180

let stage: Stage
let visitor: DesktopVisitor
let folder: string
beforeAll(async () => {
  stage = await openStage()
  folder = await mkdtemp(join(tmpdir(), 'rovuze-recordings-'))
})
afterAll(async () => {
  await visitor?.close()
  await stage?.close()
  await rm(folder, { recursive: true, force: true })
})

async function open(platform: 'darwin' | 'win32'): Promise<JSHandle<RecordingStorageBridge>> {
  await visitor?.close()
  visitor = await openDesktop(stage, { platform, userData: await mkdtemp(join(folder, 'user-')) })
  return visitor.page.evaluateHandle<RecordingStorageBridge>('desktopAPI.recordingStorage')
}

/** A tone that tells the time: 300 Hz, and 10 more with every second. */
const record = (storage: JSHandle<RecordingStorageBridge>, seconds: number): Promise<string> =>
  storage.evaluate(
    async (storage, { scope, seconds }) => {
      await storage.setAutoSave(scope, true)
      const handle = (await storage.begin(
        scope,
        7,
        { title: 'a/b:c' },
        await storage.authorizeSession(scope),
      ))!
      for (let second = 0; second < seconds; second++) {
        const step = (2 * Math.PI * (300 + 10 * second)) / 16_000
        const samples = Int16Array.from({ length: 16_000 }, (_, at) => 16_384 * Math.sin(at * step))
        await storage.append(handle, samples.buffer)
      }
      return handle
    },
    { scope, seconds },
  )

/** What the tone says in each second of a file, as the browser decodes it. */
const secondsHeardIn = async (path: string): Promise<number[]> =>
  visitor.page.evaluate(
    async (base64) => {
      const { buffer } = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
      const samples = (await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(buffer)).getChannelData(0)
      return Array.from({ length: Math.floor(samples.length / 16_000) }, (_, second) => {
        const part = samples.subarray(second * 16_000, (second + 1) * 16_000)
        const hertz = part.filter((value, at) => value > 0 && part[at - 1]! <= 0).length
        return Math.abs(Math.round((hertz - 300) / 10))
      })
    },
    await readFile(path, 'base64'),
  )

/** Plays a little at the start, near the end and in the middle. */
const playAround = (storage: JSHandle<RecordingStorageBridge>, id: string) =>
  storage.evaluate(
    async (storage, { scope, id }) => {
      const audio = new Audio(await storage.playUrl(scope, id))
      await audio.play()
      for (const second of [0, 170, 95]) {
        audio.currentTime = second
        while (audio.currentTime < second + 0.5) {
          if (audio.error) throw new Error(audio.error.message)
          await new Promise((done) => setTimeout(done, 10))
        }
      }
      audio.pause()
      const starts = Array.from({ length: audio.played.length }, (_, at) =>
        Math.round(audio.played.start(at)),
      )
      return { duration: audio.duration, starts, peaks: await storage.peaks(scope, id) }
    },
    { scope, id },
  )

it('records, archives, plays, seeks, exports and deletes in the real window', async () => {
  const storage = await open('win32')
  const { page, desktop } = visitor
  expect(await page.evaluate('desktopAPI.getSystemInfo()')).toMatchObject({
    nativeCapabilities: { desktop_recording_library: process.arch === 'x64' },
  })
  await storage.evaluate((storage, handle) => storage.finish(handle), await record(storage, SECONDS))
  const list = () => storage.evaluate((storage, scope) => storage.list(scope), scope)
  const { id } = (await list())[0]!
  expect((await playAround(storage, id)).starts).toEqual([0, 95, 170])

  await storage.evaluate((storage, scope) => storage.taskEnded(scope, 7), scope)
  await expect.poll(list, { timeout: 40_000 }).toMatchObject([{ mimeType: 'audio/mp4', transcode: 'done' }])
  const played = await playAround(storage, id)
  expect(played.starts).toEqual([0, 95, 170])
  expect(Math.abs(played.duration - SECONDS)).toBeLessThan(0.07)
  expect(played.peaks).toHaveLength(SECONDS * 10)

  const target = join(folder, 'exported.m4a')
  let proposed: string | undefined
  desktop.answerSaveDialog = ({ defaultPath }) => ((proposed = defaultPath), target)
  const exported = await storage.evaluate(
    async (storage, { scope, id }) => {
      await storage.reveal(scope, id)
      await storage.openFolder(scope)
      return storage.export(scope, id)
    },
    { scope, id },
  )
  expect([exported, proposed]).toEqual([true, expect.stringMatching(/^a_b_c-\d{4}-\d\d-\d\d\.m4a$/)])
  const archived = desktop.shownItems[0]!
  expect(desktop.openedPaths).toEqual([dirname(archived)])
  expect((await readFile(target)).equals(await readFile(archived))).toBe(true)
  expect(await secondsHeardIn(target)).toEqual(Array.from({ length: SECONDS }, (_, second) => second))

  await storage.evaluate((storage, { scope, id }) => storage.delete(scope, [id]), { scope, id })
  expect(await readdir(dirname(archived))).toEqual(['preferences.json'])
})

it('holds a quit until the page has handed over its last sound', async () => {
  const storage = await open('darwin')
  await storage.evaluate(
    (storage, { scope, handle }) => {
      storage.onFlushRequested(() => storage.append(handle, new Uint8Array(3200)))
      return storage.openFolder(scope)
    },
    { scope, handle: await record(storage, 1) },
  )
  const { desktop } = visitor
  await desktop.close()
  expect(await desktop.exited).toBe(0)
  const library = desktop.openedPaths[0]!
  const index = (await readdir(library)).find((name) => /^[0-9a-f-]+\.json$/.test(name))!
  expect(JSON.parse(await readFile(join(library, index), 'utf8'))).toMatchObject({
    state: 'ready',
    bytes: 35_200,
  })
})
