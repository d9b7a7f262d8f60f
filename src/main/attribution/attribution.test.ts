import { createHmac } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createAttribution } from './attribution'
import { startMacReporter } from './macReporter'
import { createWindowsReporter } from './windowsReporter'

vi.mock('electron', () => ({ app: { isPackaged: false } }))
vi.mock('../device/nativeParts', () => ({
  findMacModule: (name: string) => join(process.cwd(), 'local/helpers/modules', name.replace(/node$/, 'cjs')),
}))

const OPTIONS = { devKey: ' dev-key ', appId: 'NATIVEPC-app.1', region: 'global' }

let received: { path: string; headers: IncomingHttpHeaders; body: string }[]
let answer: number
let recordFile: string

const recorder = createServer(async (request, response) => {
  received.push({ path: request.url!, headers: request.headers, body: await text(request) })
  response.writeHead(answer).end()
})
await once(recorder.listen(0, '127.0.0.1'), 'listening')
const origin = `http://127.0.0.1:${(recorder.address() as AddressInfo).port}`
afterAll(() => void recorder.close())

beforeEach(() => {
  received = []
  answer = 202
  const folder = mkdtempSync(join(tmpdir(), 'rovuze-attribution-'))
  recordFile = join(folder, 'record.json')
  onTestFinished(() => rmSync(folder, { recursive: true }))
})

const onWindows = () =>
  createAttribution(createWindowsReporter({ origin, recordFile, appVersion: '3.0.0', fetch }))
const types = (): string[] => received.map(({ path }) => path.split('/')[3]!)
const record = (): { deviceId: string } => JSON.parse(readFileSync(recordFile, 'utf8'))

it('signs exactly what it sends, and names the user from the moment it knows them', async () => {
  const attribution = onWindows()
  const event = { eventName: 'af_login', eventValues: { way: 'Grüße' } }
  expect((await attribution.logAppsFlyerShellEvent(event)).error).toBe('AppsFlyer is not initialized')
  await attribution.initAppsFlyerShell(OPTIONS)
  await attribution.setAppsFlyerShellCustomerUserId(' 42 ')
  expect(await attribution.logAppsFlyerShellEvent(event)).toEqual({ success: true })

  expect(received.map(({ path }) => path)).toEqual([
    '/v1.0/c2s/first_open/app/nativepc/app.1',
    '/v1.0/c2s/inapp/app/nativepc/app.1',
  ])
  for (const { headers, body } of received) {
    expect(headers.authorization).toBe(createHmac('sha256', 'dev-key').update(body).digest('hex'))
    expect(headers['user-agent']).toBe('VavuzeZI Native PC/3.0.0 (NATIVEPC-app.1)')
  }
  const [opened, logged] = received.map(({ body }) => JSON.parse(body) as object)
  expect(opened).not.toHaveProperty('customer_user_id')
  expect(logged).toMatchObject({
    device_ids: [{ type: 'custom', value: record().deviceId }],
    customer_user_id: '42',
    event_name: 'af_login',
    event_parameters: { way: 'Grüße' },
  })
  expect(readFileSync(recordFile, 'utf8')).not.toContain('dev-key')
})

it('reports the first opening until it is accepted, and never twice', async () => {
  const { initAppsFlyerShell: init } = onWindows()
  expect((await init({ ...OPTIONS, appId: 'a/../b' })).error).toBe('Invalid AppsFlyer Native PC app ID')
  answer = 200
  expect((await init(OPTIONS)).error).toBe('AppsFlyer Native PC first_open failed with HTTP 200')
  answer = 202
  await Promise.all([init(OPTIONS), init(OPTIONS)])
  await init(OPTIONS)
  await onWindows().initAppsFlyerShell(OPTIONS)
  expect(types()).toEqual(['first_open', 'first_open', 'session'])
})

it.each([
  ['{"deviceId":', 'first_open'],
  ['{"deviceId":7,"firstOpenAccepted":"true"}', 'first_open'],
  ['{"firstOpenAccepted":true}', 'session'],
])('mends the record %s and reports %s', async (stored, type) => {
  writeFileSync(recordFile, stored)
  await onWindows().initAppsFlyerShell(OPTIONS)
  expect(types()).toEqual([type])
  expect(record()).toEqual({ deviceId: expect.stringMatching(/^[\da-f-]{36}$/), firstOpenAccepted: true })
})

it('hands the calls of macOS to its module', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const attribution = createAttribution(startMacReporter)
  await attribution.initAppsFlyerShell(OPTIONS)
  await attribution.logAppsFlyerShellEvent({ eventName: 'af_login', eventValues: { a: 1 } })
  expect(log.mock.calls.map(([, args]) => JSON.parse(args))).toEqual([
    ['NATIVEPC-app.1', '{"platform":"mac","region":"global"}'],
    ['af_login', '{"a":1}'],
  ])
})
