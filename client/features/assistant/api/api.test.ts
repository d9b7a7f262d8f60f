/*
 * Pins down the requests that the two assistant APIs make, with the verbs of the shared `request`
 * object replaced so that nothing goes out. The stubs record what they are given in `sent` and
 * resolve with `answer`, which a test can change before its call. Both are reset before each test,
 * so no test depends on the one before.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { request } from '@/core/http'
import { aiConfigApi } from './aiConfigApi'
import { personalizationApi } from './personalizationApi'

/** What would leave the client: method, path and body as JSON. */
const sent: [method: string | undefined, url: string | undefined, body: unknown][] = []
let answer: unknown

beforeEach(() => {
  sent.length = 0
  answer = { keywords: '' }
  // These two take their options second, with the body under `data`; the verbs in the next loop
  // take the body itself there.
  for (const method of ['get', 'delete'] as const) {
    vi.spyOn(request, method).mockImplementation(async (url, options) => {
      sent.push([method, url, options?.data])
      return answer as never
    })
  }
  for (const method of ['post', 'put', 'patch'] as const) {
    vi.spyOn(request, method).mockImplementation(async (url, body) => {
      // Serialising drops undefined fields, such as the `taskId` and `eventId` of an edit made
      // outside a task.
      sent.push([method, url, JSON.parse(JSON.stringify(body))])
      return answer as never
    })
  }
})

afterEach(() => vi.restoreAllMocks())

it('sends each change of the assistant’s settings where the service expects it', async () => {
  await aiConfigApi.patch({ context: 'Sales' })
  await aiConfigApi.add([{ hotWord: 'CRM' }])
  await aiConfigApi.edit('CRM', { hotWord: 'ERP', targetWord: '系统' })
  await aiConfigApi.edit('CRM', { hotWord: 'ERP' }, 7, 'e/1')
  await aiConfigApi.remove('CRM')
  // The slash shows the escaping: the id becomes `e%2F1` in the path, but stays `e/1` in the body
  // of the edit above.
  await aiConfigApi.finish(7, 'e/1')
  await aiConfigApi.finish(7, 'e/1', true)
  expect(sent).toEqual([
    ['patch', '/user/ai-config', { context: 'Sales' }],
    ['post', '/user/ai-config/keywords', { entries: [{ hotWord: 'CRM' }] }],
    ['put', '/user/ai-config/keywords', { originalHotWord: 'CRM', hotWord: 'ERP', targetWord: '系统' }],
    [
      'put',
      '/user/ai-config/keywords',
      { originalHotWord: 'CRM', hotWord: 'ERP', taskId: 7, eventId: 'e/1' },
    ],
    ['delete', '/user/ai-config/keywords', { originalHotWord: 'CRM' }],
    ['post', '/user/ai-config/keyword-events/e%2F1/complete', { taskId: 7 }],
    ['post', '/user/ai-config/keyword-events/e%2F1/undo', { taskId: 7 }],
  ])
})

// Only a literal false means that saving failed, so even null counts as saved.
it.each([
  [false, false],
  [null, true],
  [{ keywords: '' }, true],
])('takes the answer %j to saved settings as %s', async (given, saved) => {
  answer = given
  expect(await aiConfigApi.saveUserAiConfig({ isActivated: true })).toBe(saved)
})

it('asks for what was learned about a person quietly, whatever the workspace', async () => {
  await personalizationApi.disableAndDelete()
  expect(request.post).toHaveBeenCalledWith(
    '/user/personalization/disable-and-clear',
    {},
    expect.objectContaining({ auxiliaryRequest: true, accountContextSnapshot: null, showError: false }),
  )
})
