/*
 * Trims a typed name and returns the message of the first rule it breaks.
 */
import type { MessageKey } from '@/locales'

export const CREATE_ORG_NAME_MIN_LENGTH = 2
export const CREATE_ORG_NAME_MAX_LENGTH = 50

const ALLOWED_CHARACTERS = /^[\u4e00-\u9fa5a-zA-Z0-9\s\-_.&()]+$/

/** What is wrong with a name; null for a good one. */
export function validateOrganizationName(typed: string): MessageKey | null {
  const name = typed.trim()
  if (name === '') return 'createOrg.nameRequired'
  if (name.length < CREATE_ORG_NAME_MIN_LENGTH) return 'createOrg.nameTooShort'
  if (name.length > CREATE_ORG_NAME_MAX_LENGTH) return 'createOrg.nameTooLong'
  // The pattern's `\s` lets repeated blanks through, so 'Two  blanks' is caught only by the second
  // test.
  return ALLOWED_CHARACTERS.test(name) && !name.includes('  ') ? null : 'createOrg.nameInvalidFormat'
}
