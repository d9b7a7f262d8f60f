/*
 * Checks the record routes over HTTP against one running service. Before each test the world is
 * reset, the user signs in anew and gets the sample dozen, so `token` and `ids` are fresh and a
 * test may delete what it likes. The ids are in the order of the library, the newest record first.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Fields } from '../http'
import { startService, type LocalService } from '../server'
import { clientOf } from '../testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string
let ids: number[]

/**
 * Splits a route such as `GET /trans_task/page` at its space and asks as the signed-in user,
 * unless the caller brings another token or workspace.
 */
const ask = async (route: string, body?: Fields, caller: { token?: string; workspace?: string } = {}) => {
  const [method, path] = route.split(' ') as [string, string]
  const headers = caller.workspace ? { 'x-account-context': caller.workspace } : undefined
  return (await client.call(method, `/api${path}`, { body, token: caller.token ?? token, headers })).envelope
}
const listed = async (path: string) =>
  ((await ask(`GET ${path}`)).data.records as Fields[]).map(({ id }) => id)

beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  service.world.reset()
  service.world.settings.organisations = 1
  token = await client.signIn()
  const body = { target: 'ada@example.com', library: 'dozen' }
  ids = (await client.call('POST', '/_local/records', { body })).envelope.data.ids as number[]
})

it('keeps records, folders and grants from other accounts and workspaces', async () => {
  const stranger = { token: await client.signIn('eve@example.com') }
  // The first caller is another account; the second is the same account asking from a workspace,
  // since its token falls back to the default.
  for (const [caller, code] of [
    [stranger, 404],
    [{ workspace: '501' }, 403],
  ] as const) {
    expect((await ask(`GET /trans_task/${ids[0]}`, undefined, caller)).code).toBe(code)
    expect((await ask('DELETE /trans_task/batch', { ids }, caller)).code).toBe(code)
    expect((await ask('GET /trans_task/search?keyword=a', undefined, caller)).data.records).toEqual([])
    expect((await ask('DELETE /trans_task_folder/1', undefined, caller)).success).toBe(false)
  }
  expect((await ask('GET /speech_share/records/1', undefined, stranger)).code).toBe(404)
  // The owner's success shows that grant 1 exists, so the 404 above is about who asks.
  expect((await ask('GET /speech_share/records/1')).success).toBe(true)
})

it('lists filed records only in searches, until their folder is deleted', async () => {
  // The second record of the dozen goes into the first folder, which gets id 1.
  const filed = ids[1]
  expect(await listed('/trans_task/page')).not.toContain(filed)
  expect(await listed('/trans_task/search?keyword=PLANNING')).toEqual([filed])
  await ask('DELETE /trans_task_folder/1')
  expect(await listed('/trans_task/page?page=1&size=2')).toEqual(ids.slice(0, 2))
})

it('calls a task missing only when it was deleted', async () => {
  await ask(`DELETE /trans_task/${ids[0]}`)
  // Shared presentations are added just before the user's own records, so the id below the first
  // belongs to the presenter. It exists but is not the user's, and 99,999 was not given out yet:
  // neither may be reported as missing.
  const presenters = ids[0]! - 1
  const { data } = await ask('POST /trans_task/recording_metadata', {
    ids: [ids[0], ids[1], presenters, 99_999],
  })
  expect(data).toMatchObject({ tasks: [{ id: ids[1] }], missingIds: [ids[0]] })
})

it('takes edits whole or not at all, and finds what they say', async () => {
  const route = `POST /trans_task/${ids[0]}/paragraph/confirm`
  const edit = { paragraphOrder: 1, sourceText: 'Zeppelin', speakerId: '9' }
  const rest = { sourceEdits: [], targetEdits: [], speakerProfileEdits: [] }
  // The record has 24 sentences, so paragraph 999 does not exist and must bring down the valid
  // edit sent with it.
  expect((await ask(route, { ...rest, paragraphEdits: [edit, { paragraphOrder: 999 }] })).code).toBe(400)
  expect(await listed('/trans_task/search?keyword=zeppelin')).toEqual([])

  await ask(route, { ...rest, paragraphEdits: [edit] })
  expect(await listed('/trans_task/search?keyword=zeppelin')).toEqual([ids[0]])
  const { data } = await ask(`PATCH /trans_task/${ids[0]}/detail/speaker/9`, { mergeToSpeakerId: '3' })
  // The later `speakerId` overrides the one spread from `edit`: the paragraph moved from speaker 9
  // to 3 and kept its edited text.
  expect((data.paragraphList as Fields[])[1]).toMatchObject({ ...edit, sourceEdited: true, speakerId: '3' })
})
