/** The one text that the catalogues don't hold: the chosen model is gone, another took its place. */
import { getCurrentLocale, type Locale } from '@/locales'

/**
 * Functions rather than templates with placeholders, so each language can put the two names where
 * its grammar wants them.
 */
type Sentence = (from: string, to: string) => string

const IN_ENGLISH: Sentence = (from, to) => `Model ${from} is unavailable. Switched to ${to}.`

/**
 * Partial on purpose of the type: a locale without an entry is allowed and gets the English
 * sentence.
 */
const BY_LOCALE: Partial<Record<Locale, Sentence>> = {
  'zh-CN': (from, to) => `当前模型 ${from} 已不可用，已为你切换到 ${to}`,
  'zh-TW': (from, to) => `目前模型 ${from} 已不可用，已為你切換到 ${to}`,
  'ja-JP': (from, to) => `現在のモデル ${from} は利用できないため、${to} に切り替えました`,
  'ko-KR': (from, to) => `현재 모델 ${from}을 사용할 수 없어 ${to}로 전환했습니다`,
  'ru-RU': (from, to) => `Модель ${from} недоступна. Выполнено переключение на ${to}.`,
  'fr-FR': (from, to) => `Le modèle ${from} n’est pas disponible. Passage à ${to}.`,
  'de-DE': (from, to) => `Das Modell ${from} ist nicht verfügbar. Es wurde zu ${to} gewechselt.`,
  'es-ES': (from, to) => `El modelo ${from} no está disponible. Se ha cambiado a ${to}.`,
  'it-IT': (from, to) => `Il modello ${from} non è disponibile. Passaggio a ${to} effettuato.`,
  'pt-PT': (from, to) => `O modelo ${from} não está disponível. Foi alterado para ${to}.`,
}

export function modelUnavailableText(from: string, to: string): string {
  // The locale is read at each call, so a change of language shows in the next text, while a
  // string already returned stays as it was.
  return (BY_LOCALE[getCurrentLocale()] ?? IN_ENGLISH)(from, to)
}
