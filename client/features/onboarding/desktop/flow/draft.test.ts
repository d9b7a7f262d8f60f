/*
 * Restores stored drafts into a real step machine with preview services and compares what a new
 * snapshot says. Whole, outdated and malformed drafts go through the same path, so the table shows
 * what survives and what falls back. A second group changes the Chinese script after restoring, to
 * see that generated keywords are converted and edited ones are left as they are.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import type { Fields } from '@shared/util/record'
import type { ChineseScript } from '../../content/languages'
import { restoreDraft, snapshotDraft } from './draft'
import { createGeneratedParts } from './generatedParts'
import { createDesktopOnboardingPreviewAdapter } from './previewAdapter'
import { desktopOnboardingSteps } from './stepMachine'

const part = <Value>(value: Value) => ({ value, source: 'ai' })
/**
 * The keywords equal those in `original` and so count as unedited, while `generatedContext`
 * differs from the original context and stands for an edit.
 */
const REVIEWED = {
  step: 'glossary',
  scenario: 'meetings',
  source: 'en',
  target: 'zh',
  field: 'technology',
  context: 'I build pumps.',
  keywords: ['latency = 延迟'],
  typedKeyword: 'jit',
  generatedContext: 'Edited.',
  trialText: 'Hello.',
  translationReturnStep: 'glossary',
  generation: {
    result: { keywords: part(['latency = 延迟']), context: part('Software.'), trialText: part('Hello.') },
    original: { keywords: ['latency = 延迟'], context: 'Software.' },
    failed: false,
  },
}

function restore(draft: Fields) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return scope.run(() => {
    const script = ref<ChineseScript>('simplified')
    const steps = desktopOnboardingSteps(createDesktopOnboardingPreviewAdapter('ready'))
    const generated = createGeneratedParts(script)
    // Follows before the draft is restored, so the watchers that empty the result on a new answer
    // are already at work. A restore in the wrong order would lose the generation here.
    generated.follow(steps)
    const parts = {
      steps,
      generated,
      trial: { sources: { microphone: true, system: false }, configureSources: async () => undefined },
      autoStart: { trialVisited: ref(false), cancelAutoStart: () => undefined },
    }
    restoreDraft(draft, parts)
    return { script, steps, snapshot: () => snapshotDraft(parts) }
  })!
}

// Only the fields in the third column are compared. In the last row the keyword `a` survives
// alone, and one keyword is enough to make the return step `glossary`.
it.each<[string, Fields, Fields]>([
  ['a whole draft', REVIEWED, REVIEWED],
  [
    'an unknown language, and nothing else is lost',
    { ...REVIEWED, target: 'xx' },
    { ...REVIEWED, target: 'ja' },
  ],
  ['Japanese without its target', { source: 'ja', target: 'xx' }, { source: 'ja', target: 'en' }],
  [
    'an older form',
    { step: 'computer', trialText: [' ', 'Second.'] },
    { step: 'complete', trialText: 'Second.' },
  ],
  [
    'values of the wrong kind',
    { step: 7, scenario: 'moon', context: {}, keywords: ['a', 1], generation: 'x', audioSources: [] },
    { step: 'feature', scenario: '', context: '', keywords: ['a'], translationReturnStep: 'glossary' },
  ],
])('restores %s', (_, draft, expected) => {
  expect(restore(draft).snapshot()).toMatchObject(expected)
})

it.each([
  ['converts generated keywords', REVIEWED.keywords, ['latency = 延遲']],
  ['leaves edited keywords', ['lag = 延迟'], ['lag = 延迟']],
])('%s when the Chinese script changes', async (_, keywords, expected) => {
  const { script, steps } = restore({ ...REVIEWED, keywords })
  script.value = 'traditional'
  // Waits for `original` because it changes in both rows and is set after the keywords, so the
  // comparison below sees the finished conversion. The scripts have to be loaded first, hence the
  // long limit.
  await vi.waitFor(() => expect(steps.original.keywords).toEqual(['latency = 延遲']), { timeout: 20_000 })
  expect(steps.keywords).toEqual(expected)
})
