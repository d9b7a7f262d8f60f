/** The models that can be chosen for a mode and its languages. */
import {
  getModelCandidates,
  getModelDisplayName,
  isModelAvailable,
  normalizeModelCode,
  normalizeTranslationMode,
} from '@/realtime/catalogue'
import { describeModel, getBuiltInModelName } from './modelTiers'

/** A model as the host of the chooser offers it. */
export interface OfferedModel {
  readonly id: string
  readonly translationMode?: string
  readonly name?: string
  readonly description?: string
}

export interface ModelOption {
  /** Public model code. */
  readonly id: string
  readonly optionKey: string
  readonly translationMode: string
  readonly name: string
  readonly description: string
}

export interface ModelQuestion {
  readonly modeCode: string
  readonly srcLang: string
  readonly targetLangs: readonly string[]
  /** Only these, in the catalogue's order; null offers whatever serves the languages. */
  readonly offered: readonly OfferedModel[] | null
}

function toOption(code: string, offered: OfferedModel): ModelOption {
  const translationMode = offered.translationMode ?? 'native'
  return {
    id: code,
    optionKey: `${code}:${translationMode}`,
    translationMode,
    name: getModelDisplayName(code) || offered.name || getBuiltInModelName(code) || code,
    description: offered.description ?? describeModel(code),
  }
}

export function buildModelOptions({ modeCode, srcLang, targetLangs, offered }: ModelQuestion): ModelOption[] {
  const candidates = getModelCandidates(modeCode, srcLang, targetLangs)
  const options = (offered ?? candidates.map((id): OfferedModel => ({ id })))
    .map((one) => toOption(normalizeModelCode(one.id), one))
    .filter(({ id }) => candidates.includes(id) && isModelAvailable(id))
    .sort((a, b) => candidates.indexOf(a.id) - candidates.indexOf(b.id))
  return options.filter((one, at) => options.findIndex(({ optionKey }) => optionKey === one.optionKey) === at)
}

/** The chosen option, else the same model in another way, else the first. */
export function findCurrentOption(
  options: readonly ModelOption[],
  model: string,
  translationMode: string,
): ModelOption | undefined {
  const sameModel = options.filter(({ id }) => id === normalizeModelCode(model))
  const wanted = normalizeTranslationMode(translationMode)
  return sameModel.find((option) => option.translationMode === wanted) ?? sameModel[0] ?? options[0]
}
