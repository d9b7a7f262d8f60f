/** The built-in language lists. Their order is the order in which pickers and models name them. */

const list = (codes: string): readonly string[] => codes.split(' ')

export const REALTIME_V11_LANGUAGES = list(
  'zh en ja ko de fr ru it es bs pt fa gl ur pa cy sl sq ca fi sk et kk el id cs sr hi mr sv da he uk lv tr mk ' +
    'kn hr pl no te ms gu ml hu ta ar eu az nl bg sw be th bn ro tl vi af lt',
)

export const REALTIME_V11B2_LANGUAGES = list(
  'zh en ja ko vi th id ms tl hi ar fr de es pt ru it nl sv da fi no el pl cs hu ro bg hr sk',
)

export const SPEECH_SHARE_LANGUAGE_CODES = REALTIME_V11_LANGUAGES

/** Targets of a new multi-target or presentation selection. */
export const DEFAULT_MULTI_TARGET_LANGS = list('zh en ja')

/** Languages offered for summaries. Traditional Chinese is `zh-TW` here, as the summary service names it. */
export const SUMMARY_LANGUAGE_CODES: readonly string[] = ['zh', 'zh-TW', ...REALTIME_V11_LANGUAGES.slice(1)]

/** The head of every sorted language list. */
export const LANGUAGE_OPTION_PRIORITY = list('en zh zhHant ja ko de fr es it ru')
