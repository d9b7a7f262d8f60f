import type { VerifyCodeType } from '@/core/account'
import type { MessageKey } from '@/locales'

export const VERIFY_CODE_LENGTH = 6

export interface VerifyCodeRecord {
  phone: string
  email: string
  code: string
}
export type VerifyCodeField = keyof VerifyCodeRecord

/** The account is known when it is to be deleted: then only the code is asked for. */
export type VerifyCodeAction = 'login' | 'deleteAccount'

const MAINLAND_MOBILE = /^1[3-9]\d{9}$/
const EMAIL = /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/

/** Chinese and Japanese keyboards may write "１２３". */
export const cleanCode = (text: string): string =>
  text.normalize('NFKC').replace(/\D/g, '').slice(0, VERIFY_CODE_LENGTH)

export const addressField = (type: VerifyCodeType): 'phone' | 'email' =>
  type === 'phone' ? 'phone' : 'email'

/** What is wrong with a field, or null. */
export function findFault(field: VerifyCodeField, value: string): MessageKey | null {
  if (field === 'code') return value ? null : 'validation.codeRequired'
  if (!value) return field === 'phone' ? 'validation.phoneRequired' : 'validation.emailRequired'
  if (field === 'phone') return MAINLAND_MOBILE.test(value) ? null : 'validation.phoneFormat'
  return EMAIL.test(value) ? null : 'validation.emailFormat'
}
