/** A conversation that the stand-in "hears": who speaks, and the sentence in the languages it knows. */
export interface Turn {
  speaker: string
  /** Which side of a two-way task speaks: 0 the first pair's source, 1 the second's. */
  side: 0 | 1
  text: Record<string, string>
  /** A word that the service learns from this sentence. */
  keyword?: Keyword
}

export interface Keyword {
  hotWord: string
  targetWord?: string
}

/** What the service calls the record of this conversation. */
export const TITLE = 'Installation schedule'

const turn = (speaker: string, side: 0 | 1, text: Record<string, string>, keyword?: Keyword): Turn => ({
  speaker,
  side,
  text,
  keyword,
})

export const SCRIPT: readonly Turn[] = [
  turn('1', 0, {
    en: 'Good morning, everyone, and thank you for joining on time.',
    zh: '各位早上好，感谢大家准时参加。',
    ja: '皆さん、おはようございます。時間どおりにお集まりいただきありがとうございます。',
    de: 'Guten Morgen zusammen, und danke, dass Sie pünktlich dabei sind.',
    fr: 'Bonjour à tous, et merci d’être à l’heure.',
    es: 'Buenos días a todos y gracias por conectarse a tiempo.',
  }),
  turn('2', 1, {
    en: 'Good morning. We can hear you clearly in Ningbo.',
    zh: '早上好，我们在宁波听得很清楚。',
    ja: 'おはようございます。寧波でもはっきり聞こえています。',
    de: 'Guten Morgen. Wir hören Sie in Ningbo sehr gut.',
    fr: 'Bonjour. Nous vous entendons très bien à Ningbo.',
    es: 'Buenos días. En Ningbo les oímos con claridad.',
  }),
  turn('1', 0, {
    en: 'The first forty units left the port on Monday, and customs cleared them this morning.',
    zh: '首批四十台设备周一离港，今天上午已经清关。',
    ja: '最初の四十台は月曜日に出港し、今朝通関しました。',
    de: 'Die ersten vierzig Geräte haben den Hafen am Montag verlassen, heute Morgen hat der Zoll sie freigegeben.',
    fr: 'Les quarante premières unités ont quitté le port lundi, et la douane les a libérées ce matin.',
    es: 'Las primeras cuarenta unidades salieron del puerto el lunes y la aduana las liberó esta mañana.',
  }),
  turn('2', 1, {
    en: 'The installation crew has confirmed that they can be on site next Wednesday.',
    zh: '安装队已经确认，下周三可以进场。',
    ja: '据付班は来週水曜日に現場に入れると確認しました。',
    de: 'Das Montageteam hat bestätigt, dass es nächsten Mittwoch vor Ort sein kann.',
    fr: 'L’équipe d’installation a confirmé sa présence sur place mercredi prochain.',
    es: 'El equipo de instalación ha confirmado que puede estar allí el próximo miércoles.',
  }),
  turn('3', 0, {
    en: 'If the crew can start on Wednesday, we have two full weeks for testing before the handover.',
    zh: '如果安装队周三能开工，移交之前我们就有整整两周的测试时间。',
    ja: '水曜日に始められるなら、引き渡しまで丸二週間、試験ができます。',
    de: 'Wenn das Team am Mittwoch beginnt, bleiben uns vor der Übergabe zwei volle Wochen zum Testen.',
    fr: 'Si l’équipe commence mercredi, il nous reste deux semaines entières de tests avant la remise.',
    es: 'Si el equipo empieza el miércoles, tenemos dos semanas completas de pruebas antes de la entrega.',
  }),
  turn('2', 1, {
    en: 'The power supply for testing has not arrived yet. The supplier says it will ship by Friday.',
    zh: '测试用的电源还没有到，供应商说周五之前发货。',
    ja: '試験用の電源がまだ届いていません。業者は金曜日までに出荷すると言っています。',
    de: 'Das Netzteil für die Tests ist noch nicht da. Der Lieferant verschickt es bis Freitag.',
    fr: 'L’alimentation pour les tests n’est pas encore arrivée. Le fournisseur l’expédie avant vendredi.',
    es: 'La fuente para las pruebas aún no ha llegado. El proveedor dice que la enviará antes del viernes.',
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
    },
    { hotWord: 'training room', targetWord: '培训室' },
  ),
  turn('2', 1, {
    en: 'Yes, I will ask my colleague to bring it over this afternoon.',
    zh: '可以，我让同事今天下午送过去。',
    ja: 'はい、今日の午後に同僚に届けてもらいます。',
    de: 'Ja, ich bitte meinen Kollegen, es heute Nachmittag zu bringen.',
    fr: 'Oui, je demande à mon collègue de l’apporter cet après-midi.',
    es: 'Sí, le pediré a mi compañero que la lleve esta tarde.',
  }),
  turn('1', 0, {
    en: 'Then let us fix the date today. I will send the updated plan to everyone right after this call.',
    zh: '那我们今天就把日期定下来。会议结束后，我马上把更新后的计划发给大家。',
    ja: 'では今日、日程を決めましょう。この会議の後すぐに、更新した計画を皆さんに送ります。',
    de: 'Dann legen wir den Termin heute fest. Den neuen Plan schicke ich allen gleich nach dem Gespräch.',
    fr: 'Fixons donc la date aujourd’hui. J’envoie le plan à jour à tout le monde juste après cet appel.',
    es: 'Entonces fijemos la fecha hoy. Enviaré el plan actualizado a todos justo después de la llamada.',
  }),
  turn('2', 1, {
    en: 'Agreed. Shall we begin testing on the twelfth?',
    zh: '同意。那就十二号开始测试？',
    ja: '了解しました。では十二日に試験を始めますか。',
    de: 'Einverstanden. Beginnen wir am Zwölften mit den Tests?',
    fr: 'D’accord. On commence les tests le douze ?',
    es: 'De acuerdo. ¿Empezamos las pruebas el día doce?',
  }),
]

const UNSPACED = /^(zh|ja|yue|th|lo|km|my)/i

/** The language's own text of a turn; languages that the script doesn't know read the English one. */
export function textOf(turn: Turn, lang: string): string {
  const base = lang.toLowerCase().startsWith('yue') ? 'zh' : lang.toLowerCase().slice(0, 2)
  return turn.text[base] ?? turn.text.en!
}

/** The steps in which a sentence becomes audible: words, or pairs of characters where none are written. */
export function steps(text: string, lang: string): string[] {
  return UNSPACED.test(lang) ? (text.match(/.{1,2}/gsu) ?? []) : (text.match(/\S+\s*/g) ?? [])
}
