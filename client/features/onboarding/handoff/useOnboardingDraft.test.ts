/*
 * Mounts a small flow on a draft that is already in storage, then checks what the flow is given
 * and what is written back. The draft is restored just before the mount, and from then on each
 * change is saved synchronously, so a test can read storage right after it sets a ref.
 */
import { expect, it, onTestFinished } from 'vitest'
import { createApp, ref } from 'vue'
import type { Fields } from '@shared/util/record'
import type { ChineseScript } from '../content/languages'
import { useOnboardingDraft } from './useOnboardingDraft'

const stored = (): Fields | null => JSON.parse(localStorage.getItem('draft') ?? 'null')

/**
 * A string is stored as it stands, which lets a test supply broken JSON; anything else is
 * serialised first.
 */
function mountFlow(draft: unknown) {
  localStorage.setItem('draft', typeof draft === 'string' ? draft : JSON.stringify(draft))
  const flow = { step: ref('intro'), keywords: ref<string[]>([]), context: ref('') }
  const chineseScript = ref<ChineseScript | null>(null)
  const reviewedPairs = ref<Fields>({})
  const applied: Fields[] = []
  let remove!: () => void
  const app = createApp({
    setup() {
      const snapshot = () => ({ step: flow.step.value, keywords: flow.keywords.value })
      const apply = (restored: Fields): void => void applied.push(restored)
      remove = useOnboardingDraft({
        key: 'draft',
        enabled: () => true,
        snapshot,
        apply,
        chineseScript,
        reviewedPairs,
        ...flow,
      })
      // A change before the restore must not overwrite the draft.
      flow.step.value = 'feature'
      return () => null
    },
  })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  return { ...flow, chineseScript, applied, remove }
}

// The three drafts are JSON without a record, or no JSON at all, so nothing is applied.
it.each(['null', '7', '{"step":'])(
  'starts afresh on the draft %s, and saves until it is removed',
  (draft) => {
    const { applied, step, remove } = mountFlow(draft)
    step.value = 'languages'
    expect([applied, stored()?.step]).toEqual([[], 'languages'])
    remove()
    // Removing also ends the saving. Otherwise this change would write the draft again.
    step.value = 'complete'
    expect(stored()).toBeNull()
  },
)

// The alias zh-TW becomes zh and implies the traditional script, as the draft names no script
// itself.
it('reads Traditional Chinese as a script, and resumes no generation', () => {
  const { applied, chineseScript } = mountFlow({ step: 'generating', source: 'zh-TW', target: 'en' })
  expect([applied, chineseScript.value]).toEqual([
    [{ step: 'field', source: 'zh', target: 'en' }],
    'traditional',
  ])
})

// Both languages come down to zh, so the pair has to be chosen again. Of the knowledge only the
// keywords differ from what was generated, so they alone are held back as edits.
it('carries edited keywords through a new choice of languages, once', () => {
  const { applied, step, keywords, context } = mountFlow({
    step: 'translation',
    source: 'zh',
    target: 'zh-Hant',
    keywords: ['mine'],
    generatedContext: 'Generated.',
    generation: { original: { keywords: ['generated'], context: 'Generated.' } },
  })
  expect(applied[0]).toMatchObject({ step: 'languages', source: 'zh' })
  keywords.value = ['fresh']
  context.value = 'Fresh.'
  // Reaching the glossary puts the edits back and forgets them. The context had no edit, so the
  // fresh one stays.
  step.value = 'glossary'
  expect([keywords.value, context.value]).toEqual([['mine'], 'Fresh.'])
  // A second restore would bring "mine" back here; the empty list has to be saved as it is.
  keywords.value = []
  expect(stored()).toMatchObject({ step: 'glossary', keywords: [], chineseScript: 'traditional' })
})
