// @vitest-environment-options { "url": "https://app.example.org" }
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref, watch } from 'vue'
import { sleep } from '@shared/util/time'
import { useAuthStore } from '@/core/account'
import { type FakeAnswer, fakeService, ok, refused, tokenOf } from '@/core/http/testing/fakeService'
import { SERVICE_DOMAIN } from '@/core/region/settings'
import { buildTranscriptParagraphs } from '@/realtime/results'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { later, openStores } from '../testing/stores'
import { type SpeechShareViewer, useSpeechShareViewer } from './useSpeechShareViewer'

/**
 * The test's view of the speech output: the mock of the speech feature adds an entry for every
 * player it makes, and tests read the pair, the keys it was given and whether it was disposed.
 * vi.mock factories are moved above the imports, so the array is hoisted with them.
 */
const players = vi.hoisted(() => [] as { pair: string; heard: unknown[]; isDisposed: boolean }[])

/** The catalogue of voices, and how often it still can't be had. */
const voices = { isReady: ref(false), failures: 0 }

vi.mock('@/features/speech', () => ({
  // With failures at 0 the first call makes the voices ready. With 1 it yields false and counts
  // down to 0, so the second call succeeds. Once they are ready, the short circuit leaves the
  // counter alone.
  refreshSpeechShareTtsCatalog: async () => void (voices.isReady.value ||= voices.failures-- <= 0),
  // Reads the ref, so whatever is computed from it follows when the voices arrive. Japanese never
  // has a voice here, which lets a test choose a language that can be read but not heard.
  isSpeechShareTargetPlayable: (lang: string) => voices.isReady.value && lang !== 'ja',
  loadTtsSound: async () => (pair: string) => {
    const player = { pair, heard: [] as unknown[], isDisposed: false }
    players.push(player)
    return {
      setTtsOptions: () => {},
      resetPlaybackGate: () => {},
      pauseTtsAudio: () => {},
      clearTtsQueue: () => {},
      preparePlayback: async () => true,
      recoverPlayback: async () => true,
      handleTtsAudioData: (_pair: string, data: { sentenceKeys: string[] }) =>
        player.heard.push(data.sentenceKeys),
      dispose: async () => (player.isDisposed = true),
    }
  },
}))
// The rest of the module stays real. The address passes through unchanged, so tests can compare it
// in full, and recovery succeeds except for a session that was rejected.
vi.mock(import('@/realtime/line/page/socketSession'), async (original) => ({
  ...(await original()),
  currentSessionWsUrl: (url) => url,
  recoverSessionFromWs: async (_url, isRejected) => !isRejected,
}))

/** A line lives while its pings are answered. */
let isLineDead = false
/** Null while a test opens its sockets itself. */
let handshakeMs: number | null = null
/**
 * Plays the service's side of a connection: it answers pings, and completes the handshake by
 * itself when a delay is set. Otherwise the test calls opens().
 */
class ViewerSocket extends FakeSocket {
  constructor(url: string) {
    super(url)
    // The state is checked when the timer fires, since the viewer may have closed the socket
    // during the handshake; one that is no longer connecting must not open.
    if (handshakeMs !== null) setTimeout(() => this.readyState === 0 && this.opens(), handshakeMs)
  }
  override send(data: string): void {
    super.send(data)
    // The pong comes in a microtask, after send() has returned, as a real answer can't arrive
    // inside the call. The flag is read at the time of the ping.
    if (data.includes('"ping"') && !isLineDead) queueMicrotask(() => this.says({ action: 'pong' }))
  }
}

const TOKEN = tokenOf({ id: 7, region: 'global' })
const HOST = `api-2.${SERVICE_DOMAIN}`
const OWNER = { apiBaseUrl: `https://${HOST}/api` }
/**
 * The order matters: German comes first and is what the viewer gets without choosing, hence the
 * auto-de in many expectations.
 */
const SESSION = {
  shareCode: 'ROOM',
  status: 'active',
  langPairs: ['en-de', 'en-fr', 'en-ja'],
  diarizationEnabled: true,
}

type Step = 'resolve' | 'join' | 'session'
/**
 * Functions, called once per request, so a test can swap an answer midway. A request that is
 * already under way keeps the promise it was given.
 */
let answers: Record<Step, () => FakeAnswer | Promise<FakeAnswer>>
let asked: Step[]
let viewer: SpeechShareViewer

/**
 * Even with 0 ms this runs the timers that are due and lets settled promises go on, so a bare
 * pass() means "let everything pending happen".
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const say = (action: string, data: unknown): void => FakeSocket.last.says({ action, data })
/**
 * Looks only at the newest socket, so after a reconnect the list starts empty and shows what the
 * viewer told the new line.
 */
const sent = (action: string) =>
  FakeSocket.last.texts.filter((one) => one.action === action).map(({ data }) => data)
const shown = () => viewer.sentenceList.value.map(({ source, target }) => [source?.text, target?.text])

/**
 * The connection can't be awaited at once: it resolves when the socket opens, and here the test
 * opens it. So the promise is kept, pass() lets the requests finish and create the socket, and
 * only then is it opened.
 */
async function enter(): Promise<void> {
  await viewer.loadPublicSession('ROOM')
  const entering = viewer.connect('ROOM')
  await pass()
  FakeSocket.last.opens()
  await entering
  say('share_status', SESSION)
  await pass()
}

// Fake timers come first, so that the clocks and delays of the viewer created at the end are under
// the test's control. The answers and the sign-in also have to be in place before it.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(Math, 'random').mockReturnValue(0)
  vi.stubGlobal('WebSocket', ViewerSocket)
  isLineDead = false
  handshakeMs = null
  FakeSocket.all = []
  // Emptied in place, because the mock above holds this very array.
  players.length = 0
  voices.isReady.value = false
  asked = []
  answers = {
    resolve: () => ok({ ...OWNER, status: 'active' }),
    // The request is recorded before it is answered, so the ticket carries its own position: a
    // join that is the fifth request gets t/5. The slash shows whether the ticket is encoded in
    // the address. The ticket lasts 60 s of fake time.
    join: () => ok({ ...OWNER, joinTicket: `t/${asked.length}`, joinTicketExpiresAt: Date.now() + 60_000 }),
    session: () => ok(SESSION),
  }
  fakeService(({ url = '', baseURL }) => {
    if (!url.includes('/speech_share/')) return ok()
    // Whatever doesn't end in resolve or join counts as a request for the session.
    const step = (/(resolve|join)$/.exec(url)?.[1] ?? 'session') as Step
    asked.push(step)
    // No other base knows the share.
    return step === 'session' && baseURL !== OWNER.apiBaseUrl ? ok() : answers[step]()
  })
  openStores()
  useAuthStore().syncCredentials({ version: 1, token: TOKEN, userId: '7', region: 'global' })
  // The scope takes the place of a component. Stopping it runs the viewer's onScopeDispose
  // handlers, which disconnect, so no socket or timer reaches into the next test.
  const scope = effectScope()
  viewer = scope.run(useSpeechShareViewer)!
  onTestFinished(() => scope.stop())
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('entering', () => {
  it('goes to the owner with a ticket, and renews one that is about to expire', async () => {
    await viewer.loadPublicSession('ROOM')
    // After 50 s the ticket has 10 s left, which is too little to enter with.
    await pass(50_000)
    void viewer.connect('ROOM')
    // Checked before any await: the player has to exist within the same call as the click.
    expect(players.map(({ pair }) => pair)).toEqual(['auto-de'])
    await pass()
    expect(FakeSocket.last.url).toBe(
      `wss://${HOST}/api/ws/share-viewer?shareCode=ROOM&token=${encodeURIComponent(TOKEN)}&joinTicket=t%2F5`,
    )
  })

  // The rows are a socket host outside the service's domain, an API without TLS and a socket
  // without TLS. In each case the named step must be the last request, with no socket opened,
  // since the address of a socket carries the token.
  it.each([
    ['resolve', { ...OWNER, wsBaseUrl: 'wss://api.elsewhere.example' }],
    ['resolve', { apiBaseUrl: `http://${HOST}/api` }],
    ['join', { ...OWNER, wsBaseUrl: `ws://${HOST}`, joinTicket: 't' }],
  ] as const)('gives the token to no address that %s names like %j', async (step, owner) => {
    answers[step] = () => ok(owner)
    expect(await viewer.connect('ROOM')).toBe(false)
    expect(viewer.connectionError.value).toBe('Invalid speech-share owner endpoint')
    expect([asked.at(-1), FakeSocket.all]).toEqual([step, []])
  })

  it('opens no socket without a ticket, and tries again', async () => {
    const { join } = answers
    answers.join = () => refused(2004)
    // The look succeeds without a ticket; only entering needs one.
    expect(await viewer.loadPublicSession('ROOM')).toBe(true)
    expect(await viewer.connect('ROOM')).toBe(false)
    expect([viewer.connectionError.value, FakeSocket.all]).toEqual(['Speech-share join ticket required', []])
    answers.join = join
    await pass(1000)
    expect(FakeSocket.all).toHaveLength(1)
  })

  it.each<Step>(['resolve', 'join', 'session'])(
    'is not undone by leaving while %s is on its way',
    async (step) => {
      const [answer, slow] = [answers[step], later<FakeAnswer>()]
      answers[step] = () => slow.promise
      const entering = viewer.connect('ROOM')
      await pass()
      // Replaced after the first request has left. Even when resolve is the slow step, that
      // request still waits for its own promise, while the visit to the other share is refused at
      // once.
      answers.resolve = () => refused(2002)
      await viewer.loadPublicSession('OTHER')
      slow.give(await answer())
      expect(await entering).toBe(false)
      await pass(120_000)
      expect([viewer.session.value, viewer.invalidShare.value, FakeSocket.all]).toEqual([null, true, []])
    },
  )

  it('keeps the chosen language when the viewer has been away in the app', async () => {
    await viewer.loadPublicSession('ROOM')
    viewer.disconnect()
    // Leaving ends the visit but keeps the session, so entering the same code again takes the path
    // without a reset, and the choice made in between survives.
    viewer.setSelectedTargetLang('fr')
    void viewer.connect('ROOM')
    expect(players.map(({ pair }) => pair)).toEqual(['auto-fr'])
    await pass()
    FakeSocket.last.opens()
    await pass(2000)
    expect([sent('share_viewer_target'), viewer.elapsedSeconds.value]).toEqual([[{ targetLang: 'fr' }], 2])
  })

  it('closes a socket that is still opening when the viewer leaves', async () => {
    void viewer.connect('ROOM')
    await pass()
    viewer.disconnect()
    // Two minutes are enough for a stray retry to show; the single entry below proves that there
    // was none.
    await pass(120_000)
    expect(FakeSocket.all.map(({ closedWith }) => closedWith.length)).toEqual([1])
    expect(players.every(({ isDisposed }) => isDisposed)).toBe(true)
  })
})

describe('a lost line', () => {
  /** Seconds from now at which sockets are opened, all of which fail. */
  async function failFor(seconds: number, code: number): Promise<number[]> {
    const times: number[] = []
    FakeSocket.last.closes(code)
    for (let second = 1; second <= seconds; second++) {
      await pass(1000)
      // No attempt is connecting at this second. Otherwise the second is noted and the attempt is
      // failed with an error followed by a close, the order in which a browser reports it.
      if (FakeSocket.last.readyState !== 0) continue
      times.push(second)
      FakeSocket.last.fails()
      await pass()
      FakeSocket.last.closes(code)
    }
    return times
  }

  it('is tried again less and less often', async () => {
    await enter()
    // The waits are 1, 2, 4, 8 and 16 s, then 30 s each time: they double up to a ceiling of 30.
    expect(await failFor(95, 1011)).toEqual([1, 3, 7, 15, 31, 61, 91])
  })

  const returns: [string, () => unknown][] = [
    ['the network', () => window.dispatchEvent(new Event('online'))],
    ['the page', () => document.dispatchEvent(new Event('visibilitychange'))],
    ['the service', () => pass(12_000)],
  ]

  it.each(returns)('comes back with %s after a long outage', async (_what, comeBack) => {
    await enter()
    // A copy, because the next line changes the object that the fake service reads.
    const working = { ...answers }
    answers.resolve = answers.session = () => ({ status: 502 })
    expect(await failFor(100, 1006)).toEqual([1, 3, 7])
    expect(viewer.isReconnecting.value).toBe(true)
    answers = working
    await comeBack()
    await pass()
    FakeSocket.last.opens()
    await pass()
    // The first socket, the three that failed after 1, 3 and 7 s, and the one that the return
    // brings.
    expect(FakeSocket.all).toHaveLength(5)
    expect(viewer.isReconnecting.value).toBe(false)
    expect([viewer.connectionError.value, sent('share_viewer_target')]).toEqual(['', [{ targetLang: 'de' }]])
  })

  const never = (): Promise<FakeAnswer> => new Promise(() => {})
  it.each(
    returns.flatMap(([what, comeBack]) =>
      (['resolve', 'join', 'session', 'handshake'] as const).map((step) => [what, step, comeBack] as const),
    ),
  )('comes back with %s although nobody answers an earlier %s', async (_what, step, comeBack) => {
    await enter()
    // Leaves 10 s of the ticket's 60, so that reconnecting has to go through the requests and can
    // get stuck in each of them.
    await pass(50_000)
    const working = { ...answers }
    if (step !== 'handshake') answers[step] = never
    FakeSocket.last.closes(1006)
    await pass(5000)
    const [tried, left] = [FakeSocket.all.length, FakeSocket.last]
    // A hanging handshake leaves a second socket that is still connecting (state 0). A hanging
    // request leaves only the first one, closed (state 3).
    expect([tried, left.readyState]).toEqual(step === 'handshake' ? [2, 0] : [1, 3])
    answers = working
    await comeBack()
    await pass()
    // The return must not wait for the stuck attempt: it starts a new one at once, and just one.
    expect(FakeSocket.all).toHaveLength(tried + 1)
    FakeSocket.last.opens()
    await pass()
    expect([
      viewer.isReconnecting.value,
      FakeSocket.all.filter(({ readyState }) => readyState < 2).length,
    ]).toEqual([false, 1])
  })

  it.each([
    [1800, 1800],
    [5000, 4500],
  ])('comes back on a slow line: requests take %i ms, a handshake %i ms', async (requestMs, openingMs) => {
    await enter()
    await pass(50_000)
    // Object.entries takes the functions before they are replaced, so each slow answer wraps the
    // original and not itself.
    for (const [step, answer] of Object.entries(answers))
      answers[step as Step] = () => sleep(requestMs).then(answer)
    answers.join = () => sleep(requestMs).then(() => ok({ ...OWNER, joinTicket: 'without a known end' }))
    handshakeMs = openingMs
    FakeSocket.last.closes(1006)
    await pass(60_000)
    // Exactly one new socket: a line that is merely slow must not have its attempts cut short and
    // started over.
    expect([viewer.isReconnecting.value, FakeSocket.all.length]).toEqual([false, 2])
  })

  it('is replaced when the network has changed and the old one answers no more', async () => {
    await enter()
    window.dispatchEvent(new Event('online'))
    // Pings are still answered, so news from the network alone doesn't cost a working socket.
    await pass(20_000)
    expect(FakeSocket.all).toHaveLength(1)
    isLineDead = true
    window.dispatchEvent(new Event('online'))
    await pass(6500)
    expect([FakeSocket.all.length, FakeSocket.all[0]!.closedWith.length]).toEqual([2, 1])
  })

  it('is told within 12 s when it stands, long before it is given up, and no more once it goes on', async () => {
    await enter()
    await pass(60_000)
    expect(viewer.isReconnecting.value).toBe(false)
    isLineDead = true
    await pass(12_000)
    expect([viewer.isReconnecting.value, FakeSocket.all.length]).toEqual([true, 1])
    isLineDead = false
    await pass(6000)
    expect([viewer.isReconnecting.value, FakeSocket.all.length]).toEqual([false, 1])
  })

  it('is no end of the share while its owner lets nobody in, and tells of it in words for a viewer', async () => {
    await enter()
    answers.join = () => ({ status: 502 })
    const told = new Set<string>()
    // Synchronous, so that a text which is replaced within the same tick is caught too. The set
    // drops repeats and keeps the order of first appearance.
    watch(viewer.connectionError, (text) => told.add(text), { flush: 'sync' })
    await pass(50_000)
    await failFor(10, 1006)
    expect([viewer.invalidShare.value, viewer.isReconnecting.value]).toEqual([false, true])
    expect([...told]).toEqual([
      'Network unstable, reconnecting…',
      'Unable to connect to the live share right now.',
    ])
  })

  // Only speech that was really missed is marked: not a break of one second, and not one during
  // the presenter's pause.
  it.each([
    ['active', 20, 20_000],
    ['active', 1, undefined],
    ['suspended', 20, undefined],
  ])(
    'of a share that is %s for %i s leaves a mark of %s ms in the text',
    async (status, seconds, missedMs) => {
      await enter()
      const speak = (sentenceId: number): void =>
        say('asr', { transType: 'en-de', lang: 'en', sentenceId, text: 'Hello.', sentenceEnd: true })
      speak(1)
      // Polls must agree with the message on the socket, or the next one would change the status
      // back.
      answers.session = () => ok({ ...SESSION, status })
      say('share_status', { ...SESSION, status })
      // One second short, because the pass(1000) after the return completes the outage: 19 + 1 =
      // 20 s.
      await failFor(seconds - 1, 1006)
      window.dispatchEvent(new Event('online'))
      await pass(1000)
      FakeSocket.last.opens()
      await pass()
      speak(2)
      speak(3)
      const missed = viewer.sentenceList.value.map((sentence) => sentence.missed?.disconnectedMs)
      // The sentence before the gap has no mark. The second one takes up the gap of 20,000 ms, and
      // the third inherits it, as every later sentence carries the latest gap.
      expect(missed).toEqual([undefined, missedMs, missedMs])
    },
  )

  it('stays lost when the sign-in was refused', async () => {
    await enter()
    FakeSocket.last.closes(4401)
    await pass()
    asked = []
    window.dispatchEvent(new Event('online'))
    await pass(120_000)
    expect([FakeSocket.all.length, asked, viewer.isReconnecting.value]).toEqual([1, [], false])
  })
})

it('keeps the presenter’s time, also when the presenter has been away', async () => {
  await enter()
  // Tells the same by poll and by socket, so that neither source contradicts the other.
  const tell = (status: string, elapsedTime: number): void => {
    answers.session = () => ok({ ...SESSION, status, elapsedTime })
    say('share_status', { ...SESSION, status, elapsedTime })
  }
  const secondsAfter = async (seconds: number): Promise<number> => {
    await pass(seconds * 1000)
    return viewer.elapsedSeconds.value
  }
  tell('active', 100)
  expect(await secondsAfter(20)).toBe(120)
  // Some services count in larger steps.
  tell('active', 110)
  // The viewer's clock stood at 120 when 110 was told. It isn't set back, and goes on to 121.
  expect(await secondsAfter(1)).toBe(121)
  // Their line has stood for a while when the service notices.
  tell('suspended', 105)
  expect(await secondsAfter(50)).toBe(105)
  tell('active', 107)
  // Counted on from the 105 at which it stood, not from the 107 just told, which would give 117.
  expect(await secondsAfter(10)).toBe(115)
  say('translation', { transType: 'en-fr', lang: 'fr', sentenceId: 1, text: 'Bonjour', endMs: 4000 })
  expect(viewer.elapsedSeconds.value).toBe(115)
})

it('says nothing of missing text after a pause of the presenter', async () => {
  await enter()
  const speak = (sentenceId: number): void =>
    say('asr', { transType: 'en-de', lang: 'en', sentenceId, text: 'Hello.', sentenceEnd: true })
  speak(1)
  say('share_status', { ...SESSION, status: 'suspended' })
  await pass(60_000)
  say('share_status', SESSION)
  // The socket was open all the time, so a minute of silence is no gap.
  speak(2)
  expect(viewer.sentenceList.value.map(({ missed }) => missed)).toEqual([undefined, undefined])
})

it('counts the first seconds although words come without a time', async () => {
  await enter()
  for (let part = 1; part <= 10; part++) {
    say('asr', { transType: 'en-de', lang: 'en', sentenceId: 1, text: 'Hello.'.slice(0, part) })
    await pass(400)
  }
  expect(viewer.elapsedSeconds.value).toBe(4)
})

describe('the end', () => {
  const closed = { ...SESSION, status: 'closed', closeReason: 'host_ended' }

  it('waits five polls for the grant of the record', async () => {
    await enter()
    answers.session = () => ok(closed)
    asked = []
    say('share_status', closed)
    // Some polls have gone by, but the five aren't used up yet, so the viewer still waits.
    await pass(4500)
    expect(viewer.awaitingEndedRecordGrant.value).toBe(true)
    await pass(120_000)
    expect([viewer.awaitingEndedRecordGrant.value, asked.length]).toEqual([false, 5])
    expect([FakeSocket.all.length, FakeSocket.last.closedWith.length, players[0]!.isDisposed]).toEqual([
      1,
      1,
      true,
    ])
  })

  it('is not taken back by a slow poll', async () => {
    await enter()
    const slow = later<FakeAnswer>()
    answers.session = () => slow.promise
    // Long enough for a poll to be under way with the slow answer before the end is told.
    await pass(60_000)
    say('share_status', { ...closed, canViewRecords: true, recordGrantId: 4 })
    // The late answer still says active and knows no grant; it must not replace the newer news.
    slow.give(ok(SESSION))
    await pass()
    expect(viewer.session.value?.recordGrantId).toBe(4)
  })
})

describe('the transcript', () => {
  const asr = { transType: 'en-de', lang: 'en', sentenceId: 1, text: 'Hello', startMs: 500, speaker: '1' }
  const speakers = (data: object): void => say('share_speaker_state', { schemaVersion: 1, ...data })

  it('holds each sentence once in every language, whatever the order and whatever else comes', async () => {
    await enter()
    // The translation comes before the recognition, so it creates the sentence, and the recognised
    // text has to find that record instead of adding another.
    say('translation', { ...asr, transType: 'en-fr', text: 'Bonjour', sentenceEnd: true })
    for (const text of ['Hel', 'Hello', 'Hello']) say('asr', { ...asr, text })
    for (const action of [
      'asr',
      'translation',
      'share_status',
      'share_viewer_count',
      'share_speaker_state',
      'tts_audio',
    ]) {
      // Each action gets data of the wrong shape: nothing, a string, a list, and an object with a
      // number as its text and an unknown status. None of it may throw or leave a trace.
      for (const data of [null, 'text', [], { sentenceId: 1, text: 5, status: 'gone' }]) say(action, data)
    }
    expect(shown()).toEqual([['Hello', undefined]])
    expect([...viewer.textMap.value.values()].map(({ source }) => source.temp)).toEqual([
      'Hello',
      'Hello',
      'Hello',
    ])
    viewer.setSelectedTargetLang('fr')
    expect(shown()).toEqual([['Hello', 'Bonjour']])
    expect(viewer.session.value).toMatchObject(SESSION)
  })

  it('keeps the beginning of a sentence whose end was lost with the line', async () => {
    await enter()
    say('asr', asr)
    FakeSocket.last.closes(1006)
    await pass(1000)
    FakeSocket.last.opens()
    // The first sentence never got its end. Its text has to be kept when the line is lost, or the
    // new speech would leave only one sentence.
    say('asr', { ...asr, sentenceId: 2, startMs: 4000 })
    const paragraphs = buildTranscriptParagraphs({ sentenceList: viewer.sentenceList.value })
    expect(paragraphs.flatMap(({ sentences }) => sentences)).toHaveLength(2)
  })

  it('follows the presenter’s names, corrections and deletions', async () => {
    await enter()
    const names = () =>
      viewer.sentenceList.value.map(
        ({ speaker }) => viewer.viewerSpeakers.value.find(({ id }) => id === speaker)?.name,
      )
    say('asr', asr)
    say('asr', { ...asr, sentenceId: 2, speaker: '2' })
    speakers({ kind: 'profile_upsert', profile: { speakerId: '1', alias: ' Ada ', status: 'ACTIVE' } })
    expect(names()).toEqual(['Ada', 'Speaker 2'])
    speakers({ kind: 'paragraph_override', speakerId: '1', sentenceRefs: [{ sentenceId: 2 }] })
    // This answer belongs to no request of the viewer, so sentence 2 stays with speaker 1 instead
    // of moving to 3.
    speakers({
      kind: 'override_snapshot',
      requestId: 'unasked',
      overrides: [{ sentenceId: 2, speakerId: '3' }],
    })
    expect(names()).toEqual(['Ada', 'Ada'])
    speakers({ kind: 'speaker_deleted', speakerId: '1' })
    expect(names()).toEqual(['Default Speaker', 'Default Speaker'])
  })

  it('asks about its sentences in batches, the newest first, and gives a batch up after four tries', async () => {
    await enter()
    for (let id = 1; id <= 450; id++) say('asr', { ...asr, sentenceId: id, startMs: id })
    speakers({ kind: 'snapshot' })
    const requests = () =>
      sent('share_speaker_sync') as { requestId: string; sentenceRefs: { sentenceId: number }[] }[]
    const { requestId } = requests()[0]!
    speakers({ kind: 'override_snapshot', requestId, overrides: [{ sentenceId: 450, speakerId: '9' }] })
    await pass(25_000)
    // Batches hold 200 sentences: 450 to 251, 250 to 51, and the last 50. The first is answered;
    // the second is sent four times without an answer before the third gets its turn.
    expect(requests().map(({ sentenceRefs }) => sentenceRefs[0]!.sentenceId)).toEqual([
      450, 250, 250, 250, 250, 50,
    ])
    expect(viewer.sentenceList.value.at(-1)?.speaker).toBe('9')
  })
})

it('asks for speech although the voices could not be had at the door', async () => {
  // The first refresh, at the look, fails. The one that runs when the socket opens succeeds, and a
  // subscription has to follow from it.
  voices.failures = 1
  await enter()
  expect(sent('tts_subscribe').at(-1)).toEqual({ enabled: true, transTypes: ['auto-de'] })
})

it('asks for the speech of one language while it is on, and plays no other', async () => {
  await enter()
  const speak = (transType: string): void => say('tts_audio', { transType, sentenceRef: { sentenceId: 3 } })
  speak('en-fr')
  speak('en-de')
  const steps = [
    () => viewer.setSelectedTargetLang('ja'),
    () => viewer.setSelectedTargetLang('de'),
    () => viewer.setSelectedTargetTtsEnabled(false),
    () => viewer.setSelectedTargetLang('fr'),
    () => viewer.setSelectedTargetTtsEnabled(true),
  ]
  for (const step of steps) {
    step()
    // Lets the watcher run after each step; without it several changes would merge into one
    // message.
    await pass()
  }
  // Japanese has no voice and gives an empty list. French is chosen while speech is off, so it is
  // empty as well, until speech is turned on.
  const wanted = sent('tts_subscribe') as { transTypes: string[] }[]
  expect(wanted.map(({ transTypes }) => transTypes.join())).toEqual([
    'auto-de',
    '',
    'auto-de',
    '',
    '',
    'auto-fr',
  ])
  // Only the German audio was played. Its key joins the viewer's own pair, the sentence and
  // segment 0, although the message named the pair en-de.
  expect(players[0]!.heard).toEqual([['auto-de_3:0']])
  expect(players.filter(({ isDisposed }) => !isDisposed).map(({ pair }) => pair)).toEqual(['auto-fr'])
})
