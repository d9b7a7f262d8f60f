/** Joins the steps with the devices, the service, the trial and the draft, for all screens of the flow. */
import { computed, inject, type InjectionKey, provide, reactive, toRef } from 'vue'
import { isDesktop } from '@/core/platform'
import { getCurrentLocale, t } from '@/locales'
import { providePanelChineseScriptOverride, resolveChineseScript } from '@/features/transcript'
import { getPairInUse, saveOnboardingLanguagePreference } from '../../handoff/languagePreference'
import { useOnboardingDraft } from '../../handoff/useOnboardingDraft'
import { ONBOARDING_KEY } from '../../storageKeys'
import { useOnboardingLanguageChange } from '../../trial/useOnboardingLanguageChange'
import { useOnboardingTrial } from '../../trial/useOnboardingTrial'
import { useTrialAutoStart } from '../../trial/useTrialAutoStart'
import { createCapturePermissions } from '../devices/permissions'
import { restoreDraft, snapshotDraft } from './draft'
import { createGeneratedParts } from './generatedParts'
import { createNavigation } from './navigation'
import { createDesktopOnboardingPreviewAdapter } from './previewAdapter'
import { desktopOnboardingSteps, type DesktopSteps } from './stepMachine'
import { useEnding } from './useEnding'

export interface DesktopFlowOptions {
  initialStep?: string | undefined
  /** Any text makes the flow a preview, which touches no device and stores nothing. */
  state?: string | undefined
  /**
   * Starts from the language pair in use instead of the defaults.
   */
  replay?: boolean | undefined
}

const previewKeywords = (): string[] => [
  t('onboarding.glossary.keywordUserLifecycle'),
  'MAU',
  t('onboarding.glossary.keywordPrivateTraffic'),
  'DAU',
  t('onboarding.glossary.keywordLowFrequency'),
  'MVP',
  t('onboarding.glossary.keywordClosedLoop'),
]

/**
 * Copies the list, so what the trial or the ending receives doesn't change with later edits on the
 * screens.
 */
const knowledgeOf = (steps: DesktopSteps) => ({
  keywords: [...steps.keywords],
  context: steps.generatedContext,
})

function useTrialOf(steps: DesktopSteps, isPreview: boolean, replay: boolean) {
  // Two conditions on purpose: a preview shows the trial step and lets its languages be changed,
  // but `active` stays false there, for the trial and its automatic start alike.
  const isShown = (): boolean => steps.step === 'translation'
  const active = (): boolean => !isPreview && isShown()
  const trial = reactive(
    useOnboardingTrial({
      active,
      // Passed as functions, so the trial reads the answers as they are when it needs them, not as
      // they were at setup.
      source: () => steps.source,
      target: () => steps.target,
      knowledge: () => knowledgeOf(steps),
      preview: () => isPreview,
      replay,
    }),
  )
  const autoStart = useTrialAutoStart({ active, start: trial.start })
  const { change: changeTrialLanguages } = useOnboardingLanguageChange({
    source: toRef(steps, 'source'),
    target: toRef(steps, 'target'),
    active: isShown,
    state: () => trial.state,
    pause: trial.pause,
    cancelAutoStart: autoStart.cancelAutoStart,
  })
  return { trial, autoStart, changeTrialLanguages }
}

/**
 * The order matters: the steps need the services, the trial needs the steps, the draft needs steps
 * and trial together, and the ending needs the trial's `finishExperiment` and the draft's remover.
 */
function createFlow(
  { initialStep, state, replay = false }: DesktopFlowOptions,
  onComplete: (startPostLogin?: boolean) => void,
) {
  // An empty `state` counts as none and gives the real flow.
  const isPreview = Boolean(state)
  // A preview goes through the system sound stage on any platform; a real flow does so on the
  // desktop alone.
  const requireSystemPermission = isPreview || isDesktop()
  const chineseScript = providePanelChineseScriptOverride()
  const script = computed(() => resolveChineseScript(chineseScript.value, getCurrentLocale()))
  const generated = createGeneratedParts(script)
  const { request: requestPermission, microphoneTrouble } = createCapturePermissions()
  // The step machine sees the same two methods either way and can't tell a preview from the real
  // services.
  const services = state
    ? createDesktopOnboardingPreviewAdapter(state, previewKeywords)
    : { requestPermission, generate: generated.generate }
  const steps = desktopOnboardingSteps(services, initialStep, requireSystemPermission)
  generated.follow(steps)
  // Assigned through the reactive object, so it reaches the refs and their watchers. It replaces
  // the initial pair, 'en' and 'ja'.
  if (replay) Object.assign(steps, getPairInUse())

  const parts = { steps, generated, ...useTrialOf(steps, isPreview, replay) }
  const removeDraft = useOnboardingDraft({
    key: ONBOARDING_KEY.DESKTOP_DRAFT,
    // False also for a flow opened at a named step, which a stored draft could otherwise move
    // elsewhere. A replay by itself doesn't turn it off.
    enabled: () => !isPreview && !initialStep,
    snapshot: () => snapshotDraft(parts),
    apply: (draft) => restoreDraft(draft, parts),
    chineseScript,
    keywords: toRef(steps, 'keywords'),
    context: toRef(steps, 'generatedContext'),
    reviewedPairs: toRef(parts.trial, 'reviewedPairs'),
  })
  saveOnboardingLanguagePreference({
    step: () => steps.step,
    source: () => steps.source,
    target: () => steps.target,
    isPreview: () => isPreview,
    isReplay: replay,
    chineseScript,
  })
  const ending = useEnding({
    isPreview,
    // Read when an ending asks for it, so the last edits are included.
    knowledge: () => knowledgeOf(steps),
    finishTrial: parts.trial.finishExperiment,
    // All ways out of the flow end here. The draft goes first, before the caller is told that the
    // flow is over.
    complete(startPostLogin) {
      removeDraft()
      onComplete(startPostLogin)
    },
  })
  const navigation = createNavigation(steps, generated, ending, isPreview)
  return { ...parts, isPreview, requireSystemPermission, microphoneTrouble, ending, navigation }
}

export type DesktopFlow = ReturnType<typeof createFlow>

/**
 * Not exported, so the two functions below are the way to provide and to reach the flow.
 */
const FLOW: InjectionKey<DesktopFlow> = Symbol('desktopOnboarding')

/**
 * Call it during a component's setup, as `provide` requires; the components below it then share
 * this one flow.
 */
export function provideDesktopFlow(...args: Parameters<typeof createFlow>): DesktopFlow {
  const flow = createFlow(...args)
  provide(FLOW, flow)
  return flow
}

/**
 * Valid only beneath a component that has called `provideDesktopFlow`. Elsewhere `inject` gives
 * undefined, which the assertion hides until the first access.
 */
export const useDesktopFlow = (): DesktopFlow => inject(FLOW)!
