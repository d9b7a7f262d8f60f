/** Public model codes, and the engine names and older identifiers that fold onto them. */
import { toText } from './languageCodes'

export const DEFAULT_MODEL_CODE = '1.1'

const IDENTIFIERS: Readonly<Record<string, string>> = {
  '1.0': 'gummy rovuze-1.0 gummy-realtime-v1 1.0',
  '1.1': 'soniox rovuze-1.1 1.1a 1.1',
  '1.1C': 'soniox-asr-only rovuze-1.1c 1.1c',
  '1.1B': 'qwen_asr_flash qwen3-asr-flash qwen3-asr-flash-realtime 1.1b',
  '1.1B2': 'fun-asr fun-asr-realtime fun-asr-realtime-2026-02-28 1.1b2',
  'doubao-2.0-realtime-asr': 'doubao_2_realtime_asr doubao-2.0 doubao-2.0-realtime-asr',
  '1.1D': 'gladia gladia-asr gladia-realtime-asr solaria-1 1.1d',
  '1.1E':
    'speechmatics speechmatics-asr speechmatics-realtime-asr speechmatics-enhanced speechmatics-standard 1.1e',
  '1.1F':
    'assemblyai assemblyai-asr assemblyai-realtime-asr u3-rt-pro whisper-rt universal-3-pro-streaming 1.1f',
  '1.1G': 'elevenlabs elevenlabs-asr elevenlabs-realtime-asr scribe_v2_realtime scribe-v2-realtime 1.1g',
  '1.1H': 'pulse pulse-asr pulse-realtime-asr pulse-stt smallest-pulse 1.1h',
  '1.1I':
    'deepgram deepgram-asr deepgram-realtime-asr nova-3 nova-3-multilingual deepgram-nova-3 deepgram-nova-3-multilingual 1.1i',
}

const CODE_BY_IDENTIFIER: ReadonlyMap<string, string> = new Map(
  Object.entries(IDENTIFIERS).flatMap(([code, names]) =>
    names.split(' ').map((name): [string, string] => [name, code]),
  ),
)

/** The public code for anything that names a model. Codes unknown here are the service's and pass unchanged. */
export function normalizeModelCode(value: unknown): string {
  const text = toText(value)
  return text ? (CODE_BY_IDENTIFIER.get(text.toLowerCase()) ?? text) : DEFAULT_MODEL_CODE
}

/** The model chooser's values are the public codes themselves. */
export const getModelId = normalizeModelCode
export const getModelCodeFromId = normalizeModelCode
