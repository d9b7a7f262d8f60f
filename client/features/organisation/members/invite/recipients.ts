/** Reads the people to invite out of pasted text or a CSV file. */
import { splitCsvRows } from '@/features/assistant'

/** What the column of recipients is called, in lower case. */
export const INVITE_RECIPIENT_HEADERS: ReadonlySet<string> = new Set(
  [
    ['email', 'e-mail', 'email address', 'e-mail address', 'account', 'phone', 'phone number'],
    ['账号', '帳號', '邮箱', '郵箱', '电子邮箱', '電子郵件', '手机', '手机号', '手機號碼'],
    ['e-mail-adresse', 'telefon', 'telefonnummer', 'correo electrónico', 'teléfono'],
    [
      'adresse e-mail',
      'courriel',
      'téléphone',
      'indirizzo email',
      'telefono',
      'endereço de e-mail',
      'telefone',
    ],
    ['электронная почта', 'телефон', 'メールアドレス', '電話番号', '이메일', '전화번호'],
  ].flat(),
)

export const RECIPIENT_SEPARATORS = /[\n\r\t,;，；]+/
/** A name in quotes may hold the separators too. */
export const TYPED_RECIPIENTS = /(?:"[^"]*"|[^\n\r\t,;，；])+/g

const ADDRESS = /^[^\s\u0085\uFFFD@,;，；:："()（）<>＜＞[\]［］〈-】\\]+@([\p{L}\p{M}\p{N}.-]+)$/u
const MAINLAND_MOBILE = /^1[3-9]\d{9}$/

export function isValidInviteRecipient(text: string, allowPhone: boolean): boolean {
  // The dot is looked for apart: as part of the pattern it takes quadratic time on a long line of dots.
  const domain = ADDRESS.exec(text)?.[1] ?? ''
  return domain.slice(1, -1).includes('.') || (allowPhone && MAINLAND_MOBILE.test(text))
}

/** What mail programs copy: "Lee, Ann" <ann@example.com> */
const NAMED_ADDRESS = /(?:"[^"]*"\s*)?<([^<>@]*@[^<>@]*)>/

/** Quotation marks and brackets of any script, and a list's dots: no address begins with them. */
const BEFORE_RECIPIENT = /^(?:mailto:|(?!\{)[\p{Ps}\p{Pe}\p{Pi}\p{Pf}\s<".•])+/iu
const UP_TO_LAST_LETTER = /^.*[\p{L}\p{M}\p{N}]/su
/** With these one may begin. They belong to it unless they are closed behind it. */
const OPENING = /^(['`*_{])\1*/

/** Without what stands around it in a sentence, in code or in a link. */
function bareRecipient(entry: string): string {
  const text = entry.replace(BEFORE_RECIPIENT, '')
  const [bare = ''] = UP_TO_LAST_LETTER.exec(text) ?? []
  const after = text.slice(bare.length)
  return bare.replace(OPENING, (signs, sign: string) =>
    after.includes(sign === '{' ? '}' : sign) ? '' : signs,
  )
}

/** Headings, names and remarks of a list were never meant as an address or, where one would do, a number. */
export const isMistypedRecipient = (invalid: string, allowPhone: boolean): boolean =>
  /@|\.\w/.test(invalid) || (allowPhone && /\d(?:[\s-]?\d){4}/.test(invalid))

/** Names may hold the separators too: what stands before an address, and is none itself, belongs to its name. */
function splitRecipients(text: string): string[] {
  const parts = text.split(NAMED_ADDRESS)
  if (parts.length === 1) return parts
  return parts.flatMap((part, index) => {
    if (index % 2 === 1) return part
    const entries = part.split(RECIPIENT_SEPARATORS)
    if (index === parts.length - 1) return entries
    // Only a space may stand between somebody else and the name.
    const [other = ''] = /^.*(?:@|\d{11})\S*/.exec(entries.pop()!) ?? []
    if (bareRecipient(other) !== bareRecipient(parts[index + 1]!)) entries.push(other)
    while (entries.length > 0 && !/[@\d]/.test(entries[entries.length - 1]!)) entries.pop()
    return entries
  })
}

function splitAtSpaces(entry: string): string[] {
  const words = entry.trim().split(/\s+/)
  return words.every((word) => isValidInviteRecipient(bareRecipient(word), true)) ? words : [entry]
}

function delimiterOf(firstLine: string): string {
  if (firstLine.includes('\t')) return '\t'
  return firstLine.includes(';') && !firstLine.includes(',') ? ';' : ','
}

/** Null where it would be a guess which column holds the recipients, and for what is no text at all. */
export function parseInviteRecipients(given: string, mode: 'csv' | 'paste'): string[] | null {
  const text = given.trim().replace(/\r\n?/g, '\n')
  if (!text) return []
  if (text.includes('\0')) return null
  if (mode === 'paste' && NAMED_ADDRESS.test(text)) return splitRecipients(text)
  const rows = splitCsvRows(text, delimiterOf(text.split('\n', 1)[0]!))
  const [column, ...otherColumns] = (rows[0] ?? []).flatMap((cell, index) =>
    INVITE_RECIPIENT_HEADERS.has(cell.trim().toLowerCase()) ? [index] : [],
  )
  if (otherColumns.length > 0) return null
  if (column !== undefined) return rows.slice(1).map((row) => row[column] ?? '')
  if (rows.some((row) => row.length > 1) && (mode === 'csv' || rows.length > 1)) return null
  return mode === 'paste' ? text.split(RECIPIENT_SEPARATORS) : rows.map(([cell]) => cell ?? '')
}

export const recipientKey = (recipient: string): string => recipient.trim().toLowerCase()

export function classifyInviteRecipients(
  entries: readonly string[],
  selected: readonly string[],
  allowPhone: boolean,
): Record<'accepted' | 'invalid' | 'duplicates', string[]> {
  const known = new Set(selected.map(recipientKey))
  const sorted = { accepted: [] as string[], invalid: [] as string[], duplicates: [] as string[] }
  // Web pages and chats add signs that nobody sees.
  const visible = entries.map((entry) => entry.replace(/\p{Cf}/gu, ''))
  for (const entry of visible.flatMap(splitRecipients).flatMap(splitAtSpaces)) {
    const recipient = bareRecipient(entry)
    if (!entry.trim()) continue
    if (!isValidInviteRecipient(recipient, allowPhone)) sorted.invalid.push(entry.trim())
    else if (known.has(recipientKey(recipient))) sorted.duplicates.push(recipient)
    else {
      sorted.accepted.push(recipient)
      known.add(recipientKey(recipient))
    }
  }
  return sorted
}
