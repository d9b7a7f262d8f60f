const list = (codes: string): readonly string[] => codes.split(' ')

/** Languages of the service's main model. */
export const LANGUAGES = list(
  'zh en ja ko de fr ru it es bs pt fa gl ur pa cy sl sq ca fi sk et kk el id cs sr hi mr sv da he uk lv tr mk ' +
    'kn hr pl no te ms gu ml hu ta ar eu az nl bg sw be th bn ro tl vi af lt',
)

export const FEWER_LANGUAGES = list(
  'zh en ja ko vi th id ms tl hi ar fr de es pt ru it nl sv da fi no el pl cs hu ro bg hr sk',
)

/** Locales in which the client can be read. */
const LOCALES = list('en-US zh-CN zh-TW ja-JP ko-KR de-DE fr-FR es-ES it-IT pt-PT ru-RU')

const naming = LOCALES.map((locale) => ({
  locale,
  names: new Intl.DisplayNames(locale, { type: 'language' }),
}))

/** A language's name in every interface locale, written as in a list. */
export const namesOf = (code: string): Record<string, string> =>
  Object.fromEntries(
    naming.map(({ locale, names }) => {
      const name = names.of(code) ?? code
      return [locale, name.charAt(0).toLocaleUpperCase(locale) + name.slice(1)]
    }),
  )
