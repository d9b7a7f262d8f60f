/** The models that the client knows by itself, before the service has published any. */
import { productNameIn } from '@shared/productName'
import type {
  AiAssistantCapability,
  LocalizedText,
  RealtimeModelEntry,
  SpeechShareModelEntry,
} from './catalog'
import { DEFAULT_MAX_TARGET_LANGS } from './catalog'
import { REALTIME_V11B2_LANGUAGES, REALTIME_V11_LANGUAGES } from './languageLists'

/**
 * Only the built-in entry 1.0 uses this path. It has to replace the ASR path that model() fills
 * in.
 */
export const SPEECH_ENDPOINT = '/api/ws/speech'
/**
 * The path model() gives each entry, so an entry names a socket only when it differs.
 */
export const ASR_ENDPOINT = '/api/ws/asr'

/**
 * One object shared by all the entries that spread WITH_AI_ASSISTANT, so a change here reaches
 * each of them.
 */
export const FULL_AI_ASSISTANT_CAPABILITY: AiAssistantCapability = {
  supported: true,
  supportsKeywords: true,
  supportsContext: true,
}

/** Models with the AI assistant where the catalogue says nothing about it. */
export const BUILT_IN_AI_ASSISTANT_MODELS: readonly string[] = ['1.1', '1.1B2']

/**
 * Stricter than LocalizedText, which takes any set of locales: a built-in description that lacks
 * one of these five fails the type check.
 */
type Texts = Readonly<Record<'en-US' | 'zh-CN' | 'zh-TW' | 'ja-JP' | 'ko-KR', string>>

/**
 * For names that read the same in each language. It covers the same five locales as Texts, so
 * names and descriptions don't differ in what they cover.
 */
const sameName = (name: string): LocalizedText => ({
  'zh-CN': name,
  'zh-TW': name,
  'en-US': name,
  'ja-JP': name,
  'ko-KR': name,
})

/**
 * Fills in what the built-in entries have in common. Callers spread the result first and write
 * their exceptions after it, because the later key wins: 1.0 thus ends with SPEECH_ENDPOINT
 * although ASR_ENDPOINT is set here. Capabilities are left out on purpose of the type, where
 * absence means that the catalogue says nothing.
 */
function model(code: string, displayName: string, descriptions: Texts): RealtimeModelEntry {
  return {
    publicModelCode: code,
    displayName,
    displayNames: sameName(displayName),
    description: descriptions['en-US'],
    descriptions,
    wsEndpoint: ASR_ENDPOINT,
    visible: true,
    available: true,
  }
}

/** Models that carry the product's name write it in Chinese for Chinese readers, without a space. */
function ownModel(code: string, descriptions: Texts): RealtimeModelEntry {
  // The plain displayName and the locales other than Chinese use this form, with a space: code
  // 1.1C gives "Rovuze 1.1C".
  const name = `Rovuze ${code}`
  // The code follows the Chinese name directly. Both Chinese locales get this same string, and
  // they must come after the spread of sameName(name), which has already set them to the spaced
  // form.
  const chinese = `${productNameIn('zh')}${code}`
  return {
    ...model(code, name, descriptions),
    displayNames: { ...sameName(name), 'zh-CN': chinese, 'zh-TW': chinese },
  }
}

/**
 * Wrapped in the shape of an entry, so that spreading it adds the capabilities key whole. It would
 * replace capabilities set earlier in the same literal, not merge with them.
 */
const WITH_AI_ASSISTANT = { capabilities: { aiAssistant: FULL_AI_ASSISTANT_CAPABILITY } } as const

/**
 * Within an entry the order of keys matters: model() comes first, then what departs from it. So
 * 1.1B2 keeps its five descriptions, but its plain description is the longer English sentence
 * written after the spread, not the en-US one. Entries from ownModel() carry no capabilities.
 */
export const BUILT_IN_REALTIME_MODELS: readonly RealtimeModelEntry[] = [
  {
    ...model('1.0', 'Talun 2.5', {
      'en-US': 'Optimized for daily conversations with faster speed in China region',
      'zh-CN': '针对日常对话优化，在中国区速度更快',
      'zh-TW': '針對日常對話最佳化，在中國區速度更快',
      'ja-JP': '日常会話向けに最適化され、中国リージョンでより高速に動作します',
      'ko-KR': '일상 대화에 최적화되어 있으며 중국 지역에서 더 빠릅니다',
    }),
    wsEndpoint: SPEECH_ENDPOINT,
  },
  {
    ...model('1.1', 'Dorvin 2.5', {
      'en-US':
        'Recommended for professional scenarios with higher accuracy, AI assistant support, and global availability',
      'zh-CN': '推荐用于专业场景，准确率更高，支持 AI 助手，全球可用',
      'zh-TW': '推薦用於專業情境，準確率更高，支援 AI 助理，全球可用',
      'ja-JP': '専門的な場面におすすめ。より高い精度、AI アシスタント対応、世界中で利用可能',
      'ko-KR': '전문적인 상황에 권장됩니다. 더 높은 정확도, AI 어시스턴트 지원, 전 세계 이용 가능',
    }),
    ...WITH_AI_ASSISTANT,
  },
  ownModel('1.1C', {
    'en-US': 'Optional Soniox ASR-only route with Rovuze final translation',
    'zh-CN': '可选的 Soniox 纯语音识别线路，由 Rovuze 完成最终翻译',
    'zh-TW': '可選的 Soniox 純語音辨識線路，由 Rovuze 完成最終翻譯',
    'ja-JP': 'Soniox の音声認識のみを使い、最終翻訳を Rovuze が行うオプションのルート',
    'ko-KR': 'Soniox 음성 인식만 사용하고 최종 번역은 Rovuze가 맡는 선택 경로',
  }),
  {
    ...model('1.1B2', 'Quessa 2.5', {
      'en-US':
        'Real-time transcription built for rapid response and precise understanding, with full AI Assistant support.',
      'zh-CN': '为快速响应和精准理解打造的实时转写，全面支持 AI 助手。',
      'zh-TW': '為快速回應和精準理解打造的即時語音轉文字，全面支援 AI 助理。',
      'ja-JP': '素早い応答と正確な理解のためのリアルタイム文字起こし。AI アシスタントに完全対応。',
      'ko-KR': '빠른 응답과 정확한 이해를 위한 실시간 받아쓰기. AI 어시스턴트를 완벽하게 지원합니다.',
    }),
    description:
      'Real-time transcription engineered for rapid response, precise understanding, and seamless AI assistant support.',
    ...WITH_AI_ASSISTANT,
  },
  {
    ...model('1.1B', 'Ombrel 2.0', {
      'en-US': 'A broader-coverage realtime route for scenarios that need more language support',
      'zh-CN': '覆盖更广的实时线路，适合需要更多语言支持的场景',
      'zh-TW': '涵蓋更廣的即時線路，適合需要更多語言支援的情境',
      'ja-JP': 'より多くの言語が必要な場面のための、対応範囲の広いリアルタイムルート',
      'ko-KR': '더 많은 언어 지원이 필요한 상황을 위한 넓은 범위의 실시간 경로',
    }),
    ...WITH_AI_ASSISTANT,
  },
  ownModel('1.1D', {
    'en-US': 'A Gladia-backed realtime route focused on stability and broad multilingual ASR coverage',
    'zh-CN': '基于 Gladia 的实时线路，注重稳定性和广泛的多语言语音识别',
    'zh-TW': '基於 Gladia 的即時線路，注重穩定性和廣泛的多語言語音辨識',
    'ja-JP': '安定性と幅広い多言語音声認識を重視した、Gladia ベースのリアルタイムルート',
    'ko-KR': '안정성과 폭넓은 다국어 음성 인식에 중점을 둔 Gladia 기반 실시간 경로',
  }),
  ownModel('1.1E', {
    'en-US':
      'A Speechmatics-backed realtime route with broader language coverage and lower pay-as-you-go cost',
    'zh-CN': '基于 Speechmatics 的实时线路，语言覆盖更广，按量付费成本更低',
    'zh-TW': '基於 Speechmatics 的即時線路，語言涵蓋更廣，隨用隨付成本更低',
    'ja-JP': '対応言語が広く従量課金の費用を抑えた、Speechmatics ベースのリアルタイムルート',
    'ko-KR': '더 넓은 언어 지원과 더 낮은 종량제 비용의 Speechmatics 기반 실시간 경로',
  }),
  ownModel('1.1G', {
    'en-US':
      'A low-latency realtime route powered by ElevenLabs Scribe v2 Realtime with support aligned to the current Rovuze language set',
    'zh-CN': '由 ElevenLabs Scribe v2 Realtime 提供的低延迟实时线路，支持范围与当前 Rovuze 语言一致',
    'zh-TW': '由 ElevenLabs Scribe v2 Realtime 提供的低延遲即時線路，支援範圍與目前 Rovuze 語言一致',
    'ja-JP': 'ElevenLabs Scribe v2 Realtime による低遅延のリアルタイムルート。現在の Rovuze の対応言語に準拠',
    'ko-KR': 'ElevenLabs Scribe v2 Realtime 기반의 저지연 실시간 경로. 현재 Rovuze 언어 구성에 맞춰 지원',
  }),
  ownModel('1.1H', {
    'en-US':
      'A low-latency realtime route powered by Smallest AI Pulse STT for supported multilingual conversation pairs',
    'zh-CN': '由 Smallest AI Pulse STT 提供的低延迟实时线路，适用于受支持的多语言对话组合',
    'zh-TW': '由 Smallest AI Pulse STT 提供的低延遲即時線路，適用於受支援的多語言對話組合',
    'ja-JP': '対応する多言語会話の組み合わせのための、Smallest AI Pulse STT による低遅延リアルタイムルート',
    'ko-KR': '지원되는 다국어 대화 조합을 위한 Smallest AI Pulse STT 기반 저지연 실시간 경로',
  }),
]

/**
 * What each model can take in a presentation when the built-in catalogue applies. The two differ
 * only in their source languages: 1.1B2 has a list of its own, while both translate into the
 * languages of 1.1. Each accepts ten targets at most and can detect the source by itself.
 */
export const BUILT_IN_SPEECH_SHARE_MODELS: readonly SpeechShareModelEntry[] = [
  {
    publicModelCode: '1.1',
    sourceLangs: REALTIME_V11_LANGUAGES,
    targetLangs: REALTIME_V11_LANGUAGES,
    maxTargetLangs: DEFAULT_MAX_TARGET_LANGS,
    allowAutoSource: true,
  },
  {
    publicModelCode: '1.1B2',
    sourceLangs: REALTIME_V11B2_LANGUAGES,
    targetLangs: REALTIME_V11_LANGUAGES,
    maxTargetLangs: DEFAULT_MAX_TARGET_LANGS,
    allowAutoSource: true,
  },
]
