/** What the stand-in "generates" for a field of work: terms, a context, and a text to read aloud. */
import type { OnboardingContentResult } from '../../../src/shared/service/onboarding'
import { SCRIPT, textOf } from '../live/script'
import type { TrialSession } from './sessions'

/**
 * The position of a language here is the position of its word between the bars in every term
 * below, so a change of order or a new language must be made in the terms too.
 */
const TERM_LANGUAGES = ['en', 'zh', 'ja']
const CONTEXT_MAX_LENGTH = 800

/** A trial has one speaker, who says this side of the conversation. */
export const TRIAL_SCRIPT = SCRIPT.filter(({ side }) => side === 0)

/** Each term in the languages of `TERM_LANGUAGES`, in their order. */
const FIELDS: Partial<Record<string, { topic: string; terms: string[] }>> = {
  technology: {
    topic: 'software and engineering',
    terms: [
      'staging environment|预发布环境|ステージング環境',
      'latency|延迟|遅延',
      'rollback|回滚|ロールバック',
      'load balancer|负载均衡器|ロードバランサー',
      'firmware|固件|ファームウェア',
      'API',
      'SDK',
    ],
  },
  healthcare: {
    topic: 'medical care',
    terms: [
      'blood pressure|血压|血圧',
      'prescription|处方|処方箋',
      'side effect|副作用|副作用',
      'informed consent|知情同意|インフォームド・コンセント',
      'outpatient|门诊|外来',
      'MRI',
      'ICU',
    ],
  },
  legal: {
    topic: 'contracts and disputes',
    terms: [
      'liability|责任|責任',
      'breach of contract|违约|契約違反',
      'arbitration|仲裁|仲裁',
      'force majeure|不可抗力|不可抗力',
      'due diligence|尽职调查|デューデリジェンス',
      'NDA',
    ],
  },
  business: {
    topic: 'international trade',
    terms: [
      'customs clearance|清关|通関',
      'lead time|交货周期|リードタイム',
      'purchase order|采购订单|発注書',
      'supply chain|供应链|サプライチェーン',
      'distributor|经销商|販売代理店',
      'FOB',
      'SKU',
    ],
  },
  finance: {
    topic: 'markets and investment',
    terms: [
      'cash flow|现金流|キャッシュフロー',
      'portfolio|投资组合|ポートフォリオ',
      'yield|收益率|利回り',
      'liquidity|流动性|流動性',
      'hedging|对冲|ヘッジ',
      'EBITDA',
      'IPO',
    ],
  },
  accounting: {
    topic: 'accounts and audits',
    terms: [
      'accounts receivable|应收账款|売掛金',
      'depreciation|折旧|減価償却',
      'general ledger|总账|総勘定元帳',
      'balance sheet|资产负债表|貸借対照表',
      'goodwill|商誉|のれん',
      'IFRS',
    ],
  },
  insurance: {
    topic: 'policies and claims',
    terms: [
      'premium|保费|保険料',
      'deductible|免赔额|免責金額',
      'underwriting|核保|引受',
      'beneficiary|受益人|受取人',
      'reinsurance|再保险|再保険',
      'claim|理赔|保険金請求',
    ],
  },
  education: {
    topic: 'teaching and research',
    terms: [
      'literature review|文献综述|文献レビュー',
      'peer review|同行评审|査読',
      'syllabus|教学大纲|シラバス',
      'thesis|学位论文|学位論文',
      'scholarship|奖学金|奨学金',
      'GPA',
    ],
  },
  languageProfessionals: {
    topic: 'translation and interpreting',
    terms: [
      'simultaneous interpretation|同声传译|同時通訳',
      'glossary|术语表|用語集',
      'localization|本地化|ローカライズ',
      'translation memory|翻译记忆库|翻訳メモリ',
      'proofreading|校对|校正',
      'CAT',
    ],
  },
}

/** A term in a language that the table lacks stays English, and has no fixed translation. */
function entryOf(term: string, { sourceLanguage, targetLanguage }: TrialSession): string {
  // From English to Japanese, 'latency|延迟|遅延' gives 'latency = 遅延'. From German to Chinese,
  // `indexOf` yields -1 for the source, so the English word steps in: 'latency = 延迟'. A term
  // without bars, such as 'API', has only its first word and comes out as it stands.
  const words = term.split('|')
  const source = words[TERM_LANGUAGES.indexOf(sourceLanguage)] ?? words[0]!
  const target = words[TERM_LANGUAGES.indexOf(targetLanguage)]
  // Some words are written the same on both sides, as 副作用 is in Chinese and Japanese. Such a term
  // is listed once, not as an equation with itself.
  return target && target !== source ? `${source} = ${target}` : source
}

/**
 * Labels a value by whether there is anything in it. The test on `length` serves strings and lists
 * alike, so both '' and [] are marked 'empty'.
 */
const part = <Value extends string | string[]>(value: Value) =>
  ({ value, source: value.length > 0 ? 'ai' : 'empty' }) as const

/**
 * Puts together the three proposals for a trial. The terms and the text to read depend on the
 * session's languages, and the context joins what the user wrote with a sentence on the field.
 */
export function generateContent(
  session: TrialSession,
  field: string,
  background: string,
): OnboardingContentResult {
  // A field that the table lacks is no error: there are then no keywords, and the context is the
  // user's background alone.
  const known = FIELDS[field]
  const topic =
    known && `The conversations are about ${known.topic}. Keep the terms exact and the tone professional.`
  // What the stand-in is going to "hear" first.
  const sample = textOf(TRIAL_SCRIPT[0]!, session.sourceLanguage)
  // The background comes first and the cut is made at the end, so a background of 800 characters
  // or more pushes out the sentence on the topic. `filter(Boolean)` drops whichever half is empty,
  // which spares the context a stray line break. A sample that starts with a bracket isn't offered
  // for reading, and its part is then marked 'empty'.
  return {
    keywords: part(known?.terms.map((term) => entryOf(term, session)) ?? []),
    context: part([background.trim(), topic].filter(Boolean).join('\n').slice(0, CONTEXT_MAX_LENGTH)),
    trialText: part(sample.startsWith('[') ? '' : sample),
  }
}
