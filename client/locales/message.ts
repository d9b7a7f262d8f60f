/** What a message text can hold: named placeholders, and two forms for one and for many. */

export type MessageValue = string | number | boolean | null | undefined
export type MessageValues = Readonly<Record<string, MessageValue>>

const PLACEHOLDER = /\{(\w+)\}/g
const FORM_SEPARATOR = /\s*\|\s*/

export function formatMessage(text: string, values?: MessageValues | number, count?: number): string {
  // A bare number is the count, so `t(key, 1)` needs no values.
  if (typeof values === 'number') return formatMessage(text, undefined, values)
  const form = text.includes('|') ? chooseForm(text, count ?? values?.count) : text
  if (!form.includes('{')) return form
  // One pass with a function: braces or `$&` inside a value stay literal.
  return form.replace(PLACEHOLDER, (_, name: string) => {
    // Own names only, so `{toString}` can't pick up an inherited method.
    const value = values && Object.hasOwn(values, name) ? values[name] : undefined
    return String(value ?? (name === 'count' ? count : undefined) ?? '')
  })
}

function chooseForm(text: string, count: MessageValue): string {
  const [one = '', many = one] = text.split(FORM_SEPARATOR)
  // -1 takes the first form; 0, a missing count or '1,024' (NaN) takes the second.
  return Math.abs(Number(count)) === 1 ? one : many
}
