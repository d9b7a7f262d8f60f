/*
 * Checks what a service finds again in its folder after a proper close, after a crash, and after a
 * file was damaged. Each test fills a first service, then opens another on the same folder or on a
 * copy. `open` notes every service in `running`, so that the hook after each test can stop the
 * ones still saving before it deletes their folder.
 */
import { cpSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { serialize } from 'node:v8'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startService, type LocalService } from '../server'
import { endSession } from '../sessions'
import { clientOf } from '../testing'

const PAIR = { modeCode: 'pair', transLangList: ['en-zh', 'zh-en'] }

let root: string
let folder: string
const running = new Set<LocalService>()

async function open(at = folder) {
  const service = await startService(0, { folder: at })
  running.add(service)
  const client = clientOf(service)
  return {
    ...client,
    world: service.world,
    get: async (path: string, token: string) => (await client.call('GET', `/api${path}`, { token })).envelope,
    close: () => (running.delete(service) ? service.close() : undefined),
  }
}

/** A service that finds what a crash at this moment would leave. */
function openAfterCrash() {
  // The first service keeps saving into its own folder, so the second gets a copy; on a shared
  // one, each could overwrite the other's files.
  const copy = mkdtempSync(join(root, 'crash-'))
  cpSync(folder, copy, { recursive: true })
  return open(copy)
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'rovuze-storage-'))
  folder = join(root, 'service')
})
afterEach(async () => {
  for (const service of running) await service.close()
  running.clear()
  vi.restoreAllMocks()
  rmSync(root, { recursive: true })
})

it('keeps sign-ins, sign-outs, records, deletions and used time over a restart', async () => {
  const first = await open()
  const left = await first.signIn()
  endSession(first.world, first.world.claims(left)!.sid)
  const token = await first.signIn()
  const line = await first.begin(token, PAIR)
  await line.speak(2)
  line.say('stop')
  await line.closed
  await first.begin(token, PAIR)
  await first.call('DELETE', '/api/trans_task/1002', { token })
  await first.call('PUT', '/api/trans_task/1001/rename', { token, body: { name: 'Board' } })
  const record = await first.get('/trans_task/1001', token)
  const user = await first.get('/user/info', token)
  await first.close()

  const second = await open()
  expect(second.world.sessions).toEqual(first.world.sessions)
  expect(second.world.usedSeconds).toEqual(first.world.usedSeconds)
  // With `success: true` spread over it, a failed first answer can't pass by being equal to a
  // failed second one.
  expect(await second.get('/trans_task/1001', token)).toEqual({ ...record, success: true })
  expect(await second.get('/user/info', token)).toEqual(user)
  expect((await second.get('/user/info', left)).success).toBe(false)
  expect((await second.get('/trans_task/1002', token)).code).toBe(404)
  // The highest task left is 1001, which alone would give 1002 again; the stored `nextTaskId`
  // keeps the deleted number from being reused.
  expect((await (await second.begin(token, PAIR)).hears('start_response')).data.taskId).toBe(1003)
})

it('has a task from its first moment after a crash, ended, and soon with its sentences', async () => {
  const first = await open()
  const token = await first.signIn()
  const line = await first.begin(token, PAIR)
  const ended = { id: 1001, status: 2 }
  // No polling: the task has to be on disk as soon as the start is answered, not at the next timed
  // save.
  expect((await (await openAfterCrash()).get('/trans_task/1001', token)).data).toMatchObject(ended)

  await line.speak(2)
  const { paragraphList } = (await first.get('/trans_task/1001', token)).data
  // A service reads its folder only when it opens, so each try copies and opens anew until a timed
  // save has written the sentences.
  await expect
    .poll(async () => (await (await openAfterCrash()).get('/trans_task/1001', token)).data)
    .toMatchObject({ ...ended, paragraphList })
})

it('keeps whatever an area changes in place, even beside a value that can’t be kept', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const create = () => ({ byId: new Map<number, Set<string>>(), sample: Buffer.alloc(0) })
  const { world } = await open()
  // A function can't be serialized, so this area fails at every save; the other files must be
  // written all the same.
  world.area('wrong', () => ({ act: () => undefined }))
  const voices = world.area('../voices of a/b', create)
  // Puts the still empty area on disk, so that the changes below are found only by comparing its
  // bytes again.
  world.saveNow!()
  voices.byId.set(7, new Set(['warm']))
  voices.sample = Buffer.from([1, 2, 3])
  await expect
    .poll(async () => (await openAfterCrash()).world.area('../voices of a/b', create))
    .toEqual(voices)
  // One warning for all the failed saves, as the name stays in `failing`.
  expect(warn).toHaveBeenCalledOnce()
})

it.each([
  ['accounts', 'cut short', (file: string) => truncateSync(file, 40)],
  ['accounts', 'of another shape', (file: string) => writeFileSync(file, serialize({ users: 3 }))],
  ['task-1001', 'empty', (file: string) => truncateSync(file, 0)],
])('sets the file %s aside when it is %s, and misses no task', async (name, _how, damage) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const first = await open()
  const token = await first.signIn()
  await first.begin(token, PAIR)
  await first.close()
  damage(join(folder, `${name}.data`))

  const second = await open()
  expect(warn).toHaveBeenCalledOnce()
  expect(readdirSync(folder).filter((file) => file.includes('damaged'))).toHaveLength(1)
  expect((await second.get('/trans_task/1001', token)).data).toMatchObject({ id: 1001, status: 2 })
  // Without the accounts, the number comes from the task's own file, as 1001 + 1; without that
  // file, the accounts hold both the number and the task's owner.
  expect(second.world.nextTaskId).toBe(1002)
})
