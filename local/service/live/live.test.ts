/*
 * Runs a local service and talks to it as a client does, over HTTP and the interpretation socket,
 * then compares what the line hears with what the service keeps. One service serves all tests, and
 * its world is reset and a user signed in before each. `client.begin` opens a line with a new
 * task, `client.open` with `resume` returns to an existing one, and `speak` has sentences
 * interpreted on it. Where a state isn't told on the line, the tests read or set it directly in
 * `service.world`.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Fields } from '../http'
import { startService, type LocalService } from '../server'
import { wavFile } from '../sound'
import { clientOf, type Line } from '../testing'

let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  // The reset also starts the ids anew, which is why the tests can count on 1001 for their first
  // task.
  service.world.reset()
  token = await client.signIn()
})

/**
 * Each entry is source and target, so the two make a conversation in both directions.
 */
const PAIR = { modeCode: 'pair', transLangList: ['en-zh', 'zh-en'] }
/**
 * The main language is named again among the audience's; it counts once, which leaves zh and ja as
 * targets. The tests on resuming look the presentation up by its `clientInstanceId`.
 */
const PRESENTATION = {
  modeCode: 'multi_target',
  speechShareMode: true,
  transLangList: ['en-zh', 'en-ja'],
  speechShareSourceLang: 'en',
  speechShareMainTargetLang: 'zh',
  speechShareAudienceTargetLangs: ['zh', 'ja'],
  clientInstanceId: 'ci_1',
}

/**
 * Boils each finished sentence down to one string, such as `asr 1 en-zh en`, and skips interim
 * results. Some messages carry no data, hence the optional access.
 */
const finals = (line: Line): string[] =>
  line.heard
    .filter(({ data }) => data?.sentenceEnd)
    .map(({ action, data }) => [action, data.sentenceId, data.transType, data.lang].join(' '))

// In the one-way row the source is `auto`, and for a target other than English the service then
// assumes English, so both sentences are en-de. Among many languages English speaks first and the
// first other one, zh, answers; ja is only translated into. A presentation has one speaker, so its
// second sentence is in English as well.
it.each([
  ['two-way', PAIR, ['asr 1 en-zh en', 'translation 1 en-zh zh', 'asr 2 zh-en zh', 'translation 2 zh-en en']],
  [
    'one-way from any language',
    { modeCode: 'one_way', transLangList: ['auto-de'], sourceLang: 'auto', targetLangs: ['de'] },
    ['asr 1 en-de en', 'translation 1 en-de de', 'asr 2 en-de en', 'translation 2 en-de de'],
  ],
  [
    'many languages among each other',
    {
      modeCode: 'multi_target',
      transLangList: ['zh', 'en', 'ja'],
      sourceLang: 'auto',
      targetLangs: ['zh', 'en', 'ja'],
    },
    [
      'asr 1 en-zh en',
      'translation 1 en-zh zh',
      'translation 1 en-ja ja',
      'asr 2 zh-en zh',
      'translation 2 zh-en en',
      'translation 2 zh-ja ja',
    ],
  ],
  [
    'a presentation',
    PRESENTATION,
    [
      'asr 1 en-zh en',
      'translation 1 en-zh zh',
      'translation 1 en-ja ja',
      'asr 2 en-zh en',
      'translation 2 en-zh zh',
      'translation 2 en-ja ja',
    ],
  ],
])('interprets %s', async (_, start: Fields, results) => {
  const line = await client.begin(token, start)
  await line.speak(2)
  // Only the beginning is compared, as more sentences may have been finished than the row lists.
  expect(finals(line).slice(0, results.length)).toEqual(results)
})

it('goes on counting after a pause, and keeps the task as a record with its speakers', async () => {
  const first = await client.begin(token, { ...PAIR, diarizationEnabled: true })
  await first.speak(2)
  first.say('pause')
  expect((await first.hears('pause_response')).data).toEqual({ taskId: 1001, status: 'paused' })
  // Waiting for the close lets the first line finish before the second takes the task up.
  expect(await first.closed).toBe(1000)

  const second = await client.open(token, 'resume', { ...PAIR, taskId: 1001 })
  const resumed = (await second.hears('resume_response')).data
  expect(resumed).toMatchObject({ taskId: 1001, status: 'running', speakerDiarizationEnabled: true })
  // The time of the first line still counts: its two sentences alone took more than 3 seconds.
  expect(resumed.elapsedTime).toBeGreaterThan(3)
  await second.speak(1)
  const heardBefore = finals(first).filter((result) => result.startsWith('asr')).length
  // If the first line finished 2 sentences, the second has to begin with `asr 3`. The space at the
  // end of the pattern keeps 3 from matching 30.
  expect(finals(second)[0]).toMatch(new RegExp(`^asr ${heardBefore + 1} `))
  second.say('stop')
  await second.closed

  const speaker = '/api/trans_task/1001/realtime'
  // Gives sentence 1 to speaker 7. Speaker 2 is then removed, and the record is expected to show
  // sentence 2 under speaker 0.
  const move = { speakerId: '7', sentences: [{ sentenceId: 1, segmentIndex: 0 }], operationId: 'o1' }
  await client.call('PATCH', `${speaker}/paragraph/speaker`, { token, body: move })
  await client.call('DELETE', `${speaker}/speaker/2`, { token })
  const record = (await client.call('GET', '/api/trans_task/1001', { token })).envelope.data
  expect(record).toMatchObject({ status: 2, modeCode: 'pair', diarizationEnabled: true })
  expect((record.paragraphList as Fields[]).slice(0, 2)).toMatchObject([
    {
      sourceLang: 'en',
      targetLang: 'zh',
      speakerId: '7',
      sentenceRefs: [{ sentenceId: 1, segmentIndex: 0 }],
    },
    {
      sourceLang: 'zh',
      targetLang: 'en',
      speakerId: '0',
      sentenceRefs: [{ sentenceId: 2, segmentIndex: 0 }],
    },
  ])
  // Without the delay the title is due at once, so the test needn't wait for it.
  service.world.settings.titleDelayMs = 0
  const recent = (await client.call('GET', '/api/trans_task/recent?limit=3', { token })).envelope.data
  expect(recent).toMatchObject([{ id: 1001, useCustomName: true }])

  // The task was stopped, not paused, so it can't be taken up again.
  const again = await client.open(token, 'resume', { ...PAIR, taskId: 1001 })
  expect(await again.hears('error')).toMatchObject({ reasonCode: 'task_already_completed' })
})

// Code 1001 says that the page went away, which ends an ordinary task but not a presentation. The
// 3000 stands for any other code, after which the task waits for a resume.
it.each([
  ['ends with its page', PAIR, 1001, 'ended'],
  ['waits for its page when the line is lost', PAIR, 3000, 'running'],
  ['outlives its page as a presentation', PRESENTATION, 1001, 'running'],
])('a task %s', async (_what, data, code, state) => {
  const line = await client.begin(token, data)
  const task = service.world.tasks.get(1001)!
  line.close(code)
  // The service notices the close a little later than the client. It clears the connection and
  // ends the task in one synchronous handler, so once the connection is null the state is settled.
  await expect.poll(() => task.connection).toBeNull()
  expect(task.state).toBe(state)
})

it('offers a presentation that lost its presenter, and speaks to its audience', async () => {
  const line = await client.begin(token, PRESENTATION)
  // Only ja is subscribed to, so the speech has to be of en-ja although the presentation also
  // translates into zh.
  line.say('tts_subscribe', { enabled: true, transTypes: ['en-ja'] })
  await line.speak(1)
  const speech = (await line.hears('tts_audio')).data
  expect(speech).toMatchObject({ transType: 'en-ja', sentenceRef: { sentenceId: 1, segmentIndex: 0 } })
  expect(Buffer.from(speech.audioDataBase64 as string, 'base64').readUInt16BE()).toBe(0xff_f3)

  line.say('speech_share_main_target', { targetLang: 'ja' })
  expect((await line.hears('speech_share_main_target_response')).data).toEqual({
    success: true,
    mainTargetLang: 'ja',
    targetLangs: ['ja', 'zh'],
  })

  const path = '/api/speech_share/host/resumable/latest?clientInstanceId='
  const latest = async (instance: string) =>
    (await client.call('GET', path + instance, { token })).envelope.data
  // Nothing is on offer while the presenter is still connected.
  expect(await latest('ci_1')).toBeNull()
  await client.ask({ drop: true })
  // A client reports 1006 when the line was cut without a close frame.
  expect(await line.closed).toBe(1006)
  // The pairs are expected in the order of the start, although ja has become the main language
  // since.
  expect(await latest('ci_1')).toMatchObject({
    taskId: 1001,
    speechShareMode: true,
    suspendReason: 'connection_lost',
    langPairs: 'en-zh,en-ja',
  })
  // Another instance of the same user isn't offered the presentation.
  expect(await latest('ci_2')).toBeNull()
})

it('learns a keyword from speech and applies it once the user has kept it', async () => {
  const line = await client.begin(token, {
    ...PAIR,
    keywordAssistantSupported: true,
    clientConnectionId: 'wsc_1',
  })
  expect((await line.hears('keyword_assistant_ready')).data).toMatchObject({
    taskId: 1001,
    learningAvailable: true,
    clientConnectionId: 'wsc_1',
  })
  // The word to be learned is expected somewhere within these seven sentences.
  await line.speak(7)
  const { assistantState } = (await line.hears('keyword_added')).data
  const { addedEvent } = assistantState as { addedEvent: { eventId: string } }
  expect(addedEvent).toMatchObject({
    status: 'pending',
    keyword: { hotWord: 'training room', source: 'auto' },
  })

  const path = `/api/user/ai-config/keyword-events/${addedEvent.eventId}/complete`
  // Until this verdict the event is pending, and a pending word isn't applied.
  const kept = (await client.call('POST', path, { token, body: { taskId: 1001 } })).envelope.data
  expect(kept).toMatchObject({
    keywords: 'training room = 培训室',
    assistantState: { addedEvent: { status: 'kept' } },
  })
  // The first kept word needn't wait, since `nextAppliedAt` begins at 0; a second one would have
  // to wait 30 seconds.
  await line.speak(1)
  expect((await line.hears('keyword_applied')).data).toMatchObject({ eventId: addedEvent.eventId })
})

it('learns a keyword in the languages of the meeting', async () => {
  const german = { transLangList: ['de-fr'], modeCode: 'one_way', keywordAssistantSupported: true }
  // `german` is spread last so that its languages and mode replace those of `PAIR`.
  const line = await client.begin(token, { ...PAIR, ...german })
  await line.speak(7)
  expect((await line.hears('keyword_added')).data).toMatchObject({
    assistantState: {
      addedEvent: { keyword: { hotWord: 'Schulungsraum', targetWord: 'salle de formation' } },
    },
  })
})

it('also tells a sentence in one piece when it is set to', async () => {
  service.world.settings.transcripts = true
  const line = await client.begin(token, PRESENTATION)
  await line.speak(1)
  // The pair names the main language only, while the result holds the translations into both zh
  // and ja.
  const { transType, result } = (await line.hears('transcript')).data
  expect([transType, result]).toMatchObject([
    'en-zh',
    {
      transcriptionResult: { lang: 'en', sentenceEnd: true },
      translationResult: { languageList: ['zh', 'ja'], translations: { ja: { sentenceEnd: true } } },
    },
  ])
})

it('uses a cloned voice only after it heard one', async () => {
  // Fills the whole sample with one byte value: 0 is silence and gets refused, 40 passes as a
  // voice.
  const record = async (level: number) => {
    const form = new FormData()
    form.append('audio', new Blob([new Uint8Array(wavFile(Buffer.alloc(4000, level), 24_000))]), 'sample.wav')
    const answer = await fetch(`${service.url}/api/voice-clone/create`, {
      method: 'POST',
      headers: { authorization: token },
      body: form,
    })
    return (await answer.json()) as { code: number; data: Fields }
  }
  const line = await client.begin(token, PAIR)
  const enable = async () => {
    line.say('enableVoiceClone', { provider: 'fish' })
  }
  await enable()
  expect(await line.hears('voiceCloneResult')).toMatchObject({ data: { success: false, hasClone: false } })
  expect((await record(0)).code).toBe(2012)
  expect((await record(40)).data).toMatchObject({ provider: 'fish', hasClone: true })
  await enable()
  // The refusal from before is on this line too, so the condition picks out the later, successful
  // result.
  expect(await line.hears('voiceCloneResult', ({ success }) => success === true)).toMatchObject({ code: 0 })
})

it('resolves a presentation at its owner, and a model that is out of order to its stand-in', async () => {
  Object.assign(service.world.settings, { ownerResolve: true, replacedModels: { '1.1B2': '1.1' } })
  const question = { speechShareMode: true, preferredPublicModelCode: '1.1B2' }
  // The first answer only points to the owner; the same question then has to be put to the address
  // it names.
  const first = await client.resolve(token, question)
  expect(first.requiresOwnerResolve).toBe(true)
  const answer = await fetch(`${String(first.ownerApiBaseUrl)}/realtime/resolve`, {
    method: 'POST',
    headers: { authorization: token, 'content-type': 'application/json' },
    body: JSON.stringify(question),
  })
  const { data } = (await answer.json()) as { data: Fields }
  // The model that was asked for is still named in `fallbackFrom`, so the client can tell that it
  // got another.
  expect(data).toMatchObject({ resolvedPublicModelCode: '1.1', fallbackFrom: '1.1B2' })
  expect(data.wsUrl).toBe(`${service.wsUrl}/owner/api/ws/asr`)
})
