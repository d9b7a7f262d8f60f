/** Names from outside, where they stand in the middle of our own words. */
const MOST_CHARACTERS = 60
const DIRECTION_MARKS = /[\u200E\u200F\u061C\u202A-\u202E\u2066-\u2069]/g
const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u

/** Short enough for a sentence, whose other words keep their order. */
export function nameInText(name: string): string {
  const characters = [...name.replace(DIRECTION_MARKS, '')]
  const isLong = characters.length > MOST_CHARACTERS
  const shown = isLong ? `${characters.slice(0, MOST_CHARACTERS - 1).join('')}…` : characters.join('')
  return RIGHT_TO_LEFT.test(shown) ? `\u2068${shown}\u2069` : shown
}
