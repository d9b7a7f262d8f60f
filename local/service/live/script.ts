/** The languages of the interface, and Arabic for text that runs from right to left. */
export const SCRIPT_LANGUAGES = [
  'en',
  'zh',
  'zh-TW',
  'ja',
  'ko',
  'de',
  'fr',
  'es',
  'it',
  'pt',
  'ru',
  'ar',
] as const
/**
 * Derived from the list, so a language added there makes the compiler ask for its text in every
 * turn and keyword below.
 */
type ScriptLanguage = (typeof SCRIPT_LANGUAGES)[number]

/**
 * All twelve languages are required. inLanguage relies on it: it reads the entry of a known
 * language with no fallback for a gap.
 */
type Texts = Record<ScriptLanguage, string>

/** A conversation that the stand-in "hears": who speaks, and the sentence in the languages it knows. */
export interface Turn {
  /**
   * A label such as '1'. The Recogniser passes it on only if it tells speakers apart, and
   * otherwise reports '1' for everybody.
   */
  speaker: string
  /** Which side of a two-way task speaks: 0 the first pair's source, 1 the second's. */
  side: 0 | 1
  /**
   * The same sentence in each language. The language of the side decides at run time which entry
   * counts as spoken, and the entries of its targets serve as the translations.
   */
  text: Texts
  /** A word that the service learns from this sentence. */
  keyword?: Texts
}

export interface Keyword {
  /**
   * In the language that was spoken. One that the script lacks gives the marked English word, as
   * in '[th] training room'.
   */
  hotWord: string
  /**
   * Left out altogether, not set to undefined, when keywordOf is given no target.
   */
  targetWord?: string
}

/**
 * titleOf goes round these in a circle, counting ids from 1: task 1 takes the first, task 4 the
 * fourth, and task 5 has index 4 % 4 = 0, the first again. An id of 0 would give index -1 and no
 * title.
 */
const TITLES = [
  'Installation schedule',
  'Installation crew and power supply',
  'Two weeks for testing',
  'Schedule call with Ningbo',
]
/** What the service calls the records of this conversation. */
export const titleOf = (taskId: number): string => TITLES[(taskId - 1) % TITLES.length]!

const turn = (speaker: string, side: 0 | 1, text: Texts, keyword?: Texts): Turn => ({
  speaker,
  side,
  text,
  keyword,
})

/**
 * Spoken from top to bottom and then from the top again, since the Recogniser takes its sentence
 * count modulo the length; the list must therefore not be empty. Sides take turns, 0 then 1, also
 * across the jump from the last entry to the first. Speakers '1' and '3' are on side 0, '2' is on
 * side 1. A text needs more than three steps in each language, or the tests fail.
 */
export const SCRIPT: readonly Turn[] = [
  turn('1', 0, {
    en: 'Good morning, everyone, and thank you for joining on time.',
    zh: '各位早上好，感谢大家准时参加。',
    ja: '皆さん、おはようございます。時間どおりにお集まりいただきありがとうございます。',
    de: 'Guten Morgen zusammen, und danke, dass Sie pünktlich dabei sind.',
    fr: 'Bonjour à tous, et merci d’être à l’heure.',
    es: 'Buenos días a todos y gracias por conectarse a tiempo.',
    'zh-TW': '各位早安，感謝大家準時參加。',
    ko: '여러분, 안녕하세요. 제시간에 참석해 주셔서 감사합니다.',
    it: 'Buongiorno a tutti, e grazie per la puntualità.',
    pt: 'Bom dia a todos e obrigado pela pontualidade.',
    ru: 'Доброе утро, коллеги, спасибо, что подключились вовремя.',
    ar: 'صباح الخير جميعًا، وشكرًا على حضوركم في الموعد.',
  }),
  turn('2', 1, {
    en: 'Good morning. We can hear you clearly in Ningbo.',
    zh: '早上好，我们在宁波听得很清楚。',
    ja: 'おはようございます。寧波でもはっきり聞こえています。',
    de: 'Guten Morgen. Wir hören Sie in Ningbo sehr gut.',
    fr: 'Bonjour. Nous vous entendons très bien à Ningbo.',
    es: 'Buenos días. En Ningbo les oímos con claridad.',
    'zh-TW': '早安，我們在寧波聽得很清楚。',
    ko: '안녕하세요. 여기 닝보에서도 아주 잘 들립니다.',
    it: 'Buongiorno. Qui a Ningbo vi sentiamo benissimo.',
    pt: 'Bom dia. Aqui em Ningbo ouvimos perfeitamente.',
    ru: 'Доброе утро. В Нинбо вас отлично слышно.',
    ar: 'صباح النور. نسمعكم بوضوح هنا في نينغبو.',
  }),
  turn('1', 0, {
    en: 'The first forty units left the port on Monday, and customs cleared them this morning.',
    zh: '首批四十台设备周一离港，今天上午已经清关。',
    ja: '最初の四十台は月曜日に出港し、今朝通関しました。',
    de: 'Die ersten vierzig Geräte haben den Hafen am Montag verlassen, heute Morgen hat der Zoll sie freigegeben.',
    fr: 'Les quarante premières unités ont quitté le port lundi, et la douane les a libérées ce matin.',
    es: 'Las primeras cuarenta unidades salieron del puerto el lunes y la aduana las liberó esta mañana.',
    'zh-TW': '首批四十台設備週一離港，今天上午已經完成通關。',
    ko: '첫 물량 마흔 대는 월요일에 출항했고, 오늘 아침에 통관을 마쳤습니다.',
    it: 'Le prime quaranta unità hanno lasciato il porto lunedì e sono state sdoganate stamattina.',
    pt: 'As primeiras quarenta unidades saíram do porto na segunda-feira e foram desalfandegadas esta manhã.',
    ru: 'Первые сорок установок вышли из порта в понедельник, а сегодня утром прошли таможню.',
    ar: 'غادرت أول أربعين وحدة الميناء يوم الاثنين، وأفرجت عنها الجمارك صباح اليوم.',
  }),
  turn('2', 1, {
    en: 'The installation crew has confirmed that they can be on site next Wednesday.',
    zh: '安装队已经确认，下周三可以进场。',
    ja: '据付班は来週水曜日に現場に入れると確認しました。',
    de: 'Das Montageteam hat bestätigt, dass es nächsten Mittwoch vor Ort sein kann.',
    fr: 'L’équipe d’installation a confirmé sa présence sur place mercredi prochain.',
    es: 'El equipo de instalación ha confirmado que puede estar allí el próximo miércoles.',
    'zh-TW': '安裝團隊已經確認，下週三可以進場。',
    ko: '설치팀이 다음 주 수요일에 현장에 올 수 있다고 확인해 주었습니다.',
    it: 'La squadra di installazione ha confermato che potrà essere sul posto mercoledì prossimo.',
    pt: 'A equipa de instalação confirmou que pode estar no local na próxima quarta-feira.',
    ru: 'Монтажная бригада подтвердила, что сможет быть на объекте в следующую среду.',
    ar: 'أكد فريق التركيب أنه يستطيع الحضور إلى الموقع يوم الأربعاء المقبل.',
  }),
  turn('3', 0, {
    en: 'If the crew can start on Wednesday, we have two full weeks for testing before the handover.',
    zh: '如果安装队周三能开工，移交之前我们就有整整两周的测试时间。',
    ja: '水曜日に始められるなら、引き渡しまで丸二週間、試験ができます。',
    de: 'Wenn das Team am Mittwoch beginnt, bleiben uns vor der Übergabe zwei volle Wochen zum Testen.',
    fr: 'Si l’équipe commence mercredi, il nous reste deux semaines entières de tests avant la remise.',
    es: 'Si el equipo empieza el miércoles, tenemos dos semanas completas de pruebas antes de la entrega.',
    'zh-TW': '如果安裝團隊週三能開工，移交之前我們就有整整兩週的測試時間。',
    ko: '설치팀이 수요일에 시작할 수 있다면, 인도 전까지 꼬박 2주 동안 시험할 수 있습니다.',
    it: 'Se la squadra comincia mercoledì, abbiamo due settimane piene per i collaudi prima della consegna.',
    pt: 'Se a equipa começar na quarta-feira, temos duas semanas inteiras para testes antes da entrega.',
    ru: 'Если бригада начнёт в среду, у нас будет две полные недели на испытания до сдачи.',
    ar: 'إذا بدأ الفريق يوم الأربعاء، فسيكون لدينا أسبوعان كاملان للاختبار قبل التسليم.',
  }),
  turn('2', 1, {
    en: 'The power supply for testing has not arrived yet. The supplier says it will ship by Friday.',
    zh: '测试用的电源还没有到，供应商说周五之前发货。',
    ja: '試験用の電源がまだ届いていません。業者は金曜日までに出荷すると言っています。',
    de: 'Das Netzteil für die Tests ist noch nicht da. Der Lieferant verschickt es bis Freitag.',
    fr: 'L’alimentation pour les tests n’est pas encore arrivée. Le fournisseur l’expédie avant vendredi.',
    es: 'La fuente para las pruebas aún no ha llegado. El proveedor dice que la enviará antes del viernes.',
    'zh-TW': '測試用的電源供應器還沒到，供應商說週五之前出貨。',
    ko: '시험용 전원 장치가 아직 도착하지 않았습니다. 공급 업체는 금요일까지 발송하겠다고 합니다.',
    it: 'L’alimentatore per i collaudi non è ancora arrivato. Il fornitore dice che lo spedirà entro venerdì.',
    pt: 'A fonte de alimentação para os testes ainda não chegou. O fornecedor diz que a envia até sexta-feira.',
    ru: 'Блок питания для испытаний ещё не пришёл. Поставщик обещает отправить его до пятницы.',
    ar: 'لم تصل وحدة الطاقة الخاصة بالاختبار بعد. يقول المورّد إنه سيشحنها بحلول يوم الجمعة.',
  }),
  turn(
    '3',
    0,
    {
      en: 'Can we borrow one from the training room until then?',
      zh: '在那之前可以从培训室借一个吗？',
      ja: 'それまで研修室のものを借りられますか。',
      de: 'Können wir bis dahin eines aus dem Schulungsraum leihen?',
      fr: 'Peut-on en emprunter une à la salle de formation d’ici là ?',
      es: '¿Podemos pedir una prestada a la sala de formación hasta entonces?',
      'zh-TW': '在那之前可以從訓練教室借一個嗎？',
      ko: '그때까지 교육실에서 하나 빌려 쓸 수 있을까요?',
      it: 'Nel frattempo possiamo prenderne uno in prestito dall’aula di formazione?',
      pt: 'Podemos pedir uma emprestada à sala de formação até lá?',
      ru: 'Можно пока одолжить такой же в учебном классе?',
      ar: 'هل يمكننا استعارة واحدة من قاعة التدريب حتى ذلك الحين؟',
    },
    {
      en: 'training room',
      zh: '培训室',
      ja: '研修室',
      de: 'Schulungsraum',
      fr: 'salle de formation',
      es: 'sala de formación',
      'zh-TW': '訓練教室',
      ko: '교육실',
      it: 'aula di formazione',
      pt: 'sala de formação',
      ru: 'учебный класс',
      ar: 'قاعة التدريب',
    },
  ),
  turn('2', 1, {
    en: 'Yes, I will ask my colleague to bring it over this afternoon.',
    zh: '可以，我让同事今天下午送过去。',
    ja: 'はい、今日の午後に同僚に届けてもらいます。',
    de: 'Ja, ich bitte meinen Kollegen, es heute Nachmittag zu bringen.',
    fr: 'Oui, je demande à mon collègue de l’apporter cet après-midi.',
    es: 'Sí, le pediré a mi compañero que la lleve esta tarde.',
    'zh-TW': '可以，我請同事今天下午送過去。',
    ko: '네, 동료에게 오늘 오후에 가져다 달라고 하겠습니다.',
    it: 'Sì, chiederò al mio collega di portarlo oggi pomeriggio.',
    pt: 'Sim, vou pedir ao meu colega que a leve esta tarde.',
    ru: 'Да, я попрошу коллегу принести его сегодня после обеда.',
    ar: 'نعم، سأطلب من زميلي إحضارها بعد ظهر اليوم.',
  }),
  turn('1', 0, {
    en: 'Then let us fix the date today. I will send the updated plan to everyone right after this call.',
    zh: '那我们今天就把日期定下来。会议结束后，我马上把更新后的计划发给大家。',
    ja: 'では今日、日程を決めましょう。この会議の後すぐに、更新した計画を皆さんに送ります。',
    de: 'Dann legen wir den Termin heute fest. Den neuen Plan schicke ich allen gleich nach dem Gespräch.',
    fr: 'Fixons donc la date aujourd’hui. J’envoie le plan à jour à tout le monde juste après cet appel.',
    es: 'Entonces fijemos la fecha hoy. Enviaré el plan actualizado a todos justo después de la llamada.',
    'zh-TW': '那我們今天就把日期定下來。會議結束後，我馬上把更新後的計畫寄給大家。',
    ko: '그럼 오늘 날짜를 확정합시다. 회의가 끝나는 대로 수정된 계획을 모두에게 보내 드리겠습니다.',
    it: 'Allora fissiamo la data oggi. Manderò a tutti il piano aggiornato subito dopo questa chiamata.',
    pt: 'Então vamos marcar a data hoje. Envio o plano atualizado a todos logo a seguir a esta chamada.',
    ru: 'Тогда давайте утвердим дату сегодня. Сразу после звонка я разошлю всем обновлённый план.',
    ar: 'إذن لنحدد الموعد اليوم. سأرسل الخطة المحدّثة إلى الجميع بعد هذه المكالمة مباشرة.',
  }),
  turn('2', 1, {
    en: 'Agreed. Shall we begin testing on the twelfth?',
    zh: '同意。那就十二号开始测试？',
    ja: '了解しました。では十二日に試験を始めますか。',
    de: 'Einverstanden. Beginnen wir am Zwölften mit den Tests?',
    fr: 'D’accord. On commence les tests le douze ?',
    es: 'De acuerdo. ¿Empezamos las pruebas el día doce?',
    'zh-TW': '同意。那就十二號開始測試？',
    ko: '좋습니다. 그럼 12일에 시험을 시작할까요?',
    it: 'D’accordo. Cominciamo i collaudi il dodici?',
    pt: 'De acordo. Começamos os testes no dia doze?',
    ru: 'Договорились. Начнём испытания двенадцатого числа?',
    ar: 'اتفقنا. هل نبدأ الاختبار في اليوم الثاني عشر؟',
  }),
]

/**
 * Finds the script's language for a tag, or undefined if there is none. 'pt-BR' gives 'pt',
 * 'zh-CN' gives 'zh', 'zh-Hant' gives 'zh-TW', and 'th' gives undefined.
 */
function scriptLanguage(lang: string): ScriptLanguage | undefined {
  // Must come before the cut below, which would turn 'zh-TW' into plain 'zh' and so into
  // simplified text. The pattern is open at its end, so 'zh-Hant-HK' matches as well as 'zh_HK'.
  if (/^zh[-_](tw|hk|mo|hant)/i.test(lang)) return 'zh-TW'
  const [base] = lang.toLowerCase().split(/[-_]/)
  // Compares whole names and not beginnings, or 'kok' would pass for Korean 'ko'. The entry
  // 'zh-TW' can't be found here, since the base holds no hyphen; only the Chinese rule above leads
  // to it.
  return SCRIPT_LANGUAGES.find((known) => known === base)
}

/** The language's own text. Any other language gets the English one, marked as a sample. */
function inLanguage(texts: Texts, lang: string): string {
  const known = scriptLanguage(lang)
  // The mark repeats the tag as it was asked for: 'th' gives '[th] Good morning, everyone' and so
  // on. The pattern in steps counts on this form, a bracket without spaces and one space after it.
  return known ? texts[known] : `[${lang}] ${texts.en}`
}
/**
 * The whole sentence. A finished result carries exactly this, while the partial ones before it are
 * built from the first steps of the same text.
 */
export const textOf = (turn: Turn, lang: string): string => inLanguage(turn.text, lang)

/** What is learned from a turn that was spoken and translated in these languages. */
export const keywordOf = ({ keyword }: Turn, lang: string, target?: string): Keyword | undefined =>
  keyword && {
    hotWord: inLanguage(keyword, lang),
    ...(target && { targetWord: inLanguage(keyword, target) }),
  }

/**
 * Tested against what scriptLanguage returns, not against the raw tag, so 'zh' covers both Chinese
 * texts. Korean is written with spaces and takes the other way.
 */
const UNSPACED = /^(zh|ja)/
/**
 * Serves Japanese as well as Chinese. One instance is enough, since segment() keeps no state
 * between calls.
 */
const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** The words in which a sentence becomes audible. Punctuation and a sample's mark go with their word. */
export function steps(text: string, lang: string): string[] {
  // A match is a run without spaces plus the white space after it, so the joined steps give back
  // the whole text, provided that it doesn't begin with a space. The first group keeps '[th] Good
  // ' in one step, the second does so for French 'là ?'. A language that the script lacks comes
  // here too, since its text is English. An empty text has no match and gives an empty list.
  if (!UNSPACED.test(scriptLanguage(lang) ?? '')) return text.match(/(\[\S+\] )?\S+(\s[?!:;])?\s*/g) ?? []
  const words: string[] = []
  // The segments cover the text without gaps, punctuation included, and each is either pushed or
  // attached, so nothing is lost. '我们今天开始测试。' ends with the segments '测试' and '。', which become
  // the one step '测试。'.
  for (const { segment, isWordLike } of segmenter.segment(text)) {
    // The segmenter cuts the endings of Japanese verbs into single letters.
    const isEnding = /^\p{Script=Hiragana}$/u.test(segment) && /\p{L}$/u.test(words.at(-1) ?? '')
    // To attach a segment, the last word is popped and pushed back longer. With no word yet, as
    // for an opening quotation mark, the segment becomes a step of its own. A single hiragana is
    // attached only behind a letter: 'た' after 'まし' makes 'ました', but after '、' it begins a new
    // step.
    words.push(isWordLike && !isEnding ? segment : (words.pop() ?? '') + segment)
  }
  return words
}
