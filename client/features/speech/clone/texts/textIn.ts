/** The text of a language, else the English one; `lang` says which it is. */
export function textIn(
  texts: Readonly<Record<string, string>>,
  language: string,
): { text: string; lang: string } {
  const lang = Object.hasOwn(texts, language) ? language : 'en'
  return { text: texts[lang] ?? '', lang }
}
