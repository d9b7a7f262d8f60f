/*
 * Mounts the real phone flow in a small Vue app and replaces what lies outside it: the generation
 * service, the upload consent, the trial client, the read-aloud sample, the version store and the
 * Android check. A case opens the flow, often from a draft written to local storage beforehand,
 * walks it with next, back and skip, and then looks at the step, the choices, the stored draft or
 * the reported events. The mocked functions share one hoisted object, which is given working
 * answers before each case, so a case overrides only the answer it is about.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { useUiStore } from '@/core/ui'
import { sleep } from '@shared/util/time'
import { ONBOARDING_KEY } from '../../storageKeys'
import { useMobileFlow } from './useMobileFlow'

/**
 * The mock factories are moved above the imports, so the object they read has to be hoisted along
 * with them.
 */
const outside = vi.hoisted(() => ({
  generate: vi.fn(),
  consent: vi.fn(),
  startTrial: vi.fn(),
  finishTrial: vi.fn(),
  isAndroid: false,
}))
vi.mock('../../service/session', () => ({ generateOnboardingContent: outside.generate }))
vi.mock('../../consent/uploadGate', () => ({
  ensureOnboardingUploadConsent: outside.consent,
  // Here a rejected consent always counts as the person's own refusal, not as a failure.
  isConsentCancelled: () => true,
}))
vi.mock('../../trial/useOnboardingTrial', () => ({
  // This trial stays idle and opens no microphone. Only the calls that start and finish it are
  // recorded.
  useOnboardingTrial: () => ({
    state: ref('idle'),
    reviewedPairs: ref({}),
    start: outside.startTrial,
    pause: async () => {},
    finishExperiment: outside.finishTrial,
  }),
}))
// Since ready stays false, the prompt never starts the trial; a start can only come from a call to
// autoStart.
vi.mock('../../playback/useReadAloudSample', () => ({ useReadAloudSample: () => ({ ready: ref(false) }) }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<object>()),
  // The flag is read at each call, so a case can switch to Android after the modules are loaded.
  isAndroidApp: () => outside.isAndroid,
}))
vi.mock('@/core/versions', () => ({ useVersionStore: () => ({ initVersionInfo: async () => {} }) }))

const GENERATED = {
  keywords: { source: 'ai', value: ['liability'] },
  context: { source: 'ai', value: 'Contracts.' },
  trialText: { source: 'ai', value: 'Good morning.' },
}

beforeEach(() => {
  // A new store and empty storage keep an open privacy dialog or a saved draft from reaching the
  // next case.
  setActivePinia(createPinia())
  localStorage.clear()
  outside.isAndroid = false
  outside.generate.mockResolvedValue(GENERATED)
  outside.finishTrial.mockResolvedValue(undefined)
})
// This drops the answers a case has set as well as the recorded calls, which is why the defaults
// are given again before each case.
afterEach(() => vi.resetAllMocks())

const storedDraft = () => localStorage.getItem(ONBOARDING_KEY.MOBILE_DRAFT)

/**
 * The draft has to be stored before the app is mounted, because the flow restores it during
 * set-up. Mounting gives the composables the component scope they register their clean-up on, and
 * unmounting at the end of the test runs it. Choices and navigation are spread flat, so that a
 * case can take step, next or generation directly.
 */
function open(draft?: object) {
  if (draft) localStorage.setItem(ONBOARDING_KEY.MOBILE_DRAFT, JSON.stringify(draft))
  const events = { complete: vi.fn(), close: vi.fn() }
  let flow!: ReturnType<typeof useMobileFlow>
  // Mounting runs the set-up synchronously, so flow is assigned before it is read. The void keeps
  // the flow from being returned as the component's own bindings.
  const app = createApp({ setup: () => void (flow = useMobileFlow(false, events)), render: () => null })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  return { ...flow, ...flow.choices, ...flow.navigation, events }
}

// The rows cover a language that doesn't exist, a pair of equal languages (de and de becomes de
// and ja), a wait that can't go on after a reload and so returns to the field, a step name outside
// the list, and values of the wrong type, which give way to the defaults.
it.each([
  [{ step: 'translation', source: 'ja', target: 'gone' }, ['translation', 'ja', 'en']],
  [{ step: 'generating', source: 'de', target: 'de' }, ['field', 'de', 'ja']],
  [{ step: 'notes' }, ['complete', 'en', 'ja']],
  [{ step: 7, source: {}, keywords: 'x', context: [], generation: 1 }, ['feature', 'en', 'ja']],
])('restores %j to a place that works', (draft, expected) => {
  const { step, source, target, trial } = open(draft)
  // The start is requested right after the restore, and the client must not have been called by
  // then, even where the draft stands on the translation step.
  trial.autoStart.startTrial()
  expect([step.value, source.value, target.value]).toEqual(expected)
  expect(outside.startTrial).not.toHaveBeenCalled()
})

it('goes on from a skipped generation at once, and generates when the person comes back to it', async () => {
  const { step, next, skip, back, generation } = open({ step: 'field', field: 'legal' })
  // The first generation settles only when its signal is aborted, so the test passes only if Skip
  // aborts it. The second call gets the default answer.
  outside.generate.mockImplementationOnce(
    (_input, signal: AbortSignal) => new Promise((_, reject) => signal.addEventListener('abort', reject)),
  )
  // This call can't be awaited, as it waits for the generation. The short sleep lets it get as far
  // as the service.
  void next()
  await sleep(0)
  await skip()
  await sleep(0)
  expect(step.value).toBe('translation')
  back()
  // The glossary was never shown, so Back leads from the translation straight to the field.
  expect(step.value).toBe('field')
  await next()
  expect([step.value, generation.keywords.value]).toEqual(['glossary', ['liability']])
})

// Editing makes the keywords the person's own, and the field stays with them. Without an edit both
// go, since skipping the field also gives up what was generated for it.
it.each([
  ['keeps edited keywords', ['Kestrel'], ['legal', ['Kestrel']]],
  ['drops the field and its untouched keywords', null, ['', []]],
])('%s when the person goes back from the review and skips', async (_, edit, expected) => {
  const { step, field, next, skip, back, generation } = open({ step: 'field', field: 'legal' })
  await next()
  expect(generation.keywords.value, 'generated after a reload').toEqual(['liability'])
  if (edit) generation.keywords.value = edit
  back()
  await skip()
  expect([step.value, field.value, generation.keywords.value]).toEqual(['translation', ...expected])
})

// The first field brings "liability" and the person adds "Kestrel". The second field brings
// "yield", which replaces the generated "liability" but not the person's own word, leaving
// "Kestrel" and "yield".
it.each([false, true])(
  'adds to their own keywords what another field brings (reloaded: %s)',
  async (isReloaded) => {
    const first = open({ step: 'field', field: 'legal' })
    await first.next()
    first.generation.keywords.value = ['Kestrel', 'liability']
    first.back()
    first.field.value = 'finance'
    // A reload is played by mounting a second flow from the stored draft. The draft must therefore
    // tell which keywords were generated, or "liability" would be kept as the person's own.
    const { next, generation } = isReloaded ? open(JSON.parse(storedDraft()!)) : first
    const keywords = { source: 'ai', value: ['yield'] }
    outside.generate.mockResolvedValue({ ...GENERATED, keywords })
    await next()
    expect(generation.keywords.value).toEqual(['Kestrel', 'yield'])
  },
)

it('still tells generated keywords from own ones after another language was tried', async () => {
  const { step, field, next, back, trial, generation } = open({ step: 'field', field: 'legal' })
  await next()
  generation.keywords.value = ['Kestrel', 'liability']
  await next()
  // A change of language normally empties the keywords. During the trial they are put back,
  // together with the record of which ones were generated.
  await trial.pair.change('en', 'de')
  expect([step.value, generation.keywords.value]).toEqual(['translation', ['Kestrel', 'liability']])
  // The first step back leads to the glossary, the second to the field.
  back()
  back()
  field.value = 'finance'
  outside.generate.mockResolvedValue({ ...GENERATED, keywords: { source: 'ai', value: ['yield'] } })
  await next()
  expect(generation.keywords.value).toEqual(['Kestrel', 'yield'])
})

it('asks to read a sentence of the present language, also when a failed part is generated again', async () => {
  const { next, back, trial, generation, readAloudText } = open({ step: 'field', field: 'legal' })
  // The first answer lacks its keywords, so generating again has a failed part to fill in.
  outside.generate.mockResolvedValueOnce({ ...GENERATED, keywords: undefined })
  await next()
  await next()
  await trial.pair.change('zh', 'en')
  back()
  // The second answer brings "liability" and also the sentence "Good morning.". The keywords are
  // taken, but the sentence to read must be Chinese, as the source language is by now.
  await generation.generate(true)
  expect([generation.keywords.value, readAloudText.value]).toEqual([
    ['liability'],
    '双方都必须签署保密协议。',
  ])
})

it('restores a long list of short keywords whole', () => {
  // The entries run from k0 to k299: many in number but short in all, so a limit on their count
  // would show here.
  const keywords = Array.from({ length: 300 }, (_, at) => `k${at}`)
  expect(open({ step: 'glossary', field: 'legal', keywords }).generation.keywords.value).toEqual(keywords)
})

it('stays where the consent was declined, lets Skip pass there, and stays where the keywords are too long', async () => {
  const { step, next, skip, generation } = open({ step: 'microphone' })
  // With the consent refused, Next stays on the microphone step, while Skip needs no consent there
  // and moves on.
  outside.consent.mockRejectedValue(new Error('cancelled'))
  await next()
  expect(step.value).toBe('microphone')
  await skip()
  expect(step.value).toBe('scenario')
  step.value = 'glossary'
  // It is the context that is too long here, at 801 characters. Even Skip may not carry it out of
  // the glossary.
  generation.context.value = 'x'.repeat(801)
  await skip()
  expect(step.value).toBe('glossary')
})

it.each([
  [true, 'microphone'],
  [false, 'feature'],
])('asks for the privacy consent on Android (agreed: %s)', async (agrees, expected) => {
  outside.isAndroid = true
  const { step, next, privacy } = open()
  // Next stays pending until the dialog is answered, so it is awaited only after the answer. The
  // sleep lets the gate get past the version information and open the dialog.
  const advancing = next()
  await sleep(0)
  expect([useUiStore().showBootPrivacyModal, step.value]).toEqual([true, 'feature'])
  await privacy.answer(agrees)
  await advancing
  expect(step.value).toBe(expected)
})

it('finishes once however often Skip is pressed, and hands the keywords on', async () => {
  const { skip, events } = open({ step: 'complete', keywords: ['Kestrel'] })
  // Both presses fall in the same turn, before the first can have finished. Comparing the whole
  // list of calls makes a second report fail the test.
  await Promise.all([skip(), skip()])
  expect(events.complete.mock.calls).toEqual([
    [
      {
        action: 'product',
        deferImport: true,
        entry: 'new-account',
        knowledge: { keywords: ['Kestrel'], context: '' },
      },
    ],
  ])
  expect(storedDraft()).toBeNull()
})

it('lets somebody skip out although the service never answers', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Finishing the trial never settles, so the flow must stop waiting by itself, within three
  // seconds at the latest.
  outside.finishTrial.mockReturnValue(new Promise(() => {}))
  const { skip, events } = open({ step: 'complete' })
  void skip()
  await vi.advanceTimersByTimeAsync(3000)
  expect(events.complete).toHaveBeenCalledOnce()
})

it('keeps the draft for a move to another region, which may fail', async () => {
  const { ending, events } = open({ step: 'feature', scenario: 'meetings' })
  // The ending is reported as usual, but the draft stays in storage, unlike after an ending by
  // Skip, which removes it.
  await ending.finish({ action: 'login', serverRegion: 'cn' })
  expect(events.complete).toHaveBeenCalledWith(expect.objectContaining({ entry: 'existing-account' }))
  expect(storedDraft()).toContain('meetings')
})
