/*
 * Drives the assistant's configuration store through faked service answers and checks what the
 * user sees, what goes out to the service and what a waiting task gets. Most tests start with
 * open(), which signs in, lets the first load happen and hands back the table of answers.
 * Replacing an entry in that table changes how later requests are answered, so it has to happen
 * before the action that sends them. Answers made with later() stay open until given, which fixes
 * the order in which overlapping reads and saves finish. The bodies collected by sent() show that
 * nothing superfluous was sent.
 */
import { AxiosError } from 'axios'
import { expect, it, vi } from 'vitest'
import { type AccountContext, useAccountContextStore } from '@/core/account'
import { request } from '@/core/http'
import { fakeInterface, fakeService } from '@/core/http/testing/fakeService'
import { aiSettingsPort } from '@/realtime/task'
import { connectAssistant } from '../connect'
import { createAssistantFixture, later, pass, refuse, signInAs } from '../testing/assistantFixture'
import { useAiConfigStore } from './store'

const READ = 'GET /user/ai-config'
const PATCH = 'PATCH /user/ai-config'
const ADD = 'POST /user/ai-config/keywords'
const ORGANISATION = 'GET /enterprise/ai-config'
/**
 * Has neither keyword entries nor a learning flag, so the store must parse the text and use its
 * default for learning.
 */
const STORED = { isActivated: true, keywords: 'CRM = 系统,ERP', context: 'Sales' }

async function open(answers: Parameters<typeof createAssistantFixture>[0] = {}) {
  // The test's own answers come last and so replace the defaults for the same route.
  const fixture = createAssistantFixture({ [READ]: () => STORED, [PATCH]: () => STORED, ...answers })
  const config = useAiConfigStore()
  // The store starts its first read 100 ms after a sign-in, so by now that read has gone out.
  await pass(100)
  return { ...fixture, config }
}

/**
 * Organisation 1 gets account 10 and organisation 2 account 20. The tests switch by account id but
 * sync by organisation id.
 */
function joinOrganisations(): ReturnType<typeof useAccountContextStore> {
  const contexts = [1, 2].map((id) => ({
    contextType: 'enterprise',
    enterpriseId: id,
    enterpriseAccountId: id * 10,
  }))
  return Object.assign(useAccountContextStore(), {
    contexts: contexts as AccountContext[],
    hasEnterpriseAccount: true,
  })
}

it('reads an older record as typed keywords with learning on, and forgets it with its user', async () => {
  const { config } = await open()
  expect(config.keywordEntries).toEqual([
    { hotWord: 'CRM', targetWord: '系统', source: 'manual' },
    { hotWord: 'ERP', source: 'manual' },
  ])
  expect(config).toMatchObject({
    keywordLearningEnabled: true,
    keywordLearningLoaded: true,
    context: 'Sales',
  })
  // No time passes before the next check: the store resets synchronously when the user changes.
  signInAs(8)
  expect(config).toMatchObject({ aiKeywords: '', context: '', keywordLearningLoaded: false })
})

it('holds a task back until the keywords are there, but not for long', async () => {
  const answer = later()
  const { answers } = createAssistantFixture({ [READ]: answer.respond })
  connectAssistant()
  const seen: string[] = []
  const start = () => void aiSettingsPort.whenLoaded().then(() => seen.push(aiSettingsPort.aiKeywords()))
  start()
  // The task must still be waiting after 2000 ms, or it would have gone on with empty keywords and
  // the first entry would be ''.
  await pass(2000)
  await answer.give(STORED)
  expect(seen).toEqual([STORED.keywords])

  // This read is never answered. Within 3000 ms the task goes on with nothing, and not with the
  // keywords of the user before.
  answers[READ] = later().respond
  signInAs(8)
  start()
  await pass(3000)
  expect(seen).toEqual([STORED.keywords, ''])
})

it('sends keyword changes one by one, past a failure, and none for an account that has left', async () => {
  const second = later()
  // There is no third reply on purpose: a request for 'c' would find the list empty.
  const replies = [refuse, second.respond]
  const { config, sent } = await open({ [ADD]: (body) => replies.shift()!(body) })
  const results = Promise.allSettled(['a', 'b', 'c'].map((hotWord) => config.addKeywords([{ hotWord }])))
  await pass()
  // 'a' has failed and 'b' is waiting for its answer, so two requests have gone out and 'c' is
  // still queued.
  expect([sent(ADD).length, config.keywordsSaving]).toEqual([2, true])
  signInAs(null)
  await second.give({ keywords: 'b' })
  // 'c' checks its account when its turn comes, after the sign-out, and rejects before sending
  // anything.
  expect((await results)[2]).toMatchObject({ reason: { message: 'Keyword account changed' } })
  // The answer for 'b' arrives for an account that has left, so its keywords are not applied. The
  // saving flag falls because every change counts itself off, also when it fails.
  expect([sent(ADD).length, config.keywordsSaving, config.aiKeywords]).toEqual([2, false, ''])
})

it('does not let a slow read undo a later change', async () => {
  const { config, answers } = await open({ [ADD]: () => ({ keywords: 'new' }) })
  const slow = later()
  answers[READ] = slow.respond
  void config.refreshKeywords()
  await config.addKeywords([{ hotWord: 'new' }])
  // The change was applied after this read began, which makes the read outdated. Its old list must
  // not come back.
  await slow.give(STORED)
  expect(config.aiKeywords).toBe('new')
})

it('after a failed load sends only what was changed, and a later load keeps what is unsaved', async () => {
  const { config, sent, answers } = await open({ [READ]: refuse })
  // The flag means that the record has been asked for, so a refused read sets it too.
  expect(config.keywordLearningLoaded).toBe(true)
  // The second round shows that a successful save moves the point of comparison: going back to
  // true is a change again and has to be sent.
  for (const isOn of [false, true]) {
    config.aiAssistantEnabled = isOn
    await config.saveAiConfigToServer()
  }
  expect(sent(PATCH)).toEqual([{ isActivated: false }, { isActivated: true }])

  config.aiAssistantEnabled = false
  answers[READ] = () => STORED
  await config.ensureLoaded()
  // The unsaved switch wins over the stored true, while the untouched context is taken from the
  // record.
  expect(config).toMatchObject({ aiAssistantEnabled: false, context: 'Sales' })
})

it('saves only what was changed here, and shows and uses what was changed elsewhere', async () => {
  const record = { ...STORED }
  const { config, sent } = await open({
    // A copy, so that later writes to the record don't reach the store without a read.
    [READ]: () => ({ ...record }),
    [PATCH]: (changes) => Object.assign(record, changes),
  })
  connectAssistant()
  record.context = 'From the phone'
  config.aiAssistantEnabled = false
  await config.saveAiConfigToServer()
  // The context was not edited here, so it is left out of the request and the text from the phone
  // survives.
  expect([sent(PATCH), record.context]).toEqual([[{ isActivated: false }], 'From the phone'])

  record.keywords = 'evening'
  await aiSettingsPort.whenLoaded()
  // A known record doesn't hold the task back, so the new read needs this moment to arrive.
  await pass()
  expect([aiSettingsPort.context(), aiSettingsPort.aiKeywords()]).toEqual(['From the phone', 'evening'])
  await config.saveAiConfigToServer()
  expect(sent(PATCH)).toHaveLength(1)
})

it('never makes a task wait for a record that it knows already', async () => {
  const { config, answers } = await open()
  connectAssistant()
  // A read that stays open: if the task waited for it, isReady would remain false.
  answers[READ] = later().respond
  let isReady = false
  void aiSettingsPort.whenLoaded().then(() => (isReady = true))
  await pass()
  expect([isReady, config.context]).toEqual([true, 'Sales'])
})

it('leaves it to the task to say that there is no line', async () => {
  await open()
  connectAssistant()
  // Takes the mock off request.get, so that the read runs through the service set up next and
  // fails there with a network error.
  vi.mocked(request.get).mockRestore()
  const { calls } = fakeService((call) => {
    throw new AxiosError('Network Error', AxiosError.ERR_NETWORK, call)
  })
  const { toasts } = fakeInterface()
  void aiSettingsPort.whenLoaded()
  await pass(1000)
  // One attempt, and no message from the read itself.
  expect([calls.length, toasts]).toEqual([1, []])
})

it('keeps what is saved during a read', async () => {
  const [save, read] = [later(), later()]
  const { config, answers } = await open({ [PATCH]: save.respond })
  config.context = 'Customs'
  void config.saveAiConfigToServer()
  // Saving a context reads the record first. Only after this has the PATCH gone out, and the READ
  // answer can be replaced.
  await pass()
  answers[READ] = read.respond
  void config.ensureLoaded()
  await save.give(STORED)
  answers[PATCH] = () => STORED
  config.aiAssistantEnabled = false
  await config.saveAiConfigToServer()
  // This answer still says 'Sales' and true. Both saves finished after the read began, so their
  // values are laid over it.
  await read.give(STORED)
  expect(config).toMatchObject({ context: 'Customs', aiAssistantEnabled: false })
})

it('does not let a slow first read undo a context that was saved meanwhile', async () => {
  const slow = later()
  const { config, answers, sent } = await open({ [READ]: slow.respond })
  // The save makes its own read before sending, and that one must be answered while the first is
  // still open.
  answers[READ] = () => ({ ...STORED, context: '' })
  config.context = 'Customs'
  await config.saveAiConfigToServer()
  await slow.give({ ...STORED, isActivated: false })
  // The late answer brings the switch, which nobody touched here, but its 'Sales' gives way to the
  // saved 'Customs'.
  expect(config).toMatchObject({ context: 'Customs', aiAssistantEnabled: false })
  expect(sent(PATCH)).toEqual([{ context: 'Customs' }])
})

it('takes over what an import has made of a context that was saved here before', async () => {
  const { config, sent } = await open()
  config.context = 'Customs'
  await config.saveAiConfigToServer()
  config.applyAiConfig({ ...STORED, context: 'Customs\nTrade fairs' })
  await config.saveAiConfigToServer()
  // With 'Customs' saved there is no edit of the user's own left, so the longer text is simply
  // adopted. It counts as the service's state and the second save sends nothing.
  expect([config.context, sent(PATCH).length]).toEqual(['Customs\nTrade fairs', 1])
})

it('saves again what a failed save has left, and nothing that was taken back', async () => {
  const { config, answers, sent } = await open({ [PATCH]: refuse })
  config.context = 'Other'
  config.context = 'Sales'
  // Typed and taken back: the text equals what the service had, so the save succeeds without a
  // request.
  expect([await config.saveAiConfigToServer(), sent(PATCH)]).toEqual([true, []])
  config.context = 'Other'
  expect([await config.saveAiConfigToServer(), config.activeContext]).toEqual([false, 'Other'])
  answers[PATCH] = () => STORED
  expect([await config.saveAiConfigToServer(), await config.saveAiConfigToServer()]).toEqual([true, true])
  // The first is the refused attempt, the second its repetition. The last save found nothing left
  // to send.
  expect(sent(PATCH)).toEqual([{ context: 'Other' }, { context: 'Other' }])
})

it('saves what an earlier visit has left, though the service could not be reached at first', async () => {
  const { config, answers, sent } = await open({ [PATCH]: refuse })
  config.context = 'Sales of cranes'
  answers[READ] = refuse
  // Signing out and in again as 7 drops the text from memory, so it can come back only from the
  // draft.
  for (const id of [null, 7]) signInAs(id)
  await pass(20_000)
  // The draft is on screen, but no save starts until a read has succeeded.
  expect([config.context, sent(PATCH)]).toEqual(['Sales of cranes', []])
  Object.assign(answers, { [READ]: () => STORED, [PATCH]: () => STORED })
  await config.ensureLoaded()
  await pass()
  expect(sent(PATCH)).toEqual([{ context: 'Sales of cranes' }])
})

it('sends a context whose save has failed along with the switch, turned meanwhile', async () => {
  let fail!: (error: Error) => void
  // The first PATCH hangs until fail() is called. That function exists only once the request has
  // gone out, hence the pass() before it.
  const replies = [() => new Promise((_, reject) => (fail = reject)), () => STORED]
  const { config, sent } = await open({ [PATCH]: () => replies.shift()!() })
  config.context = 'Sales of cranes'
  void config.saveAiConfigToServer()
  await pass()
  config.aiAssistantEnabled = false
  void config.saveAiConfigToServer()
  fail(new Error('offline'))
  await pass()
  // The second save works out its changes when its turn comes, after the first has failed, and so
  // it includes the context.
  expect(sent(PATCH).slice(1)).toEqual([{ isActivated: false, context: 'Sales of cranes' }])
})

it.each([
  ['in the middle of it', async () => {}],
  [
    'before it could be saved',
    (config: ReturnType<typeof useAiConfigStore>) => config.saveAiConfigToServer(),
  ],
])('saves a context after the next sign-in when the session ended %s', async (_when, close) => {
  const record = { ...STORED }
  const { config, answers } = await open({ [READ]: () => ({ ...record }), [PATCH]: refuse })
  config.context = 'Sales of cranes'
  await close(config)
  signInAs(8)
  await pass(1000)
  // User 8 sees the stored text and not the draft that user 7 left behind.
  expect(config.context).toBe('Sales')

  answers[PATCH] = (changes) => Object.assign(record, changes)
  for (const id of [null, 7]) signInAs(id)
  await pass(1000)
  // Back as 7, the draft is restored and the first successful read triggers its save.
  expect([config.context, record.context]).toEqual(['Sales of cranes', 'Sales of cranes'])
  record.context = 'From the phone'
  for (const id of [null, 7]) signInAs(id)
  await pass(1000)
  // The successful save has emptied the draft, so nothing competes with the newer text.
  expect(config.context).toBe('From the phone')
})

it.each([
  ['own', 'Customs'],
  ['newer', 'From the phone'],
] as const)(
  'saves no context over one written elsewhere before the user has chosen (%s)',
  async (choice, kept) => {
    const record = { ...STORED }
    const { config } = await open({
      [READ]: () => ({ ...record }),
      [PATCH]: (changes) => Object.assign(record, changes),
    })
    config.context = 'Customs'
    record.context = 'From the phone'
    // Twice, because a repeated read must not settle the dispute or let the save through.
    for (let reads = 0; reads < 2; reads += 1) {
      await config.ensureLoaded()
      await pass()
      await config.saveAiConfigToServer()
      expect([config.context, config.newerContext, record.context]).toEqual([
        'Customs',
        'From the phone',
        'From the phone',
      ])
    }
    config.decideContext(choice)
    await config.saveAiConfigToServer()
    // 'own' sends 'Customs' over the text from the phone. 'newer' takes that text over and has
    // nothing left to send.
    expect([config.context, config.newerContext, record.context]).toEqual([kept, null, kept])
  },
)

it.each([
  ['at once', async () => {}],
  ['after a look', (config: ReturnType<typeof useAiConfigStore>) => config.ensureLoaded()],
])('takes a context whose save was never answered for no one else’s (%s)', async (_when, look) => {
  const record = { ...STORED }
  const save = (changes: unknown) => Object.assign(record, changes)
  const { config, answers } = await open({
    [READ]: () => ({ ...record }),
    // The service stores the text but the answer is lost, so the store can't tell whether it
    // arrived.
    [PATCH]: (changes) => (save(changes), refuse()),
  })
  config.context = 'Sales of cranes'
  await config.saveAiConfigToServer()
  config.context = 'Cranes and lorries'
  answers[PATCH] = save
  await look(config)
  await pass()
  await config.saveAiConfigToServer()
  // The record now says 'Sales of cranes', which the new text doesn't contain. It raises no
  // question only because the store remembers having sent it.
  expect([config.newerContext, record.context]).toEqual([null, 'Cranes and lorries'])
})

it('asks about a context written elsewhere also when the page has just been hidden', async () => {
  const { config, sent, answers } = await open()
  config.context = 'Customs'
  answers[READ] = () => ({ ...STORED, context: 'From the phone' })
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await config.saveAiConfigToServer()
  // The read before the save also takes place with a hidden page, and the text it finds holds the
  // PATCH back.
  expect([sent(PATCH), config.newerContext]).toEqual([[], 'From the phone'])
  config.decideContext('newer')
  expect(config.context).toBe('From the phone')
})

it('uses the knowledge of the current organisation only', async () => {
  const first = later()
  const { config, answers, sent } = await open({ [ORGANISATION]: first.respond })
  const account = joinOrganisations()
  account.switchToEnterprise(10)
  config.setEnterpriseEnabled(true)
  void config.fetchEnterpriseAiConfig()
  await pass()
  // The switch's watcher and the explicit call both ask, and share one request.
  expect(sent(ORGANISATION)).toHaveLength(1)

  answers[ORGANISATION] = () => ({ keywords: 'second', context: 'Two' })
  account.switchToEnterprise(20)
  await pass()
  // The answer for organisation 1 comes after the switch to 2, and so does the sync for 1 below.
  // Neither may replace 'second'.
  await first.give({ keywords: 'first' })
  config.syncEnterpriseConfig({ keywords: 'first' }, 1)
  expect([config.activeKeywords, config.activeContext]).toEqual([`${STORED.keywords},second`, 'Sales\nTwo'])

  answers[ORGANISATION] = refuse
  await config.refreshEnterpriseAiConfig()
  // A refused refresh keeps what was known.
  expect(config.enterpriseKeywords).toBe('second')
  answers[ORGANISATION] = () => ({ keywords: 'evening' })
  await config.refreshEnterpriseAiConfig()
  expect(config.enterpriseKeywords).toBe('evening')
  account.switchToPersonal()
  expect(config.activeKeywords).toBe(STORED.keywords)
})

it.each([
  [true, 'enterprise'],
  [false, 'personal'],
])('restores the chosen base only once the workspaces are known (organisation: %s)', async (hasOne, base) => {
  createAssistantFixture({ [READ]: () => STORED })
  // Has to be stored before the store is created, since the preference is read as soon as a user
  // is there.
  localStorage.setItem('selectedKnowledgeBase', 'enterprise')
  const config = useAiConfigStore()
  await pass(1000)
  // Both cases have workspaces and differ only in this flag. It is set before the watcher runs,
  // which then sees the final state.
  joinOrganisations().hasEnterpriseAccount = hasOne
  await pass()
  // Without an organisation the fallback is written to storage as well.
  expect([config.selectedKnowledgeBase, localStorage.getItem('selectedKnowledgeBase')]).toEqual([base, base])
})
