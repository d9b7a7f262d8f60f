/** Resolves the launch before every start and resume, and keeps what came of it in the store's fields. */
import { toValue, type MaybeRefOrGetter } from 'vue'
import { answerOr } from '@shared/util/time'
import { outcomeOf } from '@/core/http'
import { AUTO_LANGUAGE } from '../catalogue/languageCodes'
import { getSpeechShareModel } from '../catalogue/modelChoice'
import {
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  resolveTranslationMode,
  toBaseModelCode,
} from '../catalogue/modelInfo'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { refreshProductTtsCatalog } from '../speech/productCatalog'
import { requireSpeechShareRelease, splitPanelPair } from './modeFields'
import { clearSpeechShareOwnerEndpoints, setSpeechShareOwnerEndpoints } from './ownerEndpoints'
import {
  type RealtimeLaunchResolution,
  type RealtimeResolveRequest,
  resolveRealtimeLaunch,
  toLaunchResolution,
} from './askService'
import type { ModelSelectionSource, SelectionState } from '../selection/selectionState'

/**
 * What the resolver needs from its surroundings. The functions are called during the launch, so
 * they report the state of that moment and not of the resolver's creation.
 */
export interface RealtimeLaunchResolverOptions {
  readonly state: SelectionState
  readonly normalizedSpeechShareSourceLang: MaybeRefOrGetter<string>
  readonly normalizedSpeechShareAudienceTargetLangs: MaybeRefOrGetter<readonly string[]>
  /** The list that `start` sends as `transLangList`. */
  readonly transLangList: MaybeRefOrGetter<readonly string[]>
  getModelSelectionSource(): ModelSelectionSource
  /**
   * Called for the pair mode after the catalogues were waited for, and before the question reads
   * the selected model.
   */
  reconcileSelectionWithCatalog(): void
  getClientInstanceId(): string
  isLineLost(): boolean
  /** The workspace that the task runs in. */
  accountId(): string | number | null
  /** The voices of presentations belong to the speech feature. */
  refreshSpeechShareTtsCatalog(force: boolean): Promise<unknown>
}

/**
 * Reported in this order, each before the wait it names begins.
 */
export type LaunchStage = 'catalog_refresh' | 'launch_resolve'

/** What a start or resume goes on with. */
export type AppliedLaunch = Omit<RealtimeLaunchResolution, 'requestedPublicModelCode' | 'meta'>

/**
 * One-way has no mode of its own here: it counts as a pair, and the question carries its real name
 * in the mode code.
 */
type LaunchMode = 'speech_share' | 'multi_target' | 'pair'

/** The catalogues at hand serve too, so a line that stands delays nothing for longer. */
const CATALOGUES_WITHIN_MS = 2000

/**
 * Keeps one counter for all launches of this resolver, so two resolvers over the same state
 * wouldn't know of each other's launches.
 */
export function createRealtimeLaunchResolver(options: RealtimeLaunchResolverOptions) {
  const { state } = options
  // Number of the newest launch; an older one compares itself with it before it writes to the
  // store.
  let latest = 0

  // The presentation switch comes first, because the local mode keeps a value of its own while a
  // presentation is on.
  function currentMode(): LaunchMode {
    if (state.speechShareModeEnabled.value) return 'speech_share'
    return state.localTranslationMode.value === 'multi_target' ? 'multi_target' : 'pair'
  }

  /** The catalogues decide which model may be asked for, so they come first. */
  async function refreshCatalogues(mode: LaunchMode): Promise<void> {
    // A function and not a list, so that the requests start when it is called; a presentation has
    // to hold them back until the models are there.
    const refreshVoices = () => [options.refreshSpeechShareTtsCatalog(true), refreshProductTtsCatalog(true)]
    // A disabled release stops this before any request, and a failed model catalogue stops it
    // before the voices. Voices that fail are let pass by the settled wait.
    if (mode === 'speech_share') {
      requireSpeechShareRelease()
      await refreshRealtimeCatalog()
      await Promise.allSettled(refreshVoices())
    } else if (mode === 'multi_target') {
      // Everything starts at once, and a failure of one doesn't cut short the wait for the others.
      await Promise.allSettled([refreshRealtimeCatalog(), ...refreshVoices()])
    } else {
      await Promise.all([refreshRealtimeCatalog(), refreshProductTtsCatalog(true)])
    }
  }

  // Reads the store at the moment of asking, so it has to run after the selection was reconciled.
  // Lists are copied, so later changes in the store don't reach a question under way.
  function buildRequest(mode: LaunchMode, taskId: string | number | null): RealtimeResolveRequest {
    // Spreading false adds nothing, so without a task the question has no task field at all rather
    // than a null one.
    const common = {
      modelSelectionSource: options.getModelSelectionSource(),
      ...(taskId !== null && { taskId: String(taskId) }),
    }
    if (mode === 'pair') {
      // "en-zh" gives the source "en" and the targets ["zh"]. Without a panel the source is empty
      // and the list of targets is too.
      const { source, target } = splitPanelPair(state.channelInfoList.value[0]?.langPair ?? '')
      const model = state.selectedModel.value
      return {
        modeCode: state.localTranslationMode.value,
        transLangList: [...toValue(options.transLangList)],
        sourceLang: source,
        targetLangs: target ? [target] : [],
        preferredPublicModelCode: toBaseModelCode(model),
        translationMode: resolveTranslationMode(model, state.translationMode.value),
        ...common,
      }
    }
    // Presentations and the multi-target mode share their model and language fields; they differ
    // in the source, the flag and the client's id.
    const model = getSpeechShareModel(state.speechShareModelCode.value).publicModelCode
    const isPresentation = mode === 'speech_share'
    return {
      modeCode: 'multi_target',
      transLangList: [...toValue(options.transLangList)],
      sourceLang: isPresentation ? toValue(options.normalizedSpeechShareSourceLang) : AUTO_LANGUAGE,
      targetLangs: [...toValue(options.normalizedSpeechShareAudienceTargetLangs)],
      speechShareMode: isPresentation,
      preferredPublicModelCode: model,
      translationMode: getSpeechShareTranslationMode(model),
      ...(isPresentation && { clientInstanceId: options.getClientInstanceId() }),
      ...common,
    }
  }

  // Puts the store back to what is known without the service: no active model, the catalogue's
  // path for the model asked for and no full address. Presentations drop their owner endpoints,
  // the other modes the record of the last launch.
  function resetLaunch(mode: LaunchMode, askedModel: string): void {
    state.activeModelCode.value = null
    state.resolvedWsEndpoint.value = getModelWsEndpoint(askedModel)
    state.resolvedWsUrl.value = ''
    if (mode === 'speech_share') clearSpeechShareOwnerEndpoints()
    else state.lastResolvedLaunchMeta.value = null
    if (mode !== 'pair') state.speechShareModelCode.value = askedModel
  }

  /**
   * `owns` tells whether the start or resume that asked is still wanted. A launch that comes too late
   * is handed back without touching the store, where a newer one may be at work.
   */
  async function resolveRealtimeLaunchConfig(
    taskId: string | number | null,
    onStage: (stage: LaunchStage) => void = () => {},
    owns: () => boolean = () => true,
  ): Promise<AppliedLaunch> {
    // Taking a number makes every earlier launch outdated: if launch 2 starts while launch 1 still
    // waits, launch 1 finds 1 against 2 and leaves the store alone.
    const attempt = ++latest
    // A function, because the answer can change during each wait; it has to be asked right before
    // writing.
    const isCurrent = (): boolean => attempt === latest && owns()
    // Read once, so that the catalogues, the question and a reset after failure all belong to the
    // same mode even if the person switches meanwhile.
    const mode = currentMode()
    onStage('catalog_refresh')
    await answerOr(CATALOGUES_WITHIN_MS, refreshCatalogues(mode), undefined)
    // The catalogue may have dropped the chosen model, so the selection is corrected before the
    // question is built from it.
    if (mode === 'pair') options.reconcileSelectionWithCatalog()
    onStage('launch_resolve')
    const question = buildRequest(mode, taskId)
    const askedModel = question.preferredPublicModelCode
    let launch: RealtimeLaunchResolution
    try {
      // The conversion stands inside the try as well, so a refused address is handled like a
      // failed request and resets the store.
      launch = toLaunchResolution(
        {
          modelCode: askedModel,
          translationMode: question.translationMode ?? '',
          selectionSource: question.modelSelectionSource,
        },
        await resolveRealtimeLaunch(question, options.isLineLost(), options.accountId()),
      )
    } catch (error) {
      // The service may not offer what the catalogue at hand does.
      const newest = refreshRealtimeCatalog({ mayBeShared: outcomeOf(error) !== 'refused' })
      // The wait comes before the reset, so that the reset can read the path from the newer
      // catalogue. It is bounded, and the original error follows in any case.
      await answerOr(CATALOGUES_WITHIN_MS, newest, undefined)
      if (isCurrent()) resetLaunch(mode, askedModel)
      throw error
    }
    return isCurrent() ? applyRuntimeLaunchResolution(launch) : toApplied(launch)
  }

  /** What the service has chosen holds for this task alone: the next one asks for the person's own model again. */
  function applyRuntimeLaunchResolution(launch: RealtimeLaunchResolution): AppliedLaunch {
    if (state.speechShareModeEnabled.value) {
      // A presentation needs both the owner's address and the socket. This is checked before the
      // first field is written, so a launch that lacks one never lands in the store by half.
      if (!launch.ownerApiBaseUrl || !launch.wsUrl) {
        clearSpeechShareOwnerEndpoints()
        throw new Error('Speech-share owner resolve did not return complete owner endpoints')
      }
      setSpeechShareOwnerEndpoints({
        apiBaseUrl: launch.ownerApiBaseUrl,
        wsBaseUrl: launch.wsUrl,
        wsEndpoint: launch.wsEndpoint,
      })
    }
    state.resolvedWsEndpoint.value = launch.wsEndpoint
    // The store marks a missing address with an empty text, which also wipes the address of an
    // earlier launch.
    state.resolvedWsUrl.value = launch.wsUrl ?? ''
    state.activeModelCode.value = launch.resolvedPublicModelCode
    state.translationMode.value = launch.translationMode
    state.lastResolvedLaunchMeta.value = launch.meta
    return toApplied(launch)
  }

  return { resolveRealtimeLaunchConfig, applyRuntimeLaunchResolution }
}

/**
 * Leaves out the requested model and the record, which are for the store and not for a start or
 * resume.
 */
function toApplied(launch: RealtimeLaunchResolution): AppliedLaunch {
  const { wsEndpoint, wsUrl, ownerApiBaseUrl, launchToken, resolvedPublicModelCode, translationMode } = launch
  return {
    wsEndpoint,
    wsUrl,
    ownerApiBaseUrl,
    launchToken,
    resolvedPublicModelCode,
    translationMode,
    fallbackFrom: launch.fallbackFrom,
    reason: launch.reason,
  }
}
