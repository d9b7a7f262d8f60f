/** The few texts that the shell shows by itself, in the language of the system. */
const TEXTS = {
  en: {
    unreachable: {
      title: 'Can’t connect',
      hint: 'Check your network. The app keeps trying, and opens as soon as it can.',
      retry: 'Try again',
    },
    menu: { cut: 'Cut', copy: 'Copy', paste: 'Paste', selectAll: 'Select all' },
  },
  zh: {
    unreachable: {
      title: '无法连接',
      hint: '请检查网络。应用会持续重试，连接恢复后自动打开。',
      retry: '重试',
    },
    menu: { cut: '剪切', copy: '复制', paste: '粘贴', selectAll: '全选' },
  },
  'zh-Hant': {
    unreachable: {
      title: '無法連線',
      hint: '請檢查網路。App 會持續重試，連線恢復後自動開啟。',
      retry: '重試',
    },
    menu: { cut: '剪下', copy: '複製', paste: '貼上', selectAll: '全選' },
  },
  ja: {
    unreachable: {
      title: '接続できません',
      hint: 'ネットワークを確認してください。アプリは接続を試み続け、つながりしだい開きます。',
      retry: '再試行',
    },
    menu: { cut: '切り取り', copy: 'コピー', paste: '貼り付け', selectAll: 'すべて選択' },
  },
  ko: {
    unreachable: {
      title: '연결할 수 없습니다',
      hint: '네트워크를 확인하세요. 앱이 계속 연결을 시도하며, 연결되는 대로 열립니다.',
      retry: '다시 시도',
    },
    menu: { cut: '잘라내기', copy: '복사', paste: '붙여넣기', selectAll: '모두 선택' },
  },
  ru: {
    unreachable: {
      title: 'Нет подключения',
      hint: 'Проверьте подключение к сети. Приложение продолжает попытки и откроется, как только получится.',
      retry: 'Повторить',
    },
    menu: { cut: 'Вырезать', copy: 'Копировать', paste: 'Вставить', selectAll: 'Выделить все' },
  },
  fr: {
    unreachable: {
      title: 'Connexion impossible',
      hint: 'Vérifiez votre réseau. L’application continue d’essayer et s’ouvrira dès que possible.',
      retry: 'Réessayer',
    },
    menu: { cut: 'Couper', copy: 'Copier', paste: 'Coller', selectAll: 'Tout sélectionner' },
  },
  de: {
    unreachable: {
      title: 'Keine Verbindung',
      hint: 'Prüfen Sie Ihre Internetverbindung. Die App versucht es weiter und öffnet sich, sobald es geht.',
      retry: 'Erneut versuchen',
    },
    menu: { cut: 'Ausschneiden', copy: 'Kopieren', paste: 'Einfügen', selectAll: 'Alles auswählen' },
  },
  es: {
    unreachable: {
      title: 'Sin conexión',
      hint: 'Comprueba la conexión. La app sigue intentándolo y se abrirá en cuanto pueda.',
      retry: 'Reintentar',
    },
    menu: { cut: 'Cortar', copy: 'Copiar', paste: 'Pegar', selectAll: 'Seleccionar todo' },
  },
  it: {
    unreachable: {
      title: 'Impossibile connettersi',
      hint: 'Controlla la rete. L’app continua a provare e si apre appena possibile.',
      retry: 'Riprova',
    },
    menu: { cut: 'Taglia', copy: 'Copia', paste: 'Incolla', selectAll: 'Seleziona tutto' },
  },
  pt: {
    unreachable: {
      title: 'Não é possível ligar',
      hint: 'Verifique a rede. A app continua a tentar e abre assim que puder.',
      retry: 'Tentar novamente',
    },
    menu: { cut: 'Cortar', copy: 'Copiar', paste: 'Colar', selectAll: 'Selecionar tudo' },
  },
}

/**
 * Follows the keys of the table, so a new entry in `TEXTS` widens it. A key with a hyphen also
 * needs its own test in `languageOf`, since the general lookup uses only the part before the first
 * hyphen.
 */
type Language = keyof typeof TEXTS

/**
 * Takes a locale tag with hyphens. "fr-CA" gives "fr" by its first part, while "nl-NL" and an
 * empty string give "en", as the table has no entry for them.
 */
function languageOf(locale: string): Language {
  // Has to come before the split, which would cut "zh-TW" down to "zh" and so show the simplified
  // texts. "zh-Hant-HK" matches here; "zh-Hans-HK" doesn't, because the script follows the
  // language directly.
  if (/^zh-(hant|tw|hk|mo)/i.test(locale)) return 'zh-Hant'
  // Lower case, because the plain keys of the table are. `split` gives at least one element here,
  // so the default only satisfies the type.
  const [language = ''] = locale.toLowerCase().split('-')
  // The test doesn't narrow a string to a key, hence the cast. English is the fallback, so its
  // entry has to stay.
  return language in TEXTS ? (language as Language) : 'en'
}

/**
 * `unreachablePage` writes `lang` into the page's `lang` attribute, so a key of the table has to
 * be a valid language tag too.
 */
export function textsFor(locale: string) {
  const lang = languageOf(locale)
  // The spread copies only the top level: `unreachable` and `menu` are the table's own objects,
  // and changing them would change later results.
  return { lang, ...TEXTS[lang] }
}
