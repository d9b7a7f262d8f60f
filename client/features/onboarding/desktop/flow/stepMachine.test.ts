/*
 * Walks the step machine through whole paths with fake services and compares its state after them.
 * `open` builds a machine in an effect scope of its own and hands out `answer`, which settles a
 * chosen generation by the number of its call, so a test decides when a result comes and in which
 * order. Numbers count from 0 and rise whenever a generation reaches the service, be it by
 * entering `generating` or by a retry on `glossary`. An answer therefore has to follow the move
 * that made its request.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { sleep } from '@shared/util/time'
import type { OnboardingKnowledge } from '../../knowledge/keywords'
import { createNavigation } from './navigation'
import { type DesktopOnboardingServices, desktopOnboardingSteps } from './stepMachine'
import type { Ending } from './useEnding'

/**
 * Nothing in the two results overlaps, so the state shows which generation it came from.
 */
const FIRST = { keywords: ['latency'], context: 'Software.' }
const SECOND = { keywords: ['rollback'], context: 'Releases.' }

/** The service ignores its signal, as a slow one would. */
function open(step: string, requireSystem = true) {
  // Holds the resolver of each call at the index of that call. A rejected promise may be passed
  // too: resolving with it makes the generation fail.
  const answers: ((result: OnboardingKnowledge | Promise<never>) => void)[] = []
  const requestPermission = vi.fn<DesktopOnboardingServices['requestPermission']>()
  const generate = () => new Promise<OnboardingKnowledge>((resolve) => answers.push(resolve))
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  // The machine registers watchers and a disposer, so it needs a running scope. `run` is typed as
  // possibly undefined for a stopped scope, hence the assertion.
  const steps = scope.run(() => desktopOnboardingSteps({ requestPermission, generate }, step, requireSystem))!
  // Without a field `generate` returns before it asks the service, and `answers` would stay empty.
  steps.field = 'technology'
  async function answer(call: number, result?: OnboardingKnowledge): Promise<void> {
    answers[call]!(result ?? Promise.reject(new Error('down')))
    // Lets the code after the awaited service call run before the test looks at the state.
    await sleep(0)
  }
  return { steps, answer, requestPermission }
}

it('asks for the microphone, then for system sound, and holds Next until both are granted', async () => {
  const { steps, requestPermission } = open('permissions')
  // The stage is still `microphone`, so asking for system sound is ignored.
  await steps.requestPermission('system')
  expect(requestPermission).not.toHaveBeenCalled()
  // The first call throws and the later ones grant, so the microphone goes from `unavailable` to
  // `granted`.
  requestPermission.mockRejectedValueOnce(new Error('broken')).mockResolvedValue('granted')
  await steps.requestPermission('microphone')
  expect(steps.microphone).toBe('unavailable')
  // The second of the pair finds a request under way and returns. With the broken one before, that
  // makes two calls.
  await Promise.all([steps.requestPermission('microphone'), steps.requestPermission('microphone')])
  expect(requestPermission).toHaveBeenCalledTimes(2)
  steps.next()
  expect([steps.step, steps.permissionStage]).toEqual(['permissions', 'system'])
  await steps.requestPermission('system')
  steps.next()
  expect(steps.step).toBe('microphone')
})

it('lets a generation that was left change nothing, and starts the next at once', async () => {
  const { steps, answer } = open('field')
  steps.next()
  steps.back()
  steps.next()
  // This answers the generation that Back aborted; the one started by the second Next is still
  // waiting.
  await answer(0, FIRST)
  expect(steps).toMatchObject({ step: 'generating', generating: true, keywords: [] })
  await answer(1, SECOND)
  expect(steps).toMatchObject({ step: 'glossary', generating: false, keywords: SECOND.keywords })
  // A new pair makes the generated words obsolete. None was the user's own, so nothing remains.
  steps.target = 'de'
  expect(steps).toMatchObject({ keywords: [], generatedContext: '', original: { keywords: [], context: '' } })
})

it('keeps the user’s own words through a failure, and their edits through retries', async () => {
  const { steps, answer } = open('field')
  steps.context = ' I build pumps. '
  steps.next()
  // A first failure takes over the typed context, trimmed, as the text to review.
  await answer(0)
  expect(steps).toMatchObject({
    step: 'glossary',
    generationFailed: true,
    generatedContext: 'I build pumps.',
  })
  steps.keywords = ['impeller']
  // Called on `glossary`, this counts as a retry, so a second failure leaves list and context
  // alone.
  void steps.generate()
  await answer(1)
  expect(steps).toMatchObject({ generationFailed: true, keywords: ['impeller'] })
  void steps.generate()
  // The edited list wins over the new keywords, while the context, still equal to `original`, is
  // replaced.
  await answer(2, FIRST)
  expect(steps).toMatchObject({
    generationFailed: false,
    keywords: ['impeller'],
    generatedContext: FIRST.context,
    original: FIRST,
  })
})

it.each([
  ['a change of pair in the trial', { target: 'de' }, 'translation', ['impeller']],
  ['Back and Next', {}, 'field', ['impeller']],
  ['another field', { field: 'legal' }, 'field', ['impeller', 'rollback']],
  ['another pair', { target: 'de' }, 'languages', ['impeller', 'rollback']],
] as const)('has the right keywords after a review and %s', async (_, change, step, expected) => {
  const { steps, answer } = open('field')
  steps.next()
  await answer(0, FIRST)
  // Drops the generated `latency` and adds a word of the user's own, so the list counts as edited.
  steps.keywords = ['impeller']
  steps.go(step)
  Object.assign(steps, change)
  // Walks on to `generating`, where call 1 begins. The trial case is on `translation` already and
  // generates nothing.
  while (steps.step === 'languages' || steps.step === 'field') steps.next()
  if (steps.generating) await answer(1, SECOND)
  expect(steps.keywords).toEqual(expected)
})

it('keeps what was reviewed when the same answers bring a failure', async () => {
  const { steps, answer } = open('field')
  steps.next()
  await answer(0, FIRST)
  steps.back()
  steps.next()
  // `field` is unchanged, so `original` still holds the first result and the failure doesn't
  // replace it.
  await answer(1)
  expect(steps).toMatchObject({ generationFailed: true, keywords: FIRST.keywords, original: FIRST })
})

it.each([
  ['field', ['impeller'], { field: 'technology', keywords: ['impeller'] }],
  ['generating', ['impeller'], { field: 'technology', keywords: ['impeller'] }],
  ['field', FIRST.keywords, { field: '', keywords: [] }],
] as const)(
  'keeps only edited keywords when %s is skipped after a review of %j',
  async (step, edit, expected) => {
    const { steps, answer } = open('field')
    steps.next()
    await answer(0, FIRST)
    // The third row puts back exactly what was generated, which counts as no edit, so skipping
    // clears field and keywords.
    steps.keywords = [...edit]
    steps.back()
    // Back has already led to `field`, so going there does nothing; going to `generating` starts a
    // second request that is then skipped.
    steps.go(step)
    createNavigation(steps, { trialText: '' }, { finishing: false } as Ending, false).skip()
    expect(steps).toMatchObject({ step: 'translation', ...expected })
  },
)

it.each([
  ['reviewed', ['glossary', 'field', 'languages']],
  ['skipped', ['field', 'languages', 'scenario']],
])('goes back from the trial one step a press when the generation was %s', async (how, expected) => {
  const { steps, answer } = open('languages')
  steps.next()
  steps.next()
  // In the skipped case the generation is left unanswered, and `go` leaves from `generating`
  // instead of `glossary`.
  if (how === 'reviewed') await answer(0, FIRST)
  steps.go('translation')
  // Presses Back as often as steps are expected and notes where each press lands.
  expect(expected.map(() => (steps.back(), steps.step))).toEqual(expected)
})
