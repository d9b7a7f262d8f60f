/** What a user may read aloud in the trial. The sentences of a table say the same, position by position. */
import { isOnboardingField, type OnboardingField } from './fields'

/**
 * The tuple makes the compiler insist on exactly two sentences for a language, while `Partial`
 * makes every lookup admit that the language may be absent.
 */
type Sentences = Readonly<Partial<Record<string, readonly [string, string]>>>

/**
 * The fallback for a language that the chosen field has no sentences in. Only the languages listed
 * here have one; for any other, such as `nl`, the result may be an empty list. When you change a
 * sentence, change it in every language, as the first of one language must keep the meaning of the
 * first of the others.
 */
export const ONBOARDING_GENERAL_SENTENCES: Sentences = {
  zh: ['我们希望提高新用户的转化率。', '我们的团队正在为下周的产品发布做准备。'],
  en: ['We want to improve new user conversion.', 'Our team is preparing for next week’s product launch.'],
  ja: [
    '新規ユーザーのコンバージョン率を高めたいと考えています。',
    '私たちのチームは来週の製品発表の準備をしています。',
  ],
  ko: ['신규 사용자 전환율을 높이고 싶습니다.', '저희 팀은 다음 주 제품 출시를 준비하고 있습니다.'],
  de: [
    'Wir möchten die Konversion neuer Nutzer verbessern.',
    'Unser Team bereitet die Produkteinführung nächste Woche vor.',
  ],
  fr: [
    'Nous voulons améliorer la conversion des nouveaux utilisateurs.',
    'Notre équipe prépare le lancement du produit la semaine prochaine.',
  ],
  ru: [
    'Мы хотим повысить конверсию новых пользователей.',
    'Наша команда готовится к запуску продукта на следующей неделе.',
  ],
  it: [
    'Vogliamo migliorare la conversione dei nuovi utenti.',
    'Il nostro team sta preparando il lancio del prodotto della prossima settimana.',
  ],
  es: [
    'Queremos mejorar la conversión de nuevos usuarios.',
    'Nuestro equipo está preparando el lanzamiento del producto de la próxima semana.',
  ],
  yue: ['我哋想提高新用戶嘅轉化率。', '我哋團隊準備緊下個禮拜嘅產品發佈。'],
  pt: [
    'Queremos melhorar a conversão de novos utilizadores.',
    'A nossa equipa está a preparar o lançamento do produto da próxima semana.',
  ],
  ar: ['نريد تحسين معدل تحويل المستخدمين الجدد.', 'يستعد فريقنا لإطلاق المنتج الأسبوع المقبل.'],
  hi: [
    'हम नए उपयोगकर्ताओं की रूपांतरण दर बढ़ाना चाहते हैं।',
    'हमारी टीम अगले सप्ताह होने वाले उत्पाद लॉन्च की तैयारी कर रही है।',
  ],
}

/**
 * The record type requires an entry for each `OnboardingField`, so a new field doesn't compile
 * until it has one. The languages inside are optional: each field has English, Chinese and
 * Japanese, and other languages go to the general sentences.
 */
export const ONBOARDING_FIELD_SENTENCES: Readonly<Record<OnboardingField, Sentences>> = {
  technology: {
    en: [
      'We will deploy the new API to the staging environment.',
      'Please review the response latency before the release.',
    ],
    zh: ['我们会把新的 API 部署到预发布环境。', '请在发布前检查响应延迟。'],
    ja: ['新しいAPIをステージング環境にデプロイします。', 'リリース前に応答の遅延を確認してください。'],
  },
  healthcare: {
    en: [
      'The patient’s blood pressure has been stable since yesterday.',
      'Please take this medicine twice a day after meals.',
    ],
    zh: ['患者的血压从昨天起一直很稳定。', '这种药请每天两次，饭后服用。'],
    ja: ['患者さんの血圧は昨日から安定しています。', 'この薬は一日二回、食後に服用してください。'],
  },
  legal: {
    en: [
      'Both parties must sign the confidentiality agreement.',
      'This clause limits our liability for breach of contract.',
    ],
    zh: ['双方都必须签署保密协议。', '这一条款限定了我方的违约责任。'],
    ja: [
      '両当事者は秘密保持契約に署名する必要があります。',
      'この条項は契約違反に対する当社の責任を制限しています。',
    ],
  },
  business: {
    en: [
      'We plan to enter two new overseas markets this year.',
      'The shipment should clear customs by Friday.',
    ],
    zh: ['我们计划今年进入两个新的海外市场。', '这批货物应该能在周五前清关。'],
    ja: ['今年は新たに二つの海外市場へ進出する予定です。', '貨物は金曜日までに通関する見込みです。'],
  },
  finance: {
    en: [
      'Higher interest rates have reduced the value of our bond portfolio.',
      'We expect positive cash flow in the next quarter.',
    ],
    zh: ['利率上升降低了我们债券组合的价值。', '我们预计下个季度现金流为正。'],
    ja: [
      '金利の上昇で債券ポートフォリオの価値が下がりました。',
      '次の四半期はキャッシュフローが黒字になる見込みです。',
    ],
  },
  accounting: {
    en: [
      'We need to reconcile accounts receivable before the month-end close.',
      'The auditor has asked for the depreciation schedule.',
    ],
    zh: ['我们需要在月末结账前核对应收账款。', '审计师要求提供折旧明细表。'],
    ja: ['月次決算の前に売掛金を照合する必要があります。', '監査人から減価償却の明細を求められています。'],
  },
  insurance: {
    en: [
      'This policy covers hospital stays and emergency treatment.',
      'Please submit your claim within thirty days.',
    ],
    zh: ['这份保单涵盖住院和急诊治疗。', '请在三十天内提交理赔申请。'],
    ja: ['この保険は入院と救急治療を保障します。', '保険金の請求は三十日以内に提出してください。'],
  },
  education: {
    en: [
      'Today’s seminar is about research methods and data analysis.',
      'Please submit your literature review by next Monday.',
    ],
    zh: ['今天研讨课的主题是研究方法和数据分析。', '请在下周一之前提交文献综述。'],
    ja: [
      '今日のゼミのテーマは研究手法とデータ分析です。',
      '文献レビューは来週の月曜日までに提出してください。',
    ],
  },
  languageProfessionals: {
    en: [
      'We need simultaneous interpretation for tomorrow’s conference.',
      'Please keep the terminology consistent with the glossary.',
    ],
    zh: ['明天的会议我们需要同声传译。', '请确保术语与术语表保持一致。'],
    ja: ['明日の会議には同時通訳が必要です。', '用語は用語集に合わせて統一してください。'],
  },
  everyday: {
    en: [
      'Could you recommend a restaurant near the station?',
      'I would like to reserve a table for two this evening.',
    ],
    zh: ['你能推荐一家车站附近的餐厅吗？', '我想预订今晚两个人的位子。'],
    ja: ['駅の近くでおすすめのレストランを教えていただけますか。', '今晩、二名で席を予約したいのですが。'],
  },
}

/**
 * Looks up the two sides separately. For `legal` with `en` and `ja`, both come from the legal
 * table and match by position. With `en` and `ko`, the source is still legal, but the target comes
 * from the general table. Either list can be empty, so callers must not count on a first sentence.
 */
export function getOnboardingSampleSentences(
  field: string,
  source: string,
  target: string,
): { source: string[]; target: string[] } {
  // `||` also catches the empty string, which stands for no choice of field; such a user gets the
  // technology sentences.
  const chosen = field || 'technology'
  // A field that is not in the list gets an empty table, so both sides then use the general
  // sentences instead of failing.
  const ofField = isOnboardingField(chosen) ? ONBOARDING_FIELD_SENTENCES[chosen] : {}
  // The spread copies the tuple into a new array, so a caller that reorders or changes its list
  // leaves the shared tables untouched.
  const inLanguage = (code: string): string[] => [
    ...(ofField[code] ?? ONBOARDING_GENERAL_SENTENCES[code] ?? []),
  ]
  return { source: inLanguage(source), target: inLanguage(target) }
}
