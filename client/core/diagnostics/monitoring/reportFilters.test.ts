/*
 * Checks what may leave the client and how requests are judged. Reports are built by hand and
 * passed to the two filters, whose result is either a report with fewer or altered events or
 * false. The address patterns and the judgement of API responses are tested apart from them.
 */
import { expect, test } from 'vitest'
import { evaluateApi } from './apiEvaluation'
import { filterFieldTestReport, filterReport, isIgnoredResource } from './reportFilters'

/**
 * Meets every condition of a quick read, so changing a single field is enough to have it reported.
 */
const read = {
  event_type: 'resource',
  type: 'fetch',
  name: 'https://api.rovuze.example/api/user/personalization',
  status_code: 200,
  success: 1,
  duration: 120,
  properties: { personalization_business_success: 1 },
}

test('quick personalization reads are not reported, slow and failed ones are', () => {
  // No event is left, and the filter then gives up the whole report instead of sending an empty
  // one.
  expect(filterReport({ events: [read] })).toBe(false)
  // The limit itself counts as slow: 1999 would be dropped, 2000 is kept.
  const slow = { ...read, duration: 2000 }
  const refused = { ...read, success: 0, properties: { personalization_business_success: 0 } }
  expect(filterReport({ events: [read, slow, refused] })).toMatchObject({ events: [slow, refused] })
})

test('what the SDK collects by itself leaves without codes, tokens and what people have said', () => {
  const page = 'https://app.rovuze.example/global/call/ROOM42'
  const report = filterReport({
    view: { name: '/global/call/ROOM42', url: page },
    events: [
      { event_type: 'view', url: 'https://app.rovuze.example/cn/wx?code=ONCE&state=S1&tab=2' },
      { event_type: 'exception', message: `Failed at ${page}`, stack: 'Bearer eyJhbGci.eyJpZCI6.c2ln' },
      { event_type: 'action', type: 'click', target_name: 'We will sell in May' },
    ],
  })
  const text = JSON.stringify(report)
  expect(text).not.toMatch(/ROOM42|ONCE|S1|eyJ|sell/)
  // Reports must stay useful: the path keeps its shape, harmless parameters stay, and a click is
  // still recognisable by its type.
  for (const kept of ['/global/call/~', 'tab=2', '"click"']) expect(text).toContain(kept)
})

test('field tests send packed audio events alone', () => {
  const event = { event_type: 'custom', type: 'audio_diagnostic', name: 'ios_tts_snapshot' }
  // The JSON around the text adds 11 characters: 2011 in all, packed as 1800 and 211.
  const long = { ...event, properties: { text: 'x'.repeat(2000) } }
  const report = filterFieldTestReport({
    events: [
      read,
      { ...event, name: 'web_audio' },
      long,
      { ...event, properties: { text: 'x'.repeat(7200) } },
    ],
  })
  // Rules out false, so that the type checker accepts the access to the events below.
  if (!report) throw new Error('the report was dropped')
  expect(report.events).toHaveLength(1)
  const { audio_schema, audio_parts, audio_part_0, audio_part_1 } = report.events![0]!.properties!
  expect([audio_schema, audio_parts]).toEqual([2, 2])
  expect(JSON.parse(`${audio_part_0}${audio_part_1}`)).toEqual(long.properties)
})

test.each([
  ['https://www.google-analytics.com/g/collect?v=2', true],
  ['http://LOCALHOST:8080/api/user/info', true],
  ['https://us.i.posthog.com/e/', true],
  ['https://api.rovuze.example/api/tts/synthesize', true],
  ['https://api.rovuze.example/api/user/info', false],
])('%s is ignored: %s', (address, ignored) => expect(isIgnoredResource(address)).toBe(ignored))

test('the personalization read is judged by its envelope, everything else by the SDK', async () => {
  const request = { url: 'https://api.rovuze.example/api/user/personalization?x=1', method: 'get' }
  // Wraps the body in a real Response, so the evaluation has to read and parse it itself.
  const judge = (body: string, status = 200) => evaluateApi(request, new Response(body, { status }))
  expect(await judge('{"success":true}')).toEqual({
    success: 1,
    properties: { personalization_business_success: 1 },
  })
  expect(await judge('{"success":false}')).toMatchObject({ success: 0 })
  // A failed status outweighs an envelope that claims success.
  expect(await judge('{"success":true}', 500)).toEqual({ success: 0 })
  expect(await judge('<html>')).toEqual({ success: -1 })
  // Here the response is a plain object whose body is already parsed.
  expect(await evaluateApi(request, { status: 200, response: { success: true } })).toMatchObject({
    success: 1,
  })
  // Undefined means no judgement of our own: first the method differs, then the path.
  expect(await evaluateApi({ ...request, method: 'POST' }, new Response('{}'))).toBeUndefined()
  expect(await evaluateApi({ url: '/api/user/info' }, new Response('{}'))).toBeUndefined()
})
