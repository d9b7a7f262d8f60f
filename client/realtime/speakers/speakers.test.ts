/*
 * Checks the speaker rules, paragraph references, live speaker list, edit queue, loading with
 * retries and task names. Nothing reaches a service: promises, thrown errors and a recorded delay
 * stand in for requests and waiting. The live speaker tests each create their own store, so no
 * speakers carry over. The edit tests share one current task number, which is set back to 1 before
 * each of them because they switch it to 2 partway.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createLiveSpeakers } from './liveSpeakers'
import {
  buildRealtimeSentenceRefs,
  isRealtimeParagraphEditable,
  isRealtimeParagraphInProgress,
} from './sentenceRefs'
import {
  createRealtimeSpeakerMutationQueue,
  loadRealtimeSpeakerStateWithRetry,
  RealtimeSpeakerTaskChangedError,
} from './speakerEdits'
import {
  getDefaultRealtimeSpeakerName,
  getDefaultSpeakerColor,
  isValidSpeakerAlias,
  isValidSpeakerColor,
  resolveEffectiveSpeakerId,
  sortRealtimeSpeakers,
} from './speakerRules'
import { getTaskDisplayName } from './taskNames'

describe('speaker rules', () => {
  // The values of a row also fill the title in order. "007" doesn't count as a number because of
  // its leading zero, so position 2 gives "Speaker 3".
  it.each([
    ['0', 3, 'Default Speaker'],
    ['12', 0, 'Speaker 12'],
    ['007', 2, 'Speaker 3'],
    ['guest', 0, 'Speaker 1'],
  ])('calls speaker %s at position %i %s', (id, position, name) => {
    expect(getDefaultRealtimeSpeakerName(id, position)).toBe(name)
  })

  it('paints by position, and accepts full colours and readable names only', () => {
    // 12 wraps around the ten colours to index 2; negative and fractional positions use index 0.
    expect([12, -1, 1.5].map(getDefaultSpeakerColor)).toEqual(['#5dade2', '#000000', '#000000'])
    // The trailing space is trimmed. "#12345678" has 9 characters, within the limit of 10, so it
    // is the pattern that refuses it.
    expect(['#A1b2C3 ', '#abc', '#12345678', 'red'].map(isValidSpeakerColor)).toEqual([
      true,
      false,
      false,
      false,
    ])
    expect([' x ', '  ', 'x'.repeat(50), 'x'.repeat(51)].map(isValidSpeakerAlias)).toEqual([
      true,
      false,
      true,
      false,
    ])
  })

  it('sorts the default speaker first, then numbers, then names', () => {
    // Plain text order would put "10" before "2".
    const ids = ['b', '10', '0', '2', 'a'].map((id) => ({ id, name: '', color: '' }))
    expect(sortRealtimeSpeakers(ids).map((speaker) => speaker.id)).toEqual(['0', '2', '10', 'a', 'b'])
  })

  // The id "9" is deleted in every row, and an object yields no id at all; both end at "0".
  it.each([
    [{ rawSpeakerId: '1', overrideSpeakerId: ' 2 ' }, '2'],
    [{ rawSpeakerId: 1 }, '1'],
    [{ rawSpeakerId: '9' }, '0'],
    [{ rawSpeakerId: {} }, '0'],
  ])('finds the speaker of %j', (choice, id) => {
    expect(resolveEffectiveSpeakerId({ ...choice, deletedSpeakerIds: ['9'] })).toBe(id)
  })
})

describe('paragraphs of a speaker', () => {
  const final = { sentenceEnd: true }

  it('names each sentence once, or none when one of them can’t be named', () => {
    const merged = {
      sentenceRefs: [
        { sentenceId: 1, segmentIndex: 0 },
        { sentenceId: 2, segmentIndex: 1 },
      ],
    }
    // The second sentence has no segment index, so it becomes 1:0, which the merged one already
    // names.
    expect(buildRealtimeSentenceRefs([merged, { sentenceId: 1 }])).toEqual(merged.sentenceRefs)
    expect(buildRealtimeSentenceRefs([merged, { sentenceRefs: [] }])).toEqual([])
    expect(buildRealtimeSentenceRefs([{}])).toEqual([])
  })

  it('may change speaker when they are finished', () => {
    const done = { sentences: [{ sentenceId: 1, source: final }], isLastParagraph: false }
    const growing = { ...done, sentences: [{ sentenceId: 1, source: { sentenceEnd: false } }] }
    const nameless = { ...done, sentences: [{ source: final }] }
    // The second paragraph's only sentence has ended, yet being last keeps it in progress.
    expect([done, { ...done, isLastParagraph: true }, growing].map(isRealtimeParagraphInProgress)).toEqual([
      false,
      true,
      true,
    ])
    expect([done, growing, nameless].map(isRealtimeParagraphEditable)).toEqual([true, false, false])
  })
})

describe('live speakers', () => {
  const listOf = (live: ReturnType<typeof createLiveSpeakers>) =>
    live.speakers.value.map(({ id, name, color }) => `${id} ${name} ${color}`)

  it('adds speakers as they are heard, with names and colours of their own', () => {
    const live = createLiveSpeakers()
    // " 3 " is trimmed to a known id, and empty text and null name nobody, so two speakers are
    // added. Colours follow the order of hearing, the list the order of numbers.
    for (const id of ['3', 1, ' 3 ', '', null]) live.upsertSpeaker(id)
    expect(listOf(live)).toEqual(['1 Speaker 1 #ff4757', '3 Speaker 3 #000000'])
  })

  it('gives a deleted speaker’s sentences to the default speaker', () => {
    const live = createLiveSpeakers()
    live.upsertSpeaker('1')
    // Deleting the default speaker is ignored. After "1" is deleted, hearing it again must not
    // bring it back.
    live.markRealtimeSpeakerDeleted('0')
    live.markRealtimeSpeakerDeleted(' 1 ')
    live.upsertSpeaker('1')
    expect(listOf(live)).toEqual(['0 Default Speaker #000000'])
    expect(live.resolveRealtimeSentenceSpeaker({ speaker: '1' })).toBe('0')
  })

  it('takes over a stored state: names, deletions, and the latest speaker of each sentence', () => {
    const live = createLiveSpeakers()
    live.upsertSpeaker('1')
    live.upsertSpeaker('2')
    // Both overrides below share the key 5:0, so the later one, "1", counts and beats the heard
    // "3".
    const moved = { asrSentenceId: 5, segmentIndex: 0 }
    live.setRealtimeSpeakerState({
      profiles: [
        { speakerId: '1', alias: 'Ann', color: '#112233' },
        { speakerId: '2', status: 'DELETED' },
      ],
      overrides: [
        { ...moved, speakerId: '4' },
        { ...moved, speakerId: '1' },
      ],
    })
    expect(listOf(live)).toEqual(['1 Ann #112233'])
    expect(live.deletedRealtimeSpeakerIds.value).toEqual(['2'])
    expect(live.resolveRealtimeSentenceSpeaker({ sentenceId: 5, speaker: '3' })).toBe('1')
    live.upsertRealtimeSpeakerProfile({ speakerId: '1', color: '#445566' })
    expect(listOf(live)).toEqual(['1 Ann #445566'])
  })

  it('lets a stop wait for every edit, whatever its outcome', async () => {
    const live = createLiveSpeakers()
    let fail!: (error: Error) => void
    const edit = live.trackRealtimeSpeakerOperation(new Promise<void>((_, reject) => (fail = reject)))
    const stopped = vi.fn()
    const waiting = live.waitForRealtimeSpeakerOperations().then(stopped)
    // One turn of the microtask queue would be enough for the wait to end if no edit were tracked.
    await Promise.resolve()
    expect(stopped).not.toHaveBeenCalled()
    fail(new Error('refused'))
    await expect(edit).rejects.toThrow('refused')
    // This would throw if the refusal reached the wait, and never finish if the failed edit stayed
    // tracked.
    await waiting
  })
})

describe('speaker edits', () => {
  let currentTask = 1
  beforeEach(() => {
    currentTask = 1
  })

  it('run one after another, and are applied only to the task that they were made in', async () => {
    const queue = createRealtimeSpeakerMutationQueue(() => currentTask)
    const log: string[] = []
    const edit = (name: string, outcome: () => string) =>
      queue.run(
        1,
        async () => {
          log.push(`${name} begins`)
          await Promise.resolve()
          return outcome()
        },
        (result) => log.push(`${result} applied`),
      )
    const failing = edit('first', () => {
      throw new Error('refused')
    })
    const second = edit('second', () => 'second')
    // The task changes during the operation: the caller still gets "third", but apply is skipped,
    // so the log ends with "third begins".
    const third = edit('third', () => {
      currentTask = 2
      return 'third'
    })
    await expect(failing).rejects.toThrow('refused')
    expect(await Promise.all([second, third])).toEqual(['second', 'third'])
    expect(log).toEqual(['first begins', 'second begins', 'second applied', 'third begins'])
  })

  it('are loaded again after failures that may pass', async () => {
    const delay = vi.fn(async () => {})
    const options = { taskId: 1, getCurrentTaskId: () => currentTask, delay }
    const busy = { response: { status: 503 } }
    // Attempts 1 and 2 fail with retryable errors and wait 250 and 500 ms; attempt 3, the last by
    // default, succeeds.
    const load = vi
      .fn()
      .mockRejectedValueOnce(busy)
      .mockRejectedValueOnce({ code: 'ERR_NETWORK' })
      .mockResolvedValue('state')
    expect(await loadRealtimeSpeakerStateWithRetry({ ...options, load })).toBe('state')
    expect(delay.mock.calls).toEqual([[250], [500]])

    const gone = { response: { status: 404 } }
    await expect(
      loadRealtimeSpeakerStateWithRetry({ ...options, load: () => Promise.reject(gone) }),
    ).rejects.toBe(gone)
    // Still two calls, so the 404 was passed on without a retry.
    expect(delay).toHaveBeenCalledTimes(2)

    // The load itself succeeds; the check of the task after it throws, and that error is not
    // retried.
    const changing = async () => {
      currentTask = 2
    }
    await expect(loadRealtimeSpeakerStateWithRetry({ ...options, load: changing })).rejects.toThrow(
      RealtimeSpeakerTaskChangedError,
    )
  })
})

it('names a stored task by its own name, else by its start and mode', () => {
  // Month 2 is March. The date is built and shown in local time, so the result doesn't depend on
  // the time zone.
  const startTime = new Date(2026, 2, 9, 14, 5).getTime()
  const task = { name: 'Board', startTime, modeCode: 'one_way' }
  expect(getTaskDisplayName({ ...task, useCustomName: true })).toBe('Board')
  // \s also matches the narrow no-break space that some runtimes put before PM.
  expect(getTaskDisplayName(task)).toMatch(/^03\.09\.2026, 02:05\sPM · One-way$/)
  // A start of 0 counts as missing, so the creation time is used; without a mode there is no
  // suffix.
  expect(getTaskDisplayName({ startTime: 0, createTime: startTime })).toMatch(/^03\.09\.2026, 02:05\sPM$/)
  expect(getTaskDisplayName({ startTime: 'never' })).toBe('')
})
