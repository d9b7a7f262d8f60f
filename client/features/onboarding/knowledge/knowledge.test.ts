/*
 * Exercises the knowledge helpers from outside: cleaning a generated keyword list, checking a
 * whole result, rebuilding a stored draft, editing the list, and the composable that ties these to
 * reactive state. The pure functions get literal data. The composable runs inside a scope, with a
 * generator whose promises the test settles by hand, so a case decides whether an answer comes
 * before or after an edit or a change of input.
 */
import { describe, expect, it } from 'vitest'
import { reactive } from 'vue'
import type { OnboardingGenerationInput, ReceivedContent } from '../service/session'
import { type Deferred, deferred, inScope } from '../testing/fakeOnboardingService'
import { restoreOnboardingGeneration, validateOnboardingContent } from './generatedContent'
import { changeAssistantList, changePlainList } from './keywordEditing'
import { sanitizeOnboardingKeywordList } from './keywords'
import { useOnboardingKnowledgeGeneration } from './useOnboardingKnowledgeGeneration'

const INPUT = {
  sourceLanguage: 'zh',
  targetLanguage: 'en',
  field: 'legal',
  background: ' I draft contracts. ',
}
const generated = (keywords: string[], context = 'Generated.'): ReceivedContent => ({
  keywords: { value: keywords, source: 'ai' },
  context: { value: context, source: 'ai' },
  trialText: { value: ' Read this. ', source: 'ai' },
})

it('keeps what it can of a generated list', () => {
  // The two entries kept before this one have 3 and 8 characters, so with its 1990 the sum is at
  // least 2001. It is left out, while the later `short` still fits.
  const long = 'x'.repeat(1990)
  // `api` goes because it repeats `API` but for case, while the pair `Api=接口` stays and gets
  // spaces around its sign. A second `=`, an empty side, a comma or a number each cost the entry
  // its place.
  const list = ['API', 'api', 'Api=接口', 'a=b=c', '=x', 'a,b', 7, long, 'short']
  expect(sanitizeOnboardingKeywordList(list)).toEqual(['API', 'Api = 接口', 'short'])
  expect(sanitizeOnboardingKeywordList(Array.from({ length: 60 }, (_, n) => `term ${n}`))).toHaveLength(50)
})

it('replaces each bad part of a result by its stand-in', () => {
  // With `=` both sides are empty, so no keyword is left and the error says why. A context of 801
  // characters is refused whole rather than cut, and the trimmed background takes its place.
  const received = { ...generated(['=']), context: { value: 'x'.repeat(801), source: 'ai' } } as const
  expect(validateOnboardingContent(received, INPUT, 'Sample.')).toEqual({
    keywords: { value: [], source: 'empty', error: 'invalid' },
    context: { value: 'I draft contracts.', source: 'fallback', error: 'invalid' },
    trialText: { value: 'Read this.', source: 'ai' },
  })
  // This field takes no keywords: a sound list is emptied too, but without an error.
  const everyday = validateOnboardingContent(generated(['a']), { ...INPUT, field: 'everyday' }, '')
  expect(everyday.keywords).toEqual({ value: [], source: 'empty' })
})

it('rebuilds a damaged draft from what is on screen', () => {
  const shown = { keywords: ['mine'], context: 'Mine.', trialText: '' }
  const { original, result } = restoreOnboardingGeneration({ result: { keywords: 3 }, failed: true }, shown)
  expect(original).toEqual({ keywords: ['mine'], context: 'Mine.' })
  expect(result.keywords).toEqual({ value: ['mine'], source: 'fallback', error: 'unavailable' })
})

describe('editing', () => {
  // Two characters more than the entries' own are counted: 1995 + 2 + 3 is exactly 2000 and
  // passes, 1995 + 2 + 4 is 2001 and doesn't.
  const nearlyFull = ['x'.repeat(1995)]
  // Taking `y` away still leaves 2001 characters, yet the change is accepted, so a list over the
  // limit can be shortened step by step.
  const tooLong = ['x'.repeat(2001), 'y']
  it.each([
    [nearlyFull, [...nearlyFull, 'abc'], undefined],
    [nearlyFull, [...nearlyFull, 'abcd'], /cannot exceed 2000/],
    [tooLong, tooLong.slice(0, 1), undefined],
    [['a'], ['a', 'b=', 'c'], /^b=: .*both sides/],
  ])('takes a plain change whole or not at all (%#)', (previous, wanted, warning) => {
    // On a refusal the sound `c` is lost along with `b=`, as the previous list comes back
    // untouched.
    expect(changePlainList(previous, wanted)).toEqual({
      keywords: warning ? previous : wanted,
      warnings: warning ? [expect.stringMatching(warning)] : [],
    })
  })

  it('leaves out only the bad entry for the assistant', () => {
    // The repeated pair stays twice here, unlike in the cleaning of a generated list.
    expect(changeAssistantList(['a=b', ' =c', 'a=b'])).toEqual({
      keywords: ['a = b', 'a = b'],
      warnings: [expect.stringMatching(/^=c: .*left side/)],
    })
  })
})

describe('generating', () => {
  function setUp(changes: Partial<OnboardingGenerationInput> = {}) {
    const input = reactive<OnboardingGenerationInput>({ ...INPUT, ...changes })
    const asked: Deferred<ReceivedContent>[] = []
    // `push` answers the new length, so the first call puts its promise at index 0 and the test
    // settles it as `asked[0]`.
    const ask = () => asked[asked.push(deferred()) - 1]!.promise
    return {
      input,
      asked,
      ...inScope(() =>
        useOnboardingKnowledgeGeneration(
          () => input,
          () => 'Sample.',
          ask,
        ),
      ),
    }
  }

  it('asks nothing when there is nothing to generate from', async () => {
    const { asked, generate, state, trialText } = setUp({ field: 'everyday', background: ' ' })
    expect([await generate(), asked, state.value, trialText.value]).toEqual([true, [], 'ready', 'Sample.'])
  })

  it.each(['an edit', 'another field'])('drops an answer that comes after %s', async (change) => {
    const { input, asked, generate, keywords, state } = setUp()
    const running = generate()
    if (change === 'an edit') keywords.value.push('mine')
    else input.field = 'finance'
    // The fake ignores the abort signal, so the late answer really arrives, and `generate` itself
    // has to drop it.
    asked[0]!.resolve(generated(['late']))
    expect(await running).toBe(false)
    expect([keywords.value, state.value]).toEqual(change === 'an edit' ? [['mine'], 'ready'] : [[], 'idle'])
  })

  it('goes on with stand-ins after a failure, and a retry keeps what the user wrote meanwhile', async () => {
    const { asked, generate, keywords, context, state } = setUp()
    const failing = generate()
    asked[0]!.reject(new Error('offline'))
    expect([await failing, state.value, context.value]).toEqual([true, 'error', 'I draft contracts.'])

    context.value = 'My own words.'
    // Without `true` the call would return at once, since the state is `error` and not `idle`.
    const retry = generate(true)
    asked[1]!.resolve(generated(['仲裁']))
    await retry
    expect([keywords.value, context.value, state.value]).toEqual([['仲裁'], 'My own words.', 'ready'])
  })

  it('converts generated terms to the chosen script, but not a list that was edited', async () => {
    const { input, asked, generate, keywords, result } = setUp()
    const running = generate()
    asked[0]!.resolve(generated(['责任 = liability']))
    await running
    // The terms are in traditional characters already, so this choice leaves them as they are; the
    // later one to simplified has something to convert.
    input.chineseScript = 'traditional'
    await expect.poll(() => keywords.value).toEqual(['責任 = liability'])

    keywords.value = [...keywords.value, 'mine']
    input.chineseScript = 'simplified'
    await expect.poll(() => result.value?.keywords.value).toEqual(['责任 = liability'])
    expect(keywords.value).toEqual(['責任 = liability', 'mine'])
  })
})
