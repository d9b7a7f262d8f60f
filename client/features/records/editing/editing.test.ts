/*
 * Opens record views against stubbed service calls and drives them as a person would: typing,
 * undoing, staging speakers, saving, leaving and coming back. In edit mode the changes gather
 * until they are confirmed, so those tests look at the one request that is sent. Outside it a
 * speaker change is sent by itself, so those tests hold an answer back to see what is shown and
 * queued meanwhile.
 */
import { describe, expect, it, vi } from 'vitest'
import type { TransTask } from '@shared/service/records'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { loadChineseScripts } from '@/features/transcript'
import { transTaskApi } from '../api/transTaskApi'
import { transTaskSpeakerProfileApi } from '../detail/detailApi'
import { longParagraphs, offlineDetail, paragraph, storedTask } from '../detail/testing/records'
import { collectNotices, openView, pending } from '../detail/testing/view'
import { useTransTaskStore } from '../stores/transTaskStore'
import { paragraphMaxLength } from './drafts'

const notices = collectNotices()

/**
 * Opens a record and enters edit mode. Both the newest stored record and the answer to a
 * confirmation are the record as it was opened, so nothing conflicts unless a test replaces one of
 * them.
 */
function edit(fields: Partial<TransTask> = {}) {
  const view = openView(offlineDetail(storedTask(fields)))
  const { texts } = view.editing
  const newest = vi.spyOn(transTaskApi, 'getTransTaskById').mockResolvedValue(storedTask(fields))
  const confirm = vi.spyOn(transTaskApi, 'confirmParagraphEdits').mockResolvedValue(storedTask(fields))
  view.editing.enter()
  return {
    ...view,
    newest,
    confirm,
    // The draft is looked up at each call, since saving may renew the drafts. A key without a
    // draft makes the call fail.
    type: (key: string, text: string) => texts.type(texts.drafts.value.get(key)!, text),
    read: (key: string) => texts.textOf(texts.drafts.value.get(key)!),
    // Gives the body of the last confirmation, or undefined when none was sent.
    async save() {
      await view.editing.confirmRecordEdits()
      return confirm.mock.lastCall?.[1]
    },
  }
}

// The budget is the larger of a floor and the first length plus a margin: 150 and 50 for Chinese,
// Japanese and Korean, 450 and 150 for others. ' JA-jp' gives 200 + 50 = 250. Without a first text
// the present one counts, 400 + 150 = 550. A text already longer than that keeps its length, 700,
// and 9990 + 150 is cut to 10,000.
it.each([
  ['zh', 100, 100, 150],
  [' JA-jp', 200, 10, 250],
  ['en', 1000, 1000, 1150],
  ['en', 0, 400, 550],
  ['en', 10, 700, 700],
  ['en', 9990, 9990, 10_000],
])('gives %s with %i characters at first and %i now a budget of %i', (language, first, now, budget) => {
  expect(paragraphMaxLength(language, 'a'.repeat(first), 'a'.repeat(now))).toBe(budget)
})

it('copies what is being corrected as it stands', () => {
  const { editing, type } = edit({
    multiTargetParagraphList: [paragraph(0), paragraph(0, { targetLang: 'fr', targetText: 'But 0' })],
  })
  type('source:0', 'New')
  type('target:0:fr', 'Nouveau')
  // 'Ziel 0' was not touched and is copied as stored, between the two corrected texts.
  expect(editing.plainText()).toBe('Speaker 1 :New\nZiel 0\nNouveau\n\n')
})

describe('undo', () => {
  it('goes back a field at a time', () => {
    const { editing, type, read } = edit()
    // Typing on in the same field extends one step, so 'A' and 'AA' go together; moving to another
    // field starts the next.
    type('source:0', 'A')
    type('source:0', 'AA')
    type('target:1', 'B')
    editing.texts.undo()
    expect([read('source:0'), read('target:1')]).toEqual(['AA', 'Ziel 1'])
    // Typing after an undo starts a new step even in a field typed in before. The next undo
    // therefore stops at 'AA' and doesn't run through to 'Source 0'.
    type('source:0', 'AAA')
    editing.texts.undo()
    expect(read('source:0')).toBe('AA')
    editing.texts.undo()
    expect([read('source:0'), editing.hasChanges.value]).toEqual(['Source 0', false])
  })

  it('remembers thirty steps', () => {
    const { editing, type } = edit({ paragraphList: longParagraphs(31) })
    // Each field makes a step of its own, 31 in all, so the oldest is dropped. Undoing the thirty
    // that remain leaves just the first field changed.
    for (let order = 0; order < 31; order++) type(`source:${order}`, 'typed')
    while (editing.texts.canUndo.value) editing.texts.undo()
    expect(editing.texts.changedDrafts().map(({ key }) => key)).toEqual(['source:0'])
  })
})

describe('confirming', () => {
  it('sends only what changed, one entry a paragraph', async () => {
    const { editing, speakerChanges, speakers, type, save } = edit()
    type('target:0', 'Neu')
    type('source:0', 'New')
    // Typed and then put back to the stored text, so paragraph 2 must not appear in the request.
    type('source:2', 'Other')
    type('source:2', 'Source 2')
    // Paragraph 1 is the one spoken by '2', and falls to the default speaker '0'. That speaker now
    // needs a stored name too, hence the second profile in the request.
    await speakerChanges.deleteRecordSpeaker('2')
    await speakerChanges.saveSpeakerProfile('1', { alias: 'Ada' })
    expect(await save()).toEqual({
      paragraphEdits: [
        { paragraphId: 100, paragraphOrder: 0, sourceText: 'New', targetText: 'Neu' },
        { paragraphId: 101, paragraphOrder: 1, speakerId: '0' },
      ],
      sourceEdits: [],
      targetEdits: [],
      speakerProfileEdits: [
        { speakerId: '1', alias: 'Ada', color: '#000000' },
        { speakerId: '0', alias: 'Default Speaker', color: '#000000' },
      ],
    })
    expect([editing.isEditing.value, speakers.overrides.value.size]).toEqual([false, 0])
  })

  it('sends one of several translations apart, and Chinese in the script that was shown', async () => {
    // The conversion between the scripts has to be loaded before the view first reads a text.
    await loadChineseScripts()
    const { type, read, save } = edit({
      chineseScript: 'traditional',
      paragraphList: [0, 1].map((order) => paragraph(order, { sourceLang: 'zh', sourceText: '会议开始' })),
      multiTargetParagraphList: [paragraph(0), paragraph(0, { targetLang: 'fr' })],
    })
    // Both paragraphs are stored in simplified characters and shown in traditional ones. The typed
    // one is sent as it was shown; the other differs from its stored text only by the conversion
    // and must not be sent.
    type('source:0', `${read('source:0')}了`)
    type('target:0:de', 'Neu')
    expect(await save()).toMatchObject({
      paragraphEdits: [{ paragraphOrder: 0, sourceText: '會議開始了' }],
      targetEdits: [{ paragraphOrder: 0, targetLang: 'de', targetText: 'Neu' }],
    })
  })

  // 450 is the floor for a short German text, so 451 characters are one too many. The title shows
  // the case's index, as the text itself would be blank or very long.
  it.each([
    [' \n', 'Paragraph content cannot be empty'],
    ['a'.repeat(451), 'Paragraph cannot exceed 450 characters'],
  ])('refuses a text that cannot stand, and goes to it (%#)', async (text, reason) => {
    const { editing, type, save } = edit()
    type('target:1', text)
    expect(await save()).toBeUndefined()
    expect(notices).toEqual([`error: ${reason}`])
    expect(editing.focusRequest.value?.draft?.key).toBe('target:1')
  })

  it('keeps all that was staged when it fails, until that is cancelled', async () => {
    const { editing, speakerChanges, speakers, confirm, type, read, save } = edit()
    // The service's own words, 'Busy', are what the person is told, not the general message of the
    // error.
    confirm.mockRejectedValue(Object.assign(new Error('Request failed'), { responseMessage: 'Busy' }))
    // The text, the speaker and the undo steps are read together, as a failure has to leave all
    // three and a cancel has to reset all three.
    const state = () => [read('source:0'), speakers.speakerOf(paragraph(0)), editing.texts.canUndo.value]
    type('source:0', 'New')
    await speakerChanges.changeParagraphSpeaker(paragraph(0), '3')
    await save()
    expect([...state(), editing.isSaving.value, ...notices]).toEqual(['New', '3', true, false, 'error: Busy'])
    editing.cancel()
    expect(state()).toEqual(['Source 0', '1', false])
  })

  it('has nothing left to lose once the service has answered', async () => {
    const { editing, speakers, type, save } = edit()
    // Reading the profiles again never ends here, so `save` can't be awaited. The edit has to
    // count as saved as soon as the success is told.
    vi.spyOn(speakers, 'loadProfiles').mockReturnValue(pending<void>().promise)
    type('source:0', 'New')
    void save()
    await vi.waitFor(() => expect(notices).toEqual(['success: Transcript updated']))
    expect([editing.isUnsaved.value, editing.isSaving.value]).toEqual([false, false])
  })

  // The default name is sent only if the service is known to hold none. Where another is stored,
  // or the service can't say, sending it could replace a real name.
  it.each([
    ['has none', () => Promise.resolve([]), [{ speakerId: '0', alias: 'Default Speaker', color: '#000000' }]],
    ['has another', () => Promise.resolve([{ speakerId: '0', alias: 'Ada', color: '#112233' }]), []],
    ['doesn’t say', () => Promise.reject(new Error('offline')), []],
  ])('names the default speaker only in a record that %s', async (_how, answer, expected) => {
    vi.spyOn(transTaskSpeakerProfileApi, 'getByTaskId').mockImplementation(answer as never)
    const { speakers, speakerChanges, type, save } = edit({
      paragraphList: [paragraph(0, { speakerId: '0' })],
    })
    // The list is staged just as it was read, without a rename by anyone.
    speakerChanges.stageSpeakerList(speakers.list.value)
    type('source:0', 'New')
    expect((await save())?.speakerProfileEdits).toEqual(expected)
  })

  it('asks which text stands where another window has changed the same one, and keeps its others', async () => {
    const { editing, newest, type, read, save } = edit()
    // Both source texts have changed in the other window, but only the first was also typed in
    // here. So paragraph 0 is a conflict, while 'Theirs too' can be taken over without asking.
    const theirs = [paragraph(0, { sourceText: 'Theirs' }), paragraph(1, { sourceText: 'Theirs too' })]
    newest.mockResolvedValue(storedTask({ paragraphList: theirs }))
    type('source:0', 'Mine')
    type('target:1', 'Meins')
    // One open conflict holds back the whole request, also the correction of paragraph 1 that
    // nobody else touched.
    expect(await save()).toBeUndefined()
    expect(notices).toEqual([expect.stringMatching('changed in the meantime')])
    const draft = editing.focusRequest.value!.draft!
    expect([draft.key, read('source:0'), read('source:1')]).toEqual(['source:0', 'Mine', 'Theirs too'])

    // Settles the conflict in favour of the own text. The next save sends 'Mine' and 'Meins', but
    // not 'Theirs too', which the service has already.
    editing.texts.keepOwn(draft)
    expect((await save())?.paragraphEdits).toEqual([
      { paragraphId: 100, paragraphOrder: 0, sourceText: 'Mine' },
      { paragraphId: 101, paragraphOrder: 1, targetText: 'Meins' },
    ])
  })
})

describe('corrections that were left unsaved', () => {
  const signIn = (id: string): void =>
    useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id }), userId: id, region: 'global' })

  // Closes a view with one change of each kind pending: texts, a paragraph's speaker and a
  // speaker's name. The account is signed in first, because what is kept belongs to it.
  async function leaveUnsaved(): Promise<void> {
    signIn('7')
    const { speakerChanges, type, close } = edit()
    type('source:0', 'New')
    type('source:1', 'Saved elsewhere')
    await speakerChanges.changeParagraphSpeaker(paragraph(2), '1')
    await speakerChanges.saveSpeakerProfile('1', { alias: 'Ada Lovelace' })
    close()
  }
  const openAgain = () => openView(offlineDetail(storedTask()))

  it('are offered again in their record, to their account, until they are saved', async () => {
    await leaveUnsaved()
    signIn('8')
    expect(openAgain().editing.offer.value).toBeNull()
    signIn('7')
    expect(openAgain().editing.offer.value).not.toBeNull()

    const paragraphList = [0, 1, 2].map((order) => paragraph(order))
    // The service now has the very text that was left for paragraph 1, so that correction has
    // become needless and drops out of what is sent.
    paragraphList[1]!.sourceText = 'Saved elsewhere'
    // Entering edit mode, which `edit` does, takes up the offered corrections; the focus then goes
    // to the first one that still differs.
    const { editing, save } = edit({ paragraphList })
    expect(editing.focusRequest.value?.draft?.key).toBe('source:0')
    expect(await save()).toMatchObject({
      paragraphEdits: [
        { paragraphOrder: 0, sourceText: 'New' },
        { paragraphOrder: 2, speakerId: '1' },
      ],
      speakerProfileEdits: [{ speakerId: '1', alias: 'Ada Lovelace' }],
    })
    expect(openAgain().editing.offer.value).toBeNull()
  })

  it('keep a speaker’s new name, also when they are resumed before the stored names have arrived', async () => {
    signIn('7')
    const named = { speakerId: '1', alias: 'Ada', color: '#112233' }
    const first = edit()
    // Set by hand in place of an answer from the service, so the test decides when the stored
    // names arrive.
    first.speakers.baseProfiles.value = new Map([['1', named]])
    await first.speakerChanges.saveSpeakerProfile('1', { alias: 'Ada Lovelace' })
    first.close()

    const { editing, speakers } = openAgain()
    expect(editing.offer.value).not.toBeNull()
    editing.enter()
    // The stored 'Ada' comes after the edit was resumed. The staged name lies above the stored
    // ones and has to stay on top.
    speakers.baseProfiles.value = new Map([['1', named]])
    expect(speakers.currentProfile('1').alias).toBe('Ada Lovelace')
  })

  it.each([
    ['discarded', (view: ReturnType<typeof openAgain>) => view.editing.discardOffer()],
    [
      'undone',
      ({ editing }: ReturnType<typeof openAgain>) => {
        editing.enter()
        // Entering has taken the corrections up, so cancelling now gives them up for good and not
        // just for this view.
        editing.cancel()
      },
    ],
    [
      'deleted with their record',
      async () => {
        vi.spyOn(transTaskApi, 'delete').mockResolvedValue(true)
        // This 7 is the id of the record, which the update calls further down also carry; that the
        // account is '7' as well plays no part.
        await useTransTaskStore().deleteTasks([7])
      },
    ],
  ])('are gone once they are %s', async (_how, giveUp) => {
    await leaveUnsaved()
    await giveUp(openAgain())
    expect(openAgain().editing.offer.value).toBeNull()
  })
})

describe('speakers outside edit mode', () => {
  it('sends a profile with the changes that were made while another was on its way', async () => {
    const { speakerChanges } = openView(offlineDetail(storedTask()))
    const first = pending<TransTask>()
    const update = vi.spyOn(transTaskApi, 'updateDetailSpeaker')
    update.mockReturnValueOnce(first.promise).mockResolvedValue(storedTask())
    // The first change is on its way when the next two are made. They are sent as one profile,
    // with the new name and only the later of the colours.
    void speakerChanges.saveSpeakerProfile('1', { color: '#112233' })
    void speakerChanges.saveSpeakerProfile('1', { alias: 'Ada' })
    const last = speakerChanges.saveSpeakerProfile('1', { color: '#445566' })
    first.resolve(storedTask())
    await last
    expect(update).toHaveBeenLastCalledWith(7, '1', { alias: 'Ada', color: '#445566' })
  })

  it('replaces no name that it has not read', async () => {
    const read = vi.spyOn(transTaskSpeakerProfileApi, 'getByTaskId').mockRejectedValue(new Error('offline'))
    const detail = offlineDetail(storedTask())
    // Without this right the profiles are taken as an empty list and the service isn't asked, so
    // its failure would go unseen.
    detail.capabilities.canEditSpeakers = true
    const { speakerChanges } = openView(detail)
    const update = vi.spyOn(transTaskApi, 'updateDetailSpeaker').mockResolvedValue(storedTask())
    // A profile is sent whole, so even a change of colour carries a name. As the stored one
    // couldn't be read, nothing is sent and the person is told once.
    await speakerChanges.saveSpeakerProfile('1', { color: '#112233' })
    expect([update.mock.calls.length, notices.length]).toEqual([0, 1])

    read.mockResolvedValue([{ speakerId: '1', alias: 'Ada', color: '#000000' }] as never)
    // The names are asked for again at the next try, and the stored 'Ada' goes along with the
    // colour.
    await speakerChanges.saveSpeakerProfile('1', { color: '#112233' })
    expect(update).toHaveBeenCalledWith(7, '1', { alias: 'Ada', color: '#112233' })
  })

  it('keeps a new name that was refused for another try', async () => {
    const { speakerChanges } = openView(offlineDetail(storedTask()))
    const update = vi.spyOn(transTaskApi, 'updateDetailSpeaker').mockRejectedValueOnce(new Error('offline'))
    await speakerChanges.saveSpeakerProfile('3', { alias: 'Omar' })
    // The refused name is kept by speaker, so that it can be offered again, and is dropped once
    // the service has accepted it.
    expect([...speakerChanges.unsavedNames]).toEqual([['3', 'Omar']])
    update.mockResolvedValue(storedTask())
    await speakerChanges.saveSpeakerProfile('3', { alias: 'Omar' })
    expect(speakerChanges.unsavedNames.size).toBe(0)
  })

  it('shows a change at once, takes a refused one back, and sends the next only then', async () => {
    const { speakers, speakerChanges } = openView(offlineDetail(storedTask()))
    // The first load has to be over, or the names could change under the comparisons below.
    await vi.waitFor(() => expect(speakers.isLoading.value).toBe(false))
    const names = () => speakers.list.value.map(({ name }) => name)
    const first = pending<TransTask>()
    const update = vi.spyOn(transTaskApi, 'updateDetailSpeaker')
    update.mockReturnValueOnce(first.promise).mockResolvedValue(storedTask())

    void speakerChanges.deleteRecordSpeaker('1')
    const renaming = speakerChanges.saveSpeakerProfile('3', { alias: 'Omar' })
    // The deletion shows at once, with paragraph 0 now under the default speaker. The renaming
    // waits its turn and isn't visible yet, and only one request has gone out.
    expect(names()).toEqual(['Default Speaker', 'Speaker 2', 'Speaker 3'])
    expect(update).toHaveBeenCalledTimes(1)
    first.reject(new Error(''))
    await renaming
    // 'Speaker 1' is back after the refusal, and the queued renaming has gone through all the
    // same.
    expect(names()).toEqual(['Speaker 1', 'Speaker 2', 'Omar'])
    expect(update.mock.calls).toEqual([
      [7, '1', { mergeToSpeakerId: '0' }],
      [7, '3', { alias: 'Omar', color: '#5dade2' }],
    ])
    expect([speakerChanges.isRunning.value, ...notices]).toEqual([
      false,
      'error: Failed to delete the speaker',
    ])
  })

  it('leaves a correction that was saved meanwhile, when it takes a refused change back', async () => {
    const { content, editing, speakerChanges, confirm, type, save } = edit()
    // `edit` starts in edit mode, where a speaker change would only be staged. Leaving it makes
    // the change below go to the service right away.
    editing.cancel()
    const answer = pending<TransTask>()
    vi.spyOn(transTaskApi, 'updateDetailParagraphSpeaker').mockReturnValue(answer.promise)
    const change = speakerChanges.changeParagraphSpeaker(paragraph(0), '3')
    // The correction is typed and confirmed while the speaker change still waits for its answer,
    // so the transcript is replaced in between.
    editing.enter()
    type('source:0', 'New')
    const paragraphList = [paragraph(0, { sourceText: 'New' })]
    confirm.mockResolvedValue(storedTask({ paragraphList }))
    await save()
    answer.reject(new Error('offline'))
    await change
    // Taking the speaker back must touch nothing else: restoring the paragraphs from before the
    // change would lose 'New'.
    expect(content.transcript.value.paragraphs).toEqual(paragraphList)
  })
})
