/** Where the desktop onboarding stands and what has been answered so far. */
import { computed, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import {
  adoptGeneratedKeywords,
  isSameList,
  type OnboardingKnowledge,
  ownKeywords,
} from '../../knowledge/keywords'

/**
 * The order is the route: `neighbour` finds the step before or after by index, so moving an entry
 * changes what Next and Back do.
 */
export const DESKTOP_ONBOARDING_STEPS = [
  'feature',
  'permissions',
  'microphone',
  'speaker',
  'scenario',
  'languages',
  'field',
  'generating',
  'glossary',
  'translation',
  'complete',
] as const
export type DesktopStep = (typeof DESKTOP_ONBOARDING_STEPS)[number]

/** The other two fill the window and show no progress. */
export const DESKTOP_ONBOARDING_PROGRESS_STEPS: readonly DesktopStep[] = DESKTOP_ONBOARDING_STEPS.filter(
  (step) => step !== 'feature' && step !== 'generating',
)

/**
 * Narrows text from outside, such as an initial step, to a step that exists.
 */
export const isDesktopStep = (value: unknown): value is DesktopStep =>
  DESKTOP_ONBOARDING_STEPS.some((step) => step === value)

export type Scenario = '' | 'in-person' | 'meetings'
export type PermissionKind = 'microphone' | 'system'
export type PermissionState = 'pending' | 'granted' | 'denied' | 'unavailable'
export type PermissionStage = PermissionKind | 'complete'
export type GenerationRequest = Record<'field' | 'context' | 'source' | 'target', string>

export interface DesktopOnboardingServices {
  requestPermission(kind: PermissionKind): Promise<PermissionState>
  /** Fails when it is aborted. */
  generate(request: GenerationRequest, signal: AbortSignal): Promise<OnboardingKnowledge>
}

/**
 * Watchers run within the assignment itself. Batched, they would miss a step that is left and
 * entered again in one go, and the check for `translation` would see a later step than the one on
 * which the answer changed.
 */
const SYNC = { flush: 'sync' } as const

/**
 * Past either end the lookup gives undefined and the step itself is returned, so `complete` plus 1
 * stays `complete`.
 */
const neighbour = (step: DesktopStep, by: 1 | -1): DesktopStep =>
  DESKTOP_ONBOARDING_STEPS[DESKTOP_ONBOARDING_STEPS.indexOf(step) + by] ?? step

function createAnswers(step: DesktopStep) {
  return {
    step: ref(step),
    scenario: ref<Scenario>(''),
    source: ref('en'),
    target: ref('ja'),
    field: ref(''),
    /** What the user typed about themselves. */
    context: ref(''),
    keywords: ref<string[]>([]),
    /** Not a keyword yet. */
    typedKeyword: ref(''),
    generatedContext: ref(''),
    /** As last generated, for resetting and for telling whether the user has edited. */
    original: ref<OnboardingKnowledge>({ keywords: [], context: '' }),
    generationFailed: ref(false),
    translationReturnStep: ref<'field' | 'glossary'>('field'),
  }
}
type Answers = ReturnType<typeof createAnswers>

/** What was generated belongs to the answers that it came from; what the user wrote stays. */
function dropGenerated({ keywords, generatedContext, original }: Answers): void {
  // `original` tells generated from own words, so it must be read here and for the context before
  // the last line empties it.
  keywords.value = ownKeywords(keywords.value, original.value.keywords)
  if (generatedContext.value === original.value.context) generatedContext.value = ''
  original.value = { keywords: [], context: '' }
}

function createPermissions(services: DesktopOnboardingServices, requireSystem: boolean) {
  const states = { microphone: ref<PermissionState>('pending'), system: ref<PermissionState>('pending') }
  const requesting = ref(false)
  // The microphone comes first. Where system sound isn't required, its grant alone makes the stage
  // `complete`.
  const permissionStage = computed<PermissionStage>(() => {
    if (states.microphone.value !== 'granted') return 'microphone'
    return requireSystem && states.system.value !== 'granted' ? 'system' : 'complete'
  })

  async function requestPermission(kind: PermissionKind): Promise<void> {
    // One request at a time, and just for the kind whose turn it is. After a refusal the stage
    // stays put, so the same kind can be asked for again.
    if (requesting.value || kind !== permissionStage.value) return
    requesting.value = true
    try {
      states[kind].value = await services.requestPermission(kind)
    } catch {
      states[kind].value = 'unavailable'
    } finally {
      requesting.value = false
    }
  }

  return { ...states, requesting: readonly(requesting), permissionStage, requestPermission }
}

function createGeneration(services: DesktopOnboardingServices, answers: Answers) {
  const { step, field, context, source, target, keywords, generatedContext, original } = answers
  const generating = ref(false)
  // Set while a generation is under way, and cleared once it has settled or been aborted.
  let running: AbortController | undefined

  /** The flag drops at once: the next generation must not wait for this one's service to notice. */
  function abort(): void {
    running?.abort()
    running = undefined
    generating.value = false
  }

  const isListEdited = (): boolean => !isSameList(keywords.value, original.value.keywords)
  const isContextEdited = (): boolean => generatedContext.value !== original.value.context

  // Everything here is measured against the old `original`, so that is replaced last. Replaced
  // first, an untouched context would look edited and keep its old text.
  function accept(result: OnboardingKnowledge, isRetry = false): void {
    const previous = original.value.keywords
    keywords.value = adoptGeneratedKeywords(keywords.value, previous, result.keywords, isRetry)
    if (!isContextEdited()) generatedContext.value = result.context
    original.value = { keywords: [...result.keywords], context: result.context }
  }

  async function generate(): Promise<void> {
    // A second call while one is running is dropped, and so is a call without a field.
    if (generating.value || !field.value) return
    // Read before the wait. On `glossary` the user has a review in front of them, so a retry must
    // respect their edits.
    const isRetry = step.value === 'glossary'
    // This run keeps its own signal, as `running` may belong to a later generation by the time the
    // service answers.
    const { signal } = (running = new AbortController())
    generating.value = true
    // During a retry the notice of the earlier failure stays until the new result is known.
    if (!isRetry) answers.generationFailed.value = false
    const request = { field: field.value, context: context.value, source: source.value, target: target.value }
    // The review says that it failed and offers the retry.
    const result = await services.generate(request, signal).catch(() => null)
    // After an abort, `generating` and `running` may already describe the next generation, so
    // nothing may be written here.
    if (signal.aborted) return
    // The step change below triggers `abort()`, which must not fire the signal of a request that
    // has finished.
    running = undefined
    // What the same answers have brought before outlasts a failure.
    const hasEarlier = original.value.keywords.length > 0 || original.value.context !== ''
    if (result) accept(result, isRetry)
    else if (!isRetry && !hasEarlier) accept({ keywords: [], context: context.value.trim() })
    answers.generationFailed.value = !result
    generating.value = false
    // Set directly, not through `go`, so `generating` isn't put in the history and Back from the
    // review leads to `field`.
    step.value = 'glossary'
  }

  const hasEdits = (): boolean => isListEdited() || isContextEdited()
  return { generating: readonly(generating), generate, hasEdits, abort }
}

/**
 * Must run inside an effect scope, whose end stops the watchers and aborts a running generation.
 * An unknown initial step falls back to `feature`.
 */
export function desktopOnboardingSteps(
  services: DesktopOnboardingServices,
  initialStep?: string,
  requireSystemPermission = true,
) {
  const answers = createAnswers(isDesktopStep(initialStep) ? initialStep : 'feature')
  const { step, translationReturnStep } = answers
  const permissions = createPermissions(services, requireSystemPermission)
  // `abort` is kept out of the returned object; callers stop a generation by leaving its step.
  const { abort, ...generation } = createGeneration(services, answers)
  // The steps left through `go`, latest last.
  const history: DesktopStep[] = []

  function go(destination: DesktopStep): void {
    // Recording a move to the same step would cost the user a Back press that changes nothing.
    if (destination === step.value) return
    history.push(step.value)
    step.value = destination
  }

  function next(): void {
    if (step.value === 'permissions' && permissions.permissionStage.value !== 'complete') return
    go(neighbour(step.value, 1))
  }

  function back(): void {
    // The entry is popped even when the trial's return step takes precedence, or it would come up
    // again on the next press. With an empty history, as after opening midway, the step before in
    // the list is used.
    const previous = history.pop() ?? neighbour(step.value, -1)
    const wanted = step.value === 'translation' ? translationReturnStep.value : previous
    // Returning to `generating` would start a new request at once, so Back lands on the question
    // before it.
    step.value = wanted === 'generating' ? 'field' : wanted
    // A skipped generation leaves `field` behind, and the next press would go nowhere.
    if (history.at(-1) === step.value) history.pop()
  }

  watch(
    step,
    (current, previous) => {
      // Entered from anywhere else, the trial keeps the return step it had.
      if (current === 'translation') {
        if (previous === 'glossary') translationReturnStep.value = 'glossary'
        if (previous === 'generating' || previous === 'field') translationReturnStep.value = 'field'
      }
      // Any change of step ends the running generation. This has to come before the new one
      // starts, or it would abort that one.
      abort()
      if (current === 'generating') void generation.generate()
    },
    { ...SYNC, immediate: true },
  )
  // By the trial the user has reviewed all of it, and nothing would be generated in its place.
  watch(
    [answers.source, answers.target, answers.field, answers.context],
    () => step.value === 'translation' || dropGenerated(answers),
    SYNC,
  )
  onScopeDispose(abort)

  // `reactive` unwraps the refs, so callers read and assign plain properties and the watchers
  // above still notice. For `feature` and `generating`, which are not among the progress steps,
  // `progress` is raised from 0 to 1.
  return reactive({
    ...answers,
    ...permissions,
    ...generation,
    progress: computed(() => Math.max(1, DESKTOP_ONBOARDING_PROGRESS_STEPS.indexOf(step.value) + 1)),
    progressTotal: DESKTOP_ONBOARDING_PROGRESS_STEPS.length,
    dropGenerated: () => dropGenerated(answers),
    go,
    next,
    back,
  })
}

export type DesktopSteps = ReturnType<typeof desktopOnboardingSteps>
